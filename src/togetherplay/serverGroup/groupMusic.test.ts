import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { fetchItems } from '@/api/lists';
import { playOnDemand } from '@/audio/onDemand';
import { audioSession } from '@/audio/session';
import { audioState } from '@/audio/store';
import { player } from '@/playback/player';
import { playerState } from '@/playback/store';
import { roomLabel } from '@/together/labels';
import { togetherState } from '@/together/store';
import { type Device, openDevice } from '../../../tests/unit/device';
import { type Account, startServer } from '../../../tests/unit/server';
import { syncPlayController } from './controller';

vi.mock('expo-router', () => ({ router: { navigate() {}, canGoBack: () => true, back() {}, replace() {} } }));
const platform = await vi.hoisted(async () =>
  (await import('../../../tests/unit/madeUpPlayer')).madeUpMusic(),
);
vi.mock('@/platform/music', () => platform);

/** The app's way to the server's messages. */
let line: WebSocket | undefined;
vi.stubGlobal(
  'WebSocket',
  class extends WebSocket {
    constructor(address: string) {
      super(address);
      line = this;
    }
  },
);

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
let friend: Device;
let album: BaseItemDto;
let otherAlbum: BaseItemDto;
const app = syncPlayController();
playOnDemand(async () => audioSession());
/** Songs are here at once. */
const loads = setInterval(() => {
  for (const deck of platform.players) if (deck.uris.length && !deck.loaded) deck.load();
}, 10);

beforeAll(async () => {
  server = await startServer();
  user = await server.account('admin');
  const { api, ...session } = user;
  useSessionStore.getState().signIn(session);
  friend = await openDevice(server.url, 'family');
  const query = { userId: user.userId, recursive: true, includeItemTypes: ['MusicAlbum'], limit: 2 };
  [album, otherAlbum] = (await fetchItems(api, '/Items', query)) as [BaseItemDto, BaseItemDto];
});
afterAll(async () => {
  clearInterval(loads);
  await server.close();
});

const asked = async () =>
  (await server.requests(/SyncPlay/))
    .filter(({ method, token }) => method === 'POST' && token === user.token)
    .map(({ path }) => path.replace('/SyncPlay/', ''))
    .join(' ');
const order = () => audioState().queue.entries.map(({ item }) => item.Name);
const song = () => playerState().now?.item.Name;
const deck = () => platform.players[0] as (typeof platform.players)[0];
const plays = (isPlaying = true) => vi.waitFor(() => expect(deck().wantsPlay).toBe(isPlaying));

const friendHears = (words: RegExp) => vi.waitFor(async () => expect(await friend.told()).toMatch(words));

/** An album for two; nobody waits for the friend. */
beforeEach(async () => {
  await app.create(null);
  player.play({ item: album });
  await plays();
  await friend.post('/SyncPlay/Join', { GroupId: togetherState().syncplay.group?.id });
  await friend.post('/SyncPlay/SetIgnoreWait', { IgnoreWait: true });
  await friendHears(/Unpause/);
  await plays();
  await server.forget();
});
afterEach(() => app.leave());

test('a list that is shuffled for everyone changes around the song', async () => {
  const [first, ...rest] = order();
  const { plays: begun } = deck();
  await friend.post('/SyncPlay/SetShuffleMode', { Mode: 'Shuffle' });
  await vi.waitFor(() => expect(order().slice(1)).not.toEqual(rest));
  expect([song(), deck().plays, audioState().queue.shuffle]).toEqual([first, begun, true]);
  player.addToQueue(album);
  expect(order()).toHaveLength(rest.length + 1);
});

test('the next song begins without a gap, but for whoever waits for a slow friend', async () => {
  const [, next] = order();
  const { plays: begun } = deck();
  deck().finish();
  await vi.waitFor(async () => expect(await asked()).toBe('NextItem Ready'));
  await friendHears(/Playing Ready/);
  await new Promise((done) => setTimeout(done, 1200));
  expect([song(), deck().wantsPlay, deck().plays]).toEqual([next, true, begun]);

  await friend.post('/SyncPlay/SetIgnoreWait', { IgnoreWait: false });
  const goOnSlowly = async () => {
    deck().finish();
    await new Promise((done) => setTimeout(done, 1500));
    const { wantsPlay } = deck();
    const PlaylistItemId = audioState().queue.entries.find(({ item }) => item.Name === song())?.key;
    await friend.post('/SyncPlay/Ready', { When: new Date(), PositionTicks: 0, PlaylistItemId });
    await plays();
    return wantsPlay;
  };
  await goOnSlowly();
  const startsBefore = deck().plays;
  // Its first notes aren't heard twice.
  expect([await goOnSlowly(), deck().plays - startsBefore]).toEqual([false, 1]);
});

test('when whoever picked the music has gone, somebody else goes on, and from then on without a gap', async () => {
  // So late that the list isn't taken for this device's own.
  vi.setSystemTime(Date.now() + 6000);
  const PlayingQueue = audioState().queue.entries.map(({ item }) => item.Id);
  const [before] = audioState().queue.entries;
  await friend.post('/SyncPlay/SetNewQueue', { PlayingQueue, PlayingItemPosition: 0 });
  await vi.waitFor(() => expect(audioState().queue.entries[0]?.key).not.toBe(before?.key));
  vi.useRealTimers();
  await plays();
  await server.forget();
  deck().finish();
  await vi.waitFor(async () => expect(await asked()).toBe('NextItem Ready'), 6000);
  await plays();
  const { plays: begun } = deck();
  deck().finish();
  await vi.waitFor(async () => expect(await asked()).toMatch(/^NextItem .*NextItem Ready$/), 1000);
  expect(deck().plays).toBe(begun);
});

