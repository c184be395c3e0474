import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { fetchItems } from '@/api/lists';
import { useOnlineStore } from '@/net/reachability';
import { playerState } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import type { MadeUpPlayer } from '../../tests/unit/madeUpPlayer';
import { type Account, startServer } from '../../tests/unit/server';
import { automix } from './mix/analyses';
import { musicMixer } from './mixer';
import { audioSession } from './session';
import { sleepAtEnd, sleepOff } from './sleepTimer';
import { audioState } from './store';

const platform = await vi.hoisted(async () => (await import('../../tests/unit/madeUpPlayer')).madeUpMusic());
vi.mock('@/platform/music', () => platform);
vi.mock('@/platform/files', () => ({
  filesReady: Promise.resolve(),
  filesSupported: () => false,
  readText: async () => null,
  writeText: async () => {},
  remove: async () => {},
}));

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
/** Of 128 and of 120 beats a minute. */
let left: BaseItemDto[];
let right: BaseItemDto[];
const session = audioSession();

const list = (query: object) =>
  fetchItems(user.api, '/Items', { userId: user.userId, recursive: true, ...query });
async function album(name: string) {
  const [found] = await list({ includeItemTypes: ['MusicAlbum'], searchTerm: name });
  return list({ parentId: found?.Id, sortBy: ['SortName'], fields: ['Genres', 'MediaSources'] });
}
const lengthOf = (song: BaseItemDto | undefined) => (song?.RunTimeTicks ?? 0) / 1e7;
const playerOf = (song: BaseItemDto | undefined) =>
  platform.players.find(({ song: uri }) => uri?.includes(song?.Id ?? '')) as MadeUpPlayer;

beforeAll(async () => {
  server = await startServer();
  user = await server.account('family');
  [left, right] = await Promise.all([album('Left Channel'), album('Right Channel')]);
});
afterAll(() => server.close());
beforeEach(async () => {
  await session.stop();
  useSessionStore.setState({ session: user });
  useOnlineStore.setState({ reachable: true });
  usePlaybackSettings.setState({ wifiBitrate: 0, autoplaySimilar: false, liteMode: 'off', fadeSeconds: 12 });
  await server.heal();
  await server.forget();
});

async function start(songs: (BaseItemDto | undefined)[]): Promise<MadeUpPlayer> {
  await session.play({ item: songs[0] as BaseItemDto, list: songs as BaseItemDto[] });
  const player = playerOf(songs[0]);
  player.duration = lengthOf(songs[0]);
  player.load();
  return player;
}
const pieces = async () => (await server.requests(/stream.wav/)).length;

/** Until it is known where one song ends and the other begins: hard work, which no clock can measure. */
async function analysed(a: BaseItemDto | undefined, b: BaseItemDto | undefined) {
  const known = ({ Id = '' }: BaseItemDto = {}) => automix().beats(`${user.serverId}:${user.userId}`, Id);
  while (!known(a)?.outro || !known(b)?.intro)
    await new Promise<void>((resolve) => {
      const forget = automix().onChange(() => resolve(forget()));
    });
}

test('songs of 128 and 120 beats a minute come together on one grid', async () => {
  const going = await start([left[0], right[0]]);
  const coming = playerOf(right[0]);
  expect([coming.wantsPlay, coming.volume]).toEqual([false, 0]);
  coming.load();
  await analysed(left[0], right[0]);
  expect(await pieces()).toBe(2);

  // The mix takes 16 beats and ends with the song's last full one.
  const [a, b] = [60 / 128, 60 / 120];
  const startA = Math.floor((lengthOf(left[0]) - 0.25) / a) * a - 16 * a;
  await vi.waitFor(() => {
    going.reach(startA - 0.05);
    expect(coming.wantsPlay).toBe(true);
  });
  expect(coming.rate).toBeCloseTo(128 / 120, 3);
  expect(playerState()).toMatchObject({ playing: true, now: { item: { Id: right[0]?.Id } } });
  const offBeat = Math.abs(coming.time / b - Math.round(coming.time / b)) * b;
  expect(offBeat).toBeLessThan(0.02);

  // Heard once, known for good.
  await start([left[0], right[0]]);
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await pieces()).toBe(2);
});

test('while one mix goes on, the next one is thought of', async () => {
  const going = await start([left[0], right[0], left[5]]);
  const coming = playerOf(right[0]);
  coming.load();
  await analysed(left[0], right[0]);
  going.reach(going.duration - 0.5);
  expect(coming.wantsPlay).toBe(true);
  const telling = setInterval(() => coming.reach(1), 100);
  await analysed(right[0], left[5]).finally(() => clearInterval(telling));
});

test('a song plays to its end while the next one is not here yet', async () => {
  const going = await start([left[0], right[0]]);
  const coming = playerOf(right[0]);
  going.reach(going.duration - 3);
  expect([coming.wantsPlay, going.volume]).toEqual([false, 1]);
  going.finish();
  expect([coming.wantsPlay, coming.volume]).toEqual([true, 1]);
});

test('a song whose length the player does not know yet gives way at its own end', async () => {
  const player = await start([left[0], left[1], right[0]]);
  player.duration = 900;
  player.reach(lengthOf(left[0]));
  player.duration = 0;
  player.next();
  const coming = playerOf(right[0]);
  coming.load();
  player.reach(lengthOf(left[1]) - 6);
  expect(coming.wantsPlay).toBe(true);
});

