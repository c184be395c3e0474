import type { BaseItemDto, SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import axios from 'axios';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { fetchItems } from '@/api/lists';
import { reportPlaybackStart, reportPlaybackStopped } from '@/api/playback';
import { flushOutbox, flushWholeOutbox } from '@/api/sendOutbox';
import { getUserData, setPlayed } from '@/api/userData';
import { useOnlineStore } from '@/net/reachability';
import { outboxPosition, outboxSize, outboxStore } from '@/outbox/outbox';
import { type Account, startServer } from '../../tests/unit/server';
import { playContext } from './context';
import { TitleReports } from './titleReports';

// A server that needs longer than anybody waits.
vi.mock('./stopHeard', () => ({ stopHeard: async () => {} }));
const currentAppState = vi.hoisted(() => vi.fn(() => 'active'));
vi.mock('@/platform/appState', async (actual) => ({ ...(await actual<object>()), currentAppState }));

let server: Awaited<ReturnType<typeof startServer>>;
let account: Account;
beforeAll(async () => {
  server = await startServer();
  account = await server.account('admin');
  const { api, ...session } = account;
  useSessionStore.getState().signIn(session);
});
afterEach(async () => {
  await server.heal();
  await server.forget();
  outboxStore.write([]);
});
afterAll(() => server.close());

async function first(kind: 'Movie' | 'Episode' | 'AudioBook') {
  const { api, userId } = account;
  const query = { userId, includeItemTypes: [kind], recursive: true, isPlayed: false, limit: 1 };
  const [item = {}] = await fetchItems(api, '/Items', query);
  return { item, itemId: item.Id ?? '', middle: Math.round((item.RunTimeTicks ?? 0) / 2) };
}

const reports = new TitleReports(() => ({ positionTicks: position, isPaused, playbackRate: 1 }), 'player');
let position = 0;
let isPaused = false;

function begin(item: BaseItemDto, place: number) {
  position = place;
  isPaused = false;
  const mediaSourceId = item.Id ?? '';
  reports.begin(playContext(), item, { mediaSourceId, playSessionId: null, playMethod: 'DirectPlay' });
}

/** Starts the item and leaves it there. */
function watch(item: BaseItemDto, place: number) {
  begin(item, 0);
  return reports.end(place);
}

const stateOf = async (itemId: string) => (await getItem(account.api, account.userId, itemId)).UserData;

test('marks set right after a film was left come after its reports, the last one last', async () => {
  const { api, userId } = account;
  const { item, itemId, middle } = await first('Movie');
  await server.fail({ path: 'Sessions/Playing', delayMs: 100 });
  await server.fail({ path: 'PlayedItems', delayMs: 100, times: 1 });
  void watch(item, middle);
  void setPlayed(api, userId, itemId, false);
  await setPlayed(api, userId, itemId, true);
  expect(await stateOf(itemId)).toMatchObject({ Played: true, PlaybackPositionTicks: 0 });
});

test.each(['with', 'without'])(
  'a book left shortly before the end of a file %s its server stays there, and is heard only at the end',
  async (way) => {
    const { item, itemId } = await first('AudioBook');
    const end = item.RunTimeTicks ?? 0;
    for (const [place, state] of [
      [end - 120e7, { Played: false, PlaybackPositionTicks: end - 120e7 }],
      [end - 10e7, { Played: true, PlaybackPositionTicks: 0 }],
    ] as const) {
      useOnlineStore.setState({ reachable: way === 'with' });
      await watch(item, place);
      useOnlineStore.setState({ reachable: true });
      if (way === 'without') await flushWholeOutbox();
      await vi.waitFor(async () => expect(await stateOf(itemId)).toMatchObject(state));
      await vi.waitFor(() => expect(outboxSize()).toBe(0));
    }
  },
);

test('a book paused there stays there for other devices, too, once this one is put away', async () => {
  const { item, itemId } = await first('AudioBook');
  const place = (item.RunTimeTicks ?? 0) - 120e7;
  const told = () => getUserData(account.api, account.userId, itemId);
  const left = { Played: false, PlaybackPositionTicks: place };
  begin(item, place);
  isPaused = true;
  reports.tick('Pause');
  await vi.waitFor(async () => expect(await told()).toMatchObject({ Played: true }));
  currentAppState.mockReturnValue('background');
  reports.tick('Background');
  await vi.waitFor(async () => expect(await told()).toMatchObject(left));
  reports.tick('TimeUpdate');
  currentAppState.mockReturnValue('active');
  await reports.end(place);
  await vi.waitFor(() => expect(outboxSize()).toBe(0));
  expect(await told()).toMatchObject(left);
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

test('a film that goes on in another stream is left where it was left last', async () => {
  const { item, itemId, middle } = await first('Movie');
  begin(item, 0);
  await server.fail({ path: 'Playing/Stopped', delayMs: 300, times: 1 });
  void reports.end(middle);
  begin(item, middle);
  await reports.end(1.5 * middle);
  expect((await stateOf(itemId))?.PlaybackPositionTicks).toBe(1.5 * middle);
});

test('a place that waited for the server comes before the end of the film', async () => {
  const { item, itemId, middle } = await first('Movie');
  begin(item, middle);
  await server.fail({ path: 'Progress', status: 500, times: 1 });
  reports.tick('Seek');
  await vi.waitFor(() => expect(outboxSize()).toBe(1));
  await server.fail({ path: 'UserData$', delayMs: 300, times: 1 });
  const sent = flushOutbox();
  await vi.waitFor(async () => expect(await server.requests(/UserData$/)).toHaveLength(1));
  await reports.end(2 * middle);
  await sent;
  expect(await stateOf(itemId)).toMatchObject({ Played: true });
});

test('an app that is closed while a slow server still hears of the start keeps the place', async () => {
  const { item, itemId, middle } = await first('Movie');
  await server.fail({ path: 'Sessions/Playing$', delayMs: 300, times: 1 });
  begin(item, middle);
  void reports.end(middle);
  await axios.post(`${server.url}/sandbox/clock`, { advanceMs: 10_000 });
  // Nothing more of this visit gets through.
  await server.fail({ path: 'Playing/Stopped', status: 500 });
  await vi.waitFor(async () => expect(await server.requests(/Stopped/)).toHaveLength(1));
  expect(await flushOutbox()).toBe(1);
  expect((await stateOf(itemId))?.PlaybackPositionTicks).toBe(middle);
});

test('a server that missed the stop hears of it, before it counts on and stores a place of its own', async () => {
  const { item, itemId, middle } = await first('Movie');
  const plays = async () =>
    (await account.api.get<SessionInfoDto[]>('/Sessions')).some(({ NowPlayingItem }) => NowPlayingItem);
  begin(item, middle / 2);
  await vi.waitFor(async () => expect(await plays()).toBe(true));
  await flushOutbox();
  expect(await plays()).toBe(true);
  await server.fail({ path: 'Playing/Stopped', status: 503, times: 1 });
  await reports.end(middle);
  expect(await flushOutbox()).toBe(1);
  expect(await plays()).toBe(false);
  await axios.post(`${server.url}/sandbox/clock`, { advanceMs: 400_000 });
  expect((await stateOf(itemId))?.PlaybackPositionTicks).toBe(middle);
  // Of so short a visit the server hears once it is over.
  await server.fail({ path: 'Playing/Stopped', status: 503, times: 1 });
  await watch(item, middle);
  await flushOutbox();
  expect(await plays()).toBe(false);
});

/** What happens on another device. */
const elsewhere = {
  async 'watched on'(ItemId: string, PositionTicks: number) {
    await reportPlaybackStart(account.api, { ItemId });
    await reportPlaybackStopped(account.api, { ItemId, PositionTicks });
    return { PlaybackPositionTicks: PositionTicks };
  },
  async 'marked as played'(itemId: string) {
    await setPlayed(account.api, account.userId, itemId, true);
    return { PlaybackPositionTicks: 0, Played: true };
  },
};
let later = 0;

/** Pauses a film for minutes, in which that happens. */
async function pauseWhile(change: (itemId: string, middle: number) => Promise<object>) {
  const { item, itemId, middle } = await first('Movie');
  begin(item, middle / 2);
  isPaused = true;
  reports.tick('Pause');
  await vi.waitFor(async () => expect((await stateOf(itemId))?.PlaybackPositionTicks).toBe(middle / 2));
  const { now } = Date;
  // The app's time never goes back.
  later += 100_000;
  vi.spyOn(Date, 'now').mockImplementation(() => now() + later);
  const state = await change(itemId, middle);
  reports.tick('TimeUpdate');
  reports.tick('Background');
  return { itemId, middle, state };
}

test.each(Object.entries(elsewhere))(
  'a film that is paused here and %s elsewhere stays so',
  async (_, change) => {
    const { itemId, middle, state } = await pauseWhile(change);
    await reports.end(middle / 2);
    vi.restoreAllMocks();
    expect(outboxSize()).toBe(0);
    expect(await stateOf(itemId)).toMatchObject(state);
  },
);

test('a film that is marked while it rests in the player keeps no place', async () => {
  const { item, itemId, middle } = await first('Movie');
  begin(item, middle);
  isPaused = true;
  reports.tick('Pause');
  await vi.waitFor(async () => expect((await stateOf(itemId))?.PlaybackPositionTicks).toBe(middle));
  await setPlayed(account.api, account.userId, itemId, true);
  reports.tick('TimeUpdate');
  await reports.end(middle);
  expect(outboxSize()).toBe(0);
  expect(await stateOf(itemId)).toMatchObject({ Played: true, PlaybackPositionTicks: 0 });
});

test('a film that plays on here, though it was marked as played elsewhere meanwhile, counts as begun', async () => {
  const { itemId, middle } = await pauseWhile(elsewhere['marked as played']);
  isPaused = false;
  reports.tick('Unpause');
  await reports.end(1.5 * middle);
  vi.restoreAllMocks();
  expect(await stateOf(itemId)).toMatchObject({ Played: false, PlaybackPositionTicks: 1.5 * middle });
});

test.each(['before it starts', 'while it plays'])(
  'a film that loses its server %s and is marked as played elsewhere stays so, until it is watched again',
  async (moment) => {
    const { api, userId } = account;
    const { item, itemId, middle } = await first('Movie');
    await watch(item, middle / 2);
    const loseServer = (isLost: boolean) => useOnlineStore.setState({ reachable: !isLost });
    const known = await getItem(api, userId, itemId);
    await server.forget();
    loseServer(moment === 'before it starts');
    begin(known, middle / 2);
    if (moment === 'while it plays')
      await vi.waitFor(async () => expect(await server.requests(/Playing$/)).toHaveLength(1));
    loseServer(true);
    await api.post(`/UserPlayedItems/${itemId}`, undefined, { userId });
    await reports.end(middle);
    loseServer(false);
    await flushOutbox();
    expect(outboxSize()).toBe(0);
    const played = await getItem(api, userId, itemId);
    expect(played.UserData).toMatchObject({ Played: true, PlaybackPositionTicks: 0 });

    loseServer(true);
    await watch(played, middle / 2);
    await watch(await getItem(api, userId, itemId), middle);
    loseServer(false);
    await flushOutbox();
    expect(await stateOf(itemId)).toMatchObject({ Played: false, PlaybackPositionTicks: middle });
  },
);

test('an hour more on the server costs no place', async () => {
  const { item, itemId, middle } = await first('Movie');
  await axios.post(`${server.url}/sandbox/clock`, { advanceMs: 3_600_000 });
  begin(item, 0);
  reports.tick('Seek');
  await vi.waitFor(async () => expect(await server.requests(/Progress/)).toHaveLength(1));
  await server.fail({ path: 'Playing/Stopped', status: 500 });
  await reports.end(middle);
  expect(await flushOutbox()).toBe(1);
  expect((await stateOf(itemId))?.PlaybackPositionTicks).toBe(middle);
});

test('an app that is closed before its last report is out still knows the place', async () => {
  const { userId, serverId } = account;
  const { item, itemId, middle } = await first('Movie');
  const kept = () => outboxPosition(serverId, userId, itemId);
  begin(item, 0);
  position = middle / 2;
  reports.tick('Background');
  expect(kept()).toBe(middle / 2);
  await vi.waitFor(() => expect(kept()).toBeNull());

  await server.fail({ path: 'Playing/Stopped', delayMs: 60_000 });
  reports.tick('Seek');
  void reports.end(middle);
  await vi.waitFor(async () => expect(await server.requests(/Stopped/)).toHaveLength(1));
  expect(kept()).toBe(middle);
  // The player stands where the next title begins, which is still looked for.
  position = 0;
  reports.tick('Background');
  expect(kept()).toBe(middle);
});
