import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { fetchItems, getItem } from '@/api/browse';
import { outboxPosition, outboxSize } from '@/outbox/outbox';
import { flushOutbox } from '@/outbox/sending';
import { type Account, startServer } from '../../tests/unit/server';
import { playContext } from './context';
import { TitleReports } from './titleReports';

let server: Awaited<ReturnType<typeof startServer>>;
let account: Account;
beforeAll(async () => {
  server = await startServer();
  account = await server.account('admin');
  const { api, ...session } = account;
  useSessionStore.getState().signIn(session);
});
afterAll(() => server.close());

test('an app that is closed before its reports are out tells the place at its next start', async () => {
  const { api, userId, serverId } = account;
  const query = { userId, includeItemTypes: ['Movie'], recursive: true, limit: 1 };
  const [film = {}] = await fetchItems(api, '/Items', query);
  const itemId = film.Id ?? '';
  const place = Math.round((film.RunTimeTicks ?? 0) / 2);
  const snapshot = { positionTicks: 0, isPaused: false, playbackRate: 1 };
  const stream = { mediaSourceId: itemId, playSessionId: null, playMethod: 'DirectPlay' } as const;
  const watch = () => {
    const reports = new TitleReports(() => snapshot, 'player');
    reports.begin(playContext(), film, stream);
    return reports.end(place);
  };

  await server.fail({ path: 'Sessions/Playing', delayMs: 60_000 });
  void watch();
  expect(outboxPosition(serverId, userId, itemId)).toBe(place);
  await flushOutbox();
  await vi.waitFor(async () =>
    expect((await getItem(api, userId, itemId)).UserData?.PlaybackPositionTicks).toBe(place),
  );

  await server.heal();
  await watch();
  expect(outboxSize()).toBe(0);
});