test('an album keeps its silence and its order', async () => {
  const listened = vi.spyOn(automix(), 'want');
  const player = await start(left.slice(0, 3));
  expect(player.uris).toHaveLength(2);
  player.reach(player.duration - 1);
  expect([player.volume, platform.players.filter(({ uris }) => uris.length)]).toEqual([1, [player]]);
  expect(listened).not.toHaveBeenCalled();
  listened.mockRestore();
});

test('where two songs cannot sound together, one fades out and the next one in', async () => {
  const player = await start([left[0], right[0], left[5]]);
  // No time passes but what the player tells of.
  vi.useFakeTimers({ toFake: ['performance'] });
  onTestFinished(() => void vi.useRealTimers());
  session.setSleep(sleepAtEnd(audioState().queue.entries[1]?.key ?? '', null));
  player.reach(player.duration - 6);
  expect(player.uris).toHaveLength(2);
  player.reach(player.duration - 6);
  expect(player.volume).toBeCloseTo(Math.SQRT1_2, 1);
  session.setSleep(sleepOff);
  session.setRate(1.25);
  player.finish();
  expect(player.song).toContain(right[0]?.Id);
  expect(player.volume).toBeCloseTo(0);
  player.reach(30);
  expect(player.volume).toBe(1);
});

test('the next song heard by hand begins with its first second', async () => {
  await start([left[0], right[0]]);
  const coming = playerOf(right[0]);
  coming.time = 7;
  session.next();
  expect([coming.wantsPlay, coming.volume, playerState().position]).toEqual([true, 1, 0]);

  // Of a song that is converted, the mix has asked for no more than it needs.
  await start([left[0], right[0]]);
  const key = musicMixer().nextKey ?? '';
  musicMixer().setNext({ key, uri: `/late/${right[0]?.Id}`, offset: 7 }, true, 7);
  session.next();
  await vi.waitFor(() => expect(playerOf(right[0])?.song).toMatch(/universal/));
  expect(playerState().position).toBe(0);
});

// Radio

/** Nothing is mixed: no song has to be listened to beforehand. */
const RADIO = { autoplaySimilar: true, fadeSeconds: 0 };
const names = () => audioState().queue.entries.map(({ item }) => item.Name);
const mixes = () => server.requests(/InstantMix/);

test('before the queue runs out, songs of the same kind follow', async () => {
  usePlaybackSettings.setState(RADIO);
  await start(left.slice(0, 4));
  expect(names()).toHaveLength(4);
  session.next();
  await vi.waitFor(() => expect(names()).toHaveLength(14));
  const added = audioState().queue.entries.slice(4);
  expect(added.every(({ autoplay }) => autoplay)).toBe(true);
  const ids = added.map(({ item }) => item.Id);
  const songs = await list({ ids, fields: ['Genres'] });
  const fits = ({ Genres }: BaseItemDto) => Genres?.some((genre) => left[0]?.Genres?.includes(genre));
  expect([songs.length, songs.every(fits)]).toEqual([10, true]);
  session.setAutoplay(false);
  expect(names()).toHaveLength(4);
});

test('what was chosen is repeated without the songs that followed it', async () => {
  usePlaybackSettings.setState(RADIO);
  await start(left.slice(0, 2));
  await vi.waitFor(() => expect(names()).toHaveLength(12));
  session.cycleRepeat();
  expect(names()).toHaveLength(2);
  for (const mode of ['one', 'off']) {
    session.cycleRepeat();
    expect(audioState().queue.repeat).toBe(mode);
  }
  session.next();
  await vi.waitFor(() => expect(names()).toHaveLength(12));
});

test('of a song without a genre the artist plays on, not the whole library', async () => {
  usePlaybackSettings.setState(RADIO);
  await server.fail({ path: '/Items/\\w+$', json: { Id: 'x', Type: 'Audio' } });
  await start([{ ...left[0], Genres: undefined }]);
  await vi.waitFor(() => expect(names()).toHaveLength(11));
  const { entries } = audioState().queue;
  expect(entries.every(({ item }) => item.Artists?.includes('DJ Parallax'))).toBe(true);
  await session.instantMix({ ...left[0], Genres: undefined });
  expect(audioState().queue.entries.every(({ item }) => item.Artists?.includes('DJ Parallax'))).toBe(true);
  expect(await mixes()).toEqual([]);
});

test('at the end the player waits for the songs that are on their way', async () => {
  usePlaybackSettings.setState(RADIO);
  await server.fail({ path: 'InstantMix', delayMs: 300, times: 1 });
  const player = await start([left[0]]);
  player.finish();
  expect(playerState().status).toBe('loading');
  await vi.waitFor(() => expect(playerState().now?.item.Id).not.toBe(left[0]?.Id));
  expect(playerState().playing).toBe(true);
});

test('a song that the server must fetch first plays as the one it then has', async () => {
  const offered = { ...left[3], Name: `${left[3]?.Name} ☁` };
  await server.fail({ path: `/Items/${left[3]?.Id}$`, json: right[3], times: 1 });
  await session.play({ item: offered });
  expect(playerState().now?.item).toMatchObject({ Id: right[3]?.Id, Name: right[3]?.Name });
  expect(playerOf(right[3])?.wantsPlay).toBe(true);
  expect(await server.requests(/PlaybackInfo/)).toHaveLength(1);
});