test('a pause in the last moment of a song leads to the next one, too', async () => {
  const [first, second] = audioState().queue.entries;
  deck().reach(deck().duration - 0.5);
  await friend.post('/SyncPlay/NextItem', { PlaylistItemId: first?.key });
  await vi.waitFor(async () => expect(await asked()).toBe('Ready'));
  audioSession().pause();
  await vi.waitFor(() => expect(song()).toBe(second?.item.Name), 5000);
  expect(deck().wantsPlay).toBe(false);
});

test('who closes the music hears no next song, and comes back to the one that the others hear', async () => {
  deck().finish();
  await vi.waitFor(async () => expect(await asked()).toBe('NextItem Ready'));
  await server.forget();
  const [, second, third] = audioState().queue.entries;
  await audioSession().stop();
  const shows = (entry: typeof second) =>
    vi.waitFor(() => expect(togetherState().item?.id).toBe(entry?.item.Id));
  await shows(second);
  await friend.post('/SyncPlay/NextItem', { PlaylistItemId: second?.key });
  await shows(third);
  await friend.post('/SyncPlay/Ready', { When: new Date(), PositionTicks: 0, PlaylistItemId: third?.key });
  expect([playerState().now, await asked()]).toEqual([null, 'SetIgnoreWait']);
  player.play({ item: { Id: togetherState().item?.id, Type: 'Audio' } });
  await plays();
  expect([song(), await asked()]).toEqual([third?.item.Name, 'SetIgnoreWait SetIgnoreWait Ready']);
});

test('behind the end of a song the next one begins, and a stop is one for everyone', async () => {
  deck().duration = 100;
  deck().tellStatus();
  await friend.post('/SyncPlay/Seek', { PositionTicks: 9000e7 });
  await vi.waitFor(() => expect(song()).toBe(order()[1]), 8000);
  await plays();
  await friend.post('/SyncPlay/Stop');
  await plays(false);
  await new Promise((done) => setTimeout(done, 1200));
  expect([deck().wantsPlay, togetherState().syncplay.group?.state]).toEqual([false, 'Idle']);
  const label = () => roomLabel(togetherState());
  expect(label()).toBe('Together · 2 people · Pick something to play');
  await friend.post('/SyncPlay/Unpause');
  await vi.waitFor(() => expect(label()).toMatch(album.Name ?? ''));
});

test('when the last song is over, playing begins it again', async () => {
  const last = audioState().queue.entries.at(-1);
  await friend.post('/SyncPlay/SetPlaylistItem', { PlaylistItemId: last?.key });
  await vi.waitFor(() => expect(song()).toBe(last?.item.Name));
  await plays();
  deck().finish();
  await vi.waitFor(() => expect(togetherState().syncplay.group?.state).toBe('Paused'));
  audioSession().resume();
  await plays();
});

test('music that a late press has taken from the group comes back with the next one', async () => {
  const { entries } = audioState().queue;
  const PlayingQueue = entries.map(({ item }) => item.Id);
  await friend.post('/SyncPlay/SetIgnoreWait', { IgnoreWait: false });
  await friend.post('/SyncPlay/SetNewQueue', { PlayingQueue, PlayingItemPosition: 1 });
  await friend.post('/SyncPlay/SetPlaylistItem', { PlaylistItemId: entries[0]?.key });
  await friend.post('/SyncPlay/SetIgnoreWait', { IgnoreWait: true });
  await vi.waitFor(() => expect(togetherState().syncplay.group?.state).toBe('Idle'));
  audioSession().resume();
  await plays();
  expect(song()).toBe(entries[1]?.item.Name);
});

test('who starts a group far down a long list goes on with the song that plays', async () => {
  const songs = audioState().queue.entries.map(({ item }) => item);
  const list = Array.from({ length: 700 }, (_, n) => songs[n % songs.length] as BaseItemDto);
  await app.leave();
  player.play({ item: list[650] as BaseItemDto, list, index: 650 });
  await plays();
  const before = song();
  await app.createForAudio();
  await vi.waitFor(() => expect(order().length).toBeLessThan(700));
  expect(song()).toBe(before);
});

describe('while a lost group is looked for', () => {
  beforeEach(async () => {
    await server.fail({ path: '/SyncPlay/List', delayMs: 300, times: 1 });
    await friend.post('/SyncPlay/Leave');
    line?.close();
    await vi.waitFor(() => expect(togetherState().syncplay.group).toBeNull(), 3000);
  });

  test('who picks another album keeps it, also if its songs come later than the group', async () => {
    await server.fail({ path: '/Items$', delayMs: 1000, times: 1 });
    player.play({ item: otherAlbum });
    await new Promise((done) => setTimeout(done, 1500));
    expect([togetherState().syncplay.group, playerState().now?.item.Album]).toEqual([null, otherAlbum.Name]);
  });

  test('the next song may begin, and the group goes on with it', async () => {
    const [, second] = order();
    deck().finish();
    deck().reach(30);
    await vi.waitFor(() => expect(togetherState().syncplay.group?.state).toBe('Playing'), 3000);
    expect([song(), deck().time]).toEqual([second, 30]);
  });
});
