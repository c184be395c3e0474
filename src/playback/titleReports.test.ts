import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { fetchItems, getItem } from '@/api/browse';
import { setPlayed } from '@/api/userData';
import { outboxPosition, outboxSize } from '@/outbox/outbox';
import { flushOutbox } from '@/outbox/sending';
import { type Account, startServer } from '../../tests/unit/server';
import { playContext } from './context';
import { allHeard, TitleReports } from './titleReports';

let server: Awaited<ReturnType<typeof startServer>>;
let account: Account;
beforeAll(async () => {
  server = await startServer();
  account = await server.account('admin');
  const { api, ...session } = account;
  useSessionStore.getState().signIn(session);
});
afterEach(() => server.heal());
afterAll(() => server.close());

async function first(kind: 'Movie' | 'Episode') {
  const { api, userId } = account;
  const query = { userId, includeItemTypes: [kind], recursive: true, isPlayed: false, limit: 1 };
  const [item = {}] = await fetchItems(api, '/Items', query);
  return { item, itemId: item.Id ?? '', middle: Math.round((item.RunTimeTicks ?? 0) / 2) };
}

/** Starts the item and leaves it there. */
function watch(item: BaseItemDto, place: number) {
  const reports = new TitleReports(() => ({ positionTicks: 0, isPaused: false, playbackRate: 1 }), 'player');
  const mediaSourceId = item.Id ?? '';
  reports.begin(playContext(), item, { mediaSourceId, playSessionId: null, playMethod: 'DirectPlay' });
  return reports.end(place);
}

const stateOf = async (itemId: string) => (await getItem(account.api, account.userId, itemId)).UserData;

test('a mark set right after a film was left comes after its reports', async () => {
  const { item, itemId, middle } = await first('Movie');
  await server.fail({ path: 'Sessions/Playing', delayMs: 100 });
  void watch(item, middle);
  await allHeard();
  await setPlayed(account.api, account.userId, itemId, true);
  expect(await stateOf(itemId)).toMatchObject({ Played: true, PlaybackPositionTicks: 0 });
});

test('a series that is marked as played keeps no place of an episode', async () => {
  const { item, itemId, middle } = await first('Episode');
  await server.fail({ path: 'Sessions/Playing', status: 500 });
  await watch(item, middle);
  expect(outboxSize()).toBe(1);
  await setPlayed(account.api, account.userId, item.SeriesId ?? '', true);
  expect(await flushOutbox()).toBe(0);
  expect(await stateOf(itemId)).toMatchObject({ Played: true, PlaybackPositionTicks: 0 });
});

test('an app that is closed before its reports are out tells the place at its next start', async () => {
  const { userId, serverId } = account;
  const { item, itemId, middle } = await first('Movie');
  await server.fail({ path: 'Sessions/Playing', delayMs: 60_000 });
  void watch(item, middle);
  expect(outboxPosition(serverId, userId, itemId)).toBe(middle);
  await flushOutbox();
  await vi.waitFor(async () => expect((await stateOf(itemId))?.PlaybackPositionTicks).toBe(middle));

  await server.heal();
  await watch(item, middle);
  expect(outboxSize()).toBe(0);
});
