import type { BaseItemDto, SessionInfoDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { doubtHomes, noteProbe } from '@/accounts/gatekeeper';
import { keyOf } from '@/accounts/keys';
import type { ProbeResult } from '@/accounts/probing';
import { useSessionStore } from '@/accounts/session';
import { queryClient } from '@/api/cache';
import { fetchItems } from '@/api/lists';
import { dropRecords, putRecord } from '@/downloads/store';
import { useOnlineStore } from '@/net/reachability';
import { outboxStore } from '@/outbox/outbox';
import { controlGate } from '@/playback/groupGates';
import { hand } from '@/playback/player';
import { installPlayer, type VideoPlayback } from '@/playback/players';
import {
  initialPlayerState,
  leavePlayer,
  playerState,
  setPlayerState,
  usePlayerStore,
} from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { useToastStore } from '@/ui/toast';
import { savedRecord } from '../../tests/unit/downloads';
import type { MadeUpPlayer } from '../../tests/unit/madeUpPlayer';
import { type Account, startServer } from '../../tests/unit/server';
import { lastPlace } from './lastPlace';
import { positions } from './places';
import { queueSections } from './queue';
import { audioSession } from './session';
import { sleepAtEnd, sleepFor } from './sleepTimer';
import { audioState, initialAudioState, setAudioState } from './store';

const platform = await vi.hoisted(async () => (await import('../../tests/unit/madeUpPlayer')).madeUpMusic());
vi.mock('@/platform/music', () => platform);
const files = vi.hoisted(() => new Map<string, string>());
vi.mock('@/platform/files', () => ({
  filesReady: Promise.resolve(),
  filesSupported: () => true,
  fileAddress: (path: string) => path,
  sizeOf: async (path: string) => files.get(path)?.length ?? 0,
  readText: async (path: string) => files.get(path) ?? null,
  writeText: async (path: string, text: string) => files.set(path, text),
  remove: async (path: string) => files.delete(path),
}));

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
let album: BaseItemDto;
let songs: BaseItemDto[];
const session = audioSession();
const player = () => platform.players[0] as MadeUpPlayer;
const itemsOf = (query: object) =>
  fetchItems(user.api, '/Items', { userId: user.userId, recursive: true, ...query });

beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.close());
beforeEach(async () => {
  await session.stop();
  await server.reset();
  user = await server.account('family');
  useSessionStore.setState({ session: user });
  useOnlineStore.setState({ reachable: true });
  usePlaybackSettings.setState({ wifiBitrate: 0, autoplaySimilar: false });
  [album] = (await itemsOf({ includeItemTypes: ['MusicAlbum'], sortBy: ['SortName'] })) as [BaseItemDto];
  songs = await itemsOf({ parentId: album.Id, sortBy: ['SortName'] });
  await server.forget();
});

const NOBODY_THERE = { path: '/System/Info/Public', drop: true };

/** Until the song at this place of the album is the one that plays. */
const plays = (item: BaseItemDto | undefined) =>
  vi.waitFor(() => {
    expect(player().song).toContain(item?.Id);
    expect(playerState().now?.item.Id).toBe(item?.Id);
  });
const reports = async () =>
  (await server.requests(/Sessions.Playing/)).map(({ path }) => path.split('/').at(-1));
const heard = async () => {
  const sessions = await user.api.get<SessionInfoDto[]>('/Sessions');
  return sessions.find(({ NowPlayingItem }) => NowPlayingItem)?.NowPlayingItem?.Id;
};
const order = () => audioState().queue.entries.map(({ item }) => item.Name);
const names = (...places: number[]) => places.map((place) => songs[place]?.Name);

test('an album plays on by itself, and the server hears of each song in order', async () => {
  await session.play({ item: album });
  expect(playerState()).toMatchObject({ owner: 'audio', presentation: 'mini', playing: true });
  player().load();
  expect(playerState()).toMatchObject({ status: 'ready', now: { queue: { length: songs.length - 1 } } });
  player().finish();
  await plays(songs[1]);
  // The one behind it stands ready at once.
  expect(player().uris.at(-1)).toContain(songs[2]?.Id);
  await vi.waitFor(async () => expect(await heard()).toBe(songs[1]?.Id));
  expect(await reports()).toEqual(['Playing', 'Stopped', 'Playing']);
  platform.press({ name: 'next' });
  await plays(songs[2]);
  platform.press({ name: 'seek', seconds: 3.5 });
  platform.press({ name: 'previous' });
  expect([player().time, playerState().now?.item.Id]).toEqual([0, songs[2]?.Id]);
  platform.press({ name: 'previous' });
  await plays(songs[1]);
});

test('the end of the last song is the end, and playing begins it again', async () => {
  await session.play({ item: songs[0] as BaseItemDto });
  player().load();
  player().finish();
  await vi.waitFor(() =>
    expect(playerState()).toMatchObject({ status: 'ended', playing: false, position: 0 }),
  );
  expect(lastPlace()?.position).toBe(0);
  session.togglePlay();
  await plays(songs[0]);
});

test('the song that was tapped plays, also where a list holds it twice or holds a film', async () => {
  const [a, b] = songs as [BaseItemDto, BaseItemDto];
  const film: BaseItemDto = { Id: 'film', Type: 'Movie', MediaType: 'Video' };
  await session.play({ item: a, list: [film, a, b, a], index: 3 });
  expect(audioState().queue).toMatchObject({ index: 2, entries: { length: 3 } });
  await session.play({ item: film, list: [film] });
  expect([useToastStore.getState().current?.text, playerState().now?.item.Id]).toEqual([
    'Nothing to play here yet.',
    a.Id,
  ]);
  await session.stop();
  await session.play({ item: { Id: 'empty', Type: 'Folder' }, list: [film] });
  expect(playerState()).toEqual(initialPlayerState);
});

test('the queue takes songs, and what follows is loaded ahead anew', async () => {
  await session.play({ item: album });
  player().load();
  await session.playNext(songs[4] as BaseItemDto);
  await session.addToQueue(album);
  expect(order().slice(0, 4)).toEqual(names(0, 4, 0, 1));
  expect(useToastStore.getState().current?.text).toBe(`${songs.length} items added to queue`);
  expect(player().uris.at(-1)).toContain(songs[4]?.Id);
  session.remove(audioState().queue.entries[1]?.key ?? '');
  session.move(1, 2);
  expect(player().uris.at(-1)).toContain(songs[1]?.Id);
  session.clearQueue();
  expect([order(), player().uris.length, queueSections(audioState().queue).upNext]).toEqual([
    names(0),
    1,
    [],
  ]);
});

test('a song that goes on in its middle was never paused', async () => {
  const told: boolean[] = [];
  const end = usePlayerStore.subscribe(({ playing }) => told.push(playing));
  await session.play({ item: songs[0] as BaseItemDto, startPositionTicks: 60 * 1e7 });
  told.length = 0;
  player().load();
  end();
  expect(playerState()).toMatchObject({ status: 'ready', playing: true });
  expect(told).not.toContain(false);
});

test('a song that is to begin behind its end still loads', async () => {
  const [song] = songs as [BaseItemDto];
  await session.play({ item: song, startPositionTicks: 2 * (song.RunTimeTicks ?? 0) });
  expect(player().time).toBe((song.RunTimeTicks ?? 0) / 1e7 - 0.5);
});

test('stopped while it was on its way, a song can be played again', async () => {
  const started = session.play({ item: songs[0] as BaseItemDto });
  await session.stop();
  await started;
  expect([player().uris, playerState().owner]).toEqual([[], null]);
  await session.play({ item: album });
  player().load();
  session.pause();
  session.resume();
  expect(player().wantsPlay).toBe(true);
});

test('a song picked while the last one is being stopped plays on', async () => {
  await session.play({ item: album });
  await server.fail({ path: 'Playing/Stopped', delayMs: 300, times: 1 });
  const stopped = session.stop();
  expect([player().uris, playerState().owner]).toEqual([[], null]);
  await session.play({ item: songs[3] as BaseItemDto });
  await stopped;
  await plays(songs[3]);
  await vi.waitFor(async () => expect(await heard()).toBe(songs[3]?.Id));
  expect(files.size).toBe(1);
});

test('who presses play while the list is still on its way gets it all the same', async () => {
  await server.fail({ path: '/Items$', delayMs: 300, times: 1 });
  const played = session.play({ item: album });
  session.resume();
  await played;
  await plays(songs[0]);
});

test('the controls work while a song is still on its way', async () => {
  usePlaybackSettings.setState({ wifiBitrate: 200_000 });
  await server.fail({ path: '/Users/Me', delayMs: 200, times: 1 });
  useSessionStore.setState({ session: { ...user, userName: 'again' } });
  queryClient.clear();
  const started = session.play({ item: album });
  await vi.waitFor(() => expect(playerState().now).toBeTruthy());
  session.seekTo(20);
  session.togglePlay();
  await started;
  expect([player().song, player().wantsPlay, playerState().position]).toEqual([
    expect.stringContaining('StartTimeTicks=200000000'),
    false,
    20,
  ]);
  // Twice quickly, before the player has told of the first.
  usePlaybackSettings.setState({ wifiBitrate: 0 });
  await session.play({ item: album });
  vi.spyOn(player(), 'next').mockImplementation(() => {});
  session.next();
  session.next();
  expect(playerState().now?.item.Id).toBe(songs[2]?.Id);
  vi.restoreAllMocks();
});

test('away from home the music goes on from the other address', async () => {
  await session.play({ item: album });
  player().load();
  player().reach(50);
  const moved = (name: string) =>
    useSessionStore.setState({ session: { ...user, serverUrl: `http://${name}` } });
  moved('away');
  expect(player().uris.map((uri) => new URL(uri).host)).toEqual([new URL(server.url).host, 'away']);
  player().fail();
  await vi.waitFor(() => expect(playerState().error).toBe('Cannot reach the server'));
  moved('further');
  await vi.waitFor(() => expect(player().song).toContain('http://further/'));
  expect(player().time).toBe(50);
});

test('one bad song does not end the music; where none plays, it is not the songs', async () => {
  const { api, ...account } = user;
  useSessionStore.getState().signIn(account);
  await session.play({ item: album });
  player().load();
  player().reach(1);
  player().reach(30);
  // A song that broke off goes on, until it proves to be bad.
  for (const _ of [1, 2]) {
    const { song } = player();
    player().fail();
    expect(playerState()).toMatchObject({ status: 'loading', playing: true });
    await vi.waitFor(() => expect(player().song).not.toBe(song), 2000);
    expect([playerState().now?.item.Id, player().time]).toEqual([songs[0]?.Id, 30]);
  }
  for (const place of [1, 2, 3]) {
    player().fail();
    await plays(songs[place]);
    expect(useToastStore.getState().current?.text).toBe(`“${songs[place - 1]?.Name}” could not be played.`);
  }
  player().fail();
  await vi.waitFor(() =>
    expect(playerState()).toMatchObject({ status: 'error', error: 'This song could not be played.' }),
  );
});

test('a player that breaks off at the end of a song could not load the next one, which gets its own try', async () => {
  useToastStore.getState().hide();
  await session.play({ item: album });
  player().load();
  player().reach(0);
  player().reach(199);
  player().fail();
  await plays(songs[1]);
  expect(player().time).toBe(0);
  expect(useToastStore.getState().current).toBeNull();
});

test('music that broke off does not begin again once somebody wanted silence', async () => {
  await server.fail(NOBODY_THERE);
  await session.play({ item: album });
  player().load();
  player().fail();
  await vi.waitFor(() => expect(playerState().status).toBe('error'));
  session.pause();
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  expect(playerState().status).toBe('error');

  await session.play({ item: album });
  player().load();
  player().loaded = false;
  session.pause();
  player().tellStatus();
  useSessionStore.setState({ session: { ...user, serverUrl: 'http://away' } });
  await vi.waitFor(() => expect(player().song).toContain('http://away/'));
  player().load();
  expect([playerState().playing, player().wantsPlay]).toEqual([false, false]);
});

test.each([
  ['goes on when the line is back', false, 'loading'],
  ['stays silent when it was paused', true, 'error'],
])('music that breaks off while an album is looked for in vain %s', async (_, isPaused, status) => {
  await session.play({ item: songs[0] as BaseItemDto });
  player().load();
  if (isPaused) session.pause();
  await server.fail(NOBODY_THERE);
  await server.fail({ path: '/Items$', status: 500, delayMs: 100 });
  const played = session.play({ item: album });
  player().fail();
  await played;
  await vi.waitFor(() => expect(playerState().status).toBe('error'));
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  expect(playerState()).toMatchObject({ status, playing: !isPaused });
});

test.each([0, 60])('a song paused while it loads at %i s stays so when the line is back', async (seconds) => {
  await server.fail(NOBODY_THERE);
  await session.play({ item: songs[0] as BaseItemDto, startPositionTicks: seconds * 1e7 });
  session.pause();
  session.resume();
  expect(playerState().playing).toBe(true);
  session.pause();
  player().fail();
  await vi.waitFor(() => expect(playerState().status).toBe('error'));
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  expect(playerState()).toMatchObject({ status: 'error', playing: false });
});

test('who presses pause and play while a broken song is looked into hears it once the line is back', async () => {
  await server.fail(NOBODY_THERE);
  await session.play({ item: album });
  player().load();
  player().fail();
  session.pause();
  session.resume();
  await vi.waitFor(() => expect(playerState().status).toBe('error'));
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  expect(playerState()).toMatchObject({ status: 'loading', playing: true });
});

test('a song that loads paused is asked for at the new address', async () => {
  useSessionStore.setState({ session: { ...user, serverUrl: 'http://away' } });
  await session.play({ item: album, autoplay: false });
  expect(player().song).toContain('http://away/');
  useSessionStore.setState({ session: user });
  await vi.waitFor(() => expect(player().song).toContain(server.url));
  expect(player().wantsPlay).toBe(false);
});

test('music that is paused while its songs are looked for comes paused', async () => {
  const { api, ...account } = user;
  useSessionStore.getState().signIn(account);
  const comesPaused = async (trouble: object) => {
    await server.fail({ path: '/Items$', times: 1, ...trouble });
    const played = session.play({ item: album });
    session.pause();
    await played;
    await vi.waitFor(() => expect(playerState().now?.item.Id).toBe(songs[0]?.Id));
    player().load();
    expect([playerState().playing, player().wantsPlay]).toEqual([false, false]);
  };
  await comesPaused({ delayMs: 100 });
  await session.stop();
  await comesPaused({ drop: true });
  await session.play({ item: songs[2] as BaseItemDto });
  player().load();
  await comesPaused({ delayMs: 100 });
});

test('music that is paused while a film still stops comes paused', async () => {
  const stop = () => new Promise<void>((done) => setTimeout(done, 10));
  installPlayer('video', () => ({ stop }) as unknown as VideoPlayback);
  setPlayerState({ owner: 'video' });
  hand('audio', () => session.play({ item: songs[0] as BaseItemDto }));
  session.pause();
  await plays(songs[0]);
  player().load();
  expect(player().wantsPlay).toBe(false);
});

test.each([false, true])(
  'an album that was picked comes, also when the song before breaks off meanwhile; paused: %s',
  async (isPaused) => {
    const { api, ...account } = user;
    useSessionStore.getState().signIn(account);
    await session.play({ item: songs[2] as BaseItemDto });
    player().load();
    player().reach(1);
    player().reach(30);
    if (isPaused) session.pause();
    await server.fail({ path: '/Items$', delayMs: 500, times: 1 });
    const played = session.play({ item: album });
    const { song } = player();
    player().fail();
    await vi.waitFor(() => expect(player().song).not.toBe(song));
    await played;
    await plays(songs[0]);
    expect(player().wantsPlay).toBe(true);
  },
);

test('of an album that is on its way and another press the later one counts', async () => {
  const whileItComes = async (press: () => unknown) => {
    await server.fail({ path: '/Items$', delayMs: 100, times: 1 });
    const played = session.play({ item: album });
    await press();
    await played;
  };
  await session.play({ item: album });
  player().load();
  await whileItComes(() => session.next());
  expect(playerState().now?.item.Id).toBe(songs[1]?.Id);

  await session.stop();
  await server.fail({ path: '/InstantMix', status: 500 });
  await whileItComes(() => session.instantMix(album));
  expect(playerState()).toEqual(initialPlayerState);
});

test('songs that are still looked for when a film begins do not take the player from it', async () => {
  await session.play({ item: album });
  await server.fail({ path: '/Items$', delayMs: 100, times: 1 });
  const added = session.addToQueue(album);
  await session.stopForVideo();
  setPlayerState({ owner: 'video' });
  await added;
  expect([playerState().owner, player().uris]).toEqual(['video', []]);
  setPlayerState(initialPlayerState);
});

test('what cannot play says so, and the queue is still there to try again', async () => {
  await session.play({ item: album });
  player().load();
  player().reach(30);
  await server.fail(NOBODY_THERE);
  player().fail();
  const error = 'Cannot reach the server';
  await vi.waitFor(() => expect(playerState()).toMatchObject({ status: 'error', error, position: 30 }));
  session.resume();
  await plays(songs[0]);
  expect(player().time).toBe(30);
  await server.fail({ path: '/Items', status: 500 });
  await session.play({ item: { ...album, Id: 'other' } });
  expect([useToastStore.getState().current?.text, playerState().status]).toEqual(['Server error', 'loading']);
});

test('an album whose songs do not come is asked for again: by itself, and by "Try Again"', async () => {
  await server.fail({ path: '/Items$', drop: true, times: 1 });
  await session.play({ item: album });
  await plays(songs[0]);

  await session.stop();
  await server.fail({ path: '/Items$', status: 500 });
  await session.play({ item: album });
  expect(playerState()).toMatchObject({ owner: 'audio', status: 'error', error: 'Server error' });
  await server.heal();
  session.togglePlay();
  await plays(songs[0]);

  await session.stop();
  await server.fail({ path: '.', drop: true });
  await session.play({ item: album });
  expect(playerState()).toMatchObject({ status: 'error', error: 'Cannot reach the server' });
  await server.heal();
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  await plays(songs[0]);
});

test('a converted song is sought by another address, unless the server may convert nothing', async () => {
  usePlaybackSettings.setState({ wifiBitrate: 200_000 });
  await session.play({ item: album });
  player().load();
  session.seekTo(60);
  expect([player().song, player().time]).toEqual([expect.stringContaining('StartTimeTicks=600000000'), 0]);
  player().load();
  expect(playerState().position).toBe(60);
  // What repeats begins at its beginning all the same.
  session.direct.repeat('one');
  session.seekTo(90);
  expect(player().uris).toEqual([
    expect.stringContaining('StartTimeTicks=900000000'),
    expect.not.stringContaining('StartTimeTicks'),
  ]);
  session.direct.repeat('off');

  user = await server.account('guest', '');
  useSessionStore.setState({ session: user });
  await session.play({ item: album });
  player().load();
  session.seekTo(60);
  expect([player().song, player().time]).toEqual([expect.not.stringContaining('StartTimeTicks'), 60]);
});

test('a book of several files goes on through them, from where it was left', async () => {
  const files = await itemsOf({
    includeItemTypes: ['AudioBook'],
    sortBy: ['ParentIndexNumber', 'IndexNumber'],
    searchTerm: 'Part',
  });
  const parts = files.filter(({ Album }) => Album === 'Seventeen Lamps');
  const [, second, third] = parts;
  positions.save(second?.Id ?? '', 900, 4000);
  await session.play({ item: second as BaseItemDto });
  expect([audioState().longForm, order().length]).toEqual([true, parts.length - 1]);
  expect([player().time, playerState().position]).toEqual([900, 900]);
  player().duration = 4440;
  player().load();
  session.pause();
  expect(positions.get(second?.Id ?? '')?.seconds).toBe(900);
  session.setRate(1.5);
  // Skipped is not heard.
  session.next();
  await plays(third);
  expect(positions.get(second?.Id ?? '')?.seconds).toBe(900);
  expect(await server.requests(/UserPlayedItems/)).toEqual([]);
  player().finish();
  await vi.waitFor(async () => expect(await server.requests(/UserPlayedItems/)).toHaveLength(1));
  await session.play({ item: album });
  expect(playerState().rate).toBe(1);
  await session.play({ item: second as BaseItemDto });
  expect([playerState().rate, player().rate]).toEqual([1.5, 1.5]);
});

test('a whole book goes on in the file that was heard last, and knows the chapters of its file', async () => {
  const books = { includeItemTypes: ['AudioBook'], fields: ['ParentId'] };
  const [part] = await itemsOf({ ...books, searchTerm: 'Part 4' });
  positions.save(part?.Id ?? '', 900, 4000);
  await session.play({ item: { Id: part?.ParentId ?? '', Type: 'AudioBook', IsFolder: true } });
  expect([player().song, player().time]).toEqual([expect.stringContaining(part?.Id ?? ''), 900]);
  const [whole] = await itemsOf({ ...books, searchTerm: 'Salt, Sail, Silence' });
  await session.play({ item: whole as BaseItemDto });
  await vi.waitFor(() => expect(playerState().now?.chapters[1]?.name).toBe('Chapter 2'));
});

test('a book that was marked while it lay paused in the player begins anew', async () => {
  const [book] = (await itemsOf({ includeItemTypes: ['AudioBook'], searchTerm: 'Part' })) as [BaseItemDto];
  await session.play({ item: book, startPositionTicks: 900 * 1e7 });
  player().duration = 4440;
  player().load();
  session.pause();
  positions.forget(book.Id ?? '');
  await session.play({ item: book });
  expect(playerState().position).toBe(0);
});

test('a converted recording that breaks off on the server goes on from there; a book is never taken for heard', async () => {
  usePlaybackSettings.setState({ wifiBitrate: 32_000 });
  const ends = (at: number) => {
    player().load();
    player().reach(at - 1);
    // All that came is loaded: only now the player knows how long that is.
    player().duration = at;
    player().finish();
  };
  const goesOnAt = async (item: BaseItemDto | undefined, seconds: number) => {
    await vi.waitFor(() => expect(player().song).toContain(`StartTimeTicks=${seconds}0000000`));
    expect(player().song).toContain(item?.Id);
    expect(playerState()).toMatchObject({
      position: seconds,
      playing: true,
      now: { item: { Id: item?.Id } },
    });
  };
  const query = { includeItemTypes: ['AudioBook'], searchTerm: 'Part', fields: ['MediaSources'] };
  const [part] = await itemsOf(query);
  await session.play({ item: part as BaseItemDto });
  ends(900);
  await goesOnAt(part, 900);
  session.clearQueue();
  ends(100);
  await goesOnAt(part, 1000);
  // The server can't get past that place.
  ends(2);
  await vi.waitFor(() => expect(playerState().status).toBe('error'));
  expect(positions.get(part?.Id ?? '')?.seconds).toBe(1002);
  expect(await server.requests(/UserPlayedItems/)).toEqual([]);

  await session.play({ item: album });
  ends(60);
  await goesOnAt(songs[0], 60);
  player().load();
  // Without a line nobody knows whether there is more of it.
  useOnlineStore.setState({ reachable: false });
  player().fail();
  expect(playerState()).toMatchObject({ status: 'error', position: 60 });
  useOnlineStore.setState({ reachable: true });
  await vi.waitFor(() => expect(player().loaded).toBe(false));
  player().fail();
  await plays(songs[1]);
});

test('a song that is picked before the server has said who it is waits for that', async () => {
  keyOf(user.token, user.serverId);
  await server.fail({ path: '/System/Info/Public', delayMs: 200, times: 1 });
  await session.play({ item: songs[0] as BaseItemDto, list: songs });
  expect(player().song).toContain(`ApiKey=${user.token}`);
});

test("in another home paused music tells that home's server no token, however it goes on", async () => {
  keyOf(user.token, user.serverId);
  const found = (result: object) => noteProbe(user.serverId, { url: server.url, ...result } as ProbeResult);
  for (const goOn of [session.resume, session.next, () => session.seekTo(60)]) {
    found({ ok: true, ms: 5 });
    await session.play({ item: album });
    player().load();
    player().reach(50);
    session.pause();
    expect(player().uris.join()).toContain(user.token);
    found({ ok: false, reason: 'wrong-server' });
    goOn.call(session);
    await vi.waitFor(() => expect(player().uris.slice(player().index).join()).not.toContain(user.token));
  }
  found({ ok: true, ms: 5 });
});

test('music that plays on in another home asks first who is there', async () => {
  keyOf(user.token, user.serverId);
  noteProbe(user.serverId, { url: server.url, ok: true, ms: 5 });
  await session.play({ item: album });
  player().load();
  await server.fail({ path: '/System/Info/Public', delayMs: 300, times: 1 });
  doubtHomes();
  player().finish();
  const afterNext = songs[2]?.Id ?? '';
  expect(player().uris.join()).not.toContain(afterNext);
  await vi.waitFor(() => expect(player().uris.at(-1)).toContain(afterNext));
  expect(player().uris.at(-1)).toContain(user.token);
});

test('what comes after a downloaded song waits for the own server, too', async () => {
  const [song] = songs as [BaseItemDto];
  files.set('song/media.mkv', 'music');
  putRecord(savedRecord(song, { serverId: user.serverId, dir: 'song', bytesTotal: 5, bytesDone: 5 }));
  keyOf(user.token, user.serverId);
  const found = (result: object) => noteProbe(user.serverId, { url: server.url, ...result } as ProbeResult);
  await session.play({ item: album });
  player().load();
  expect(player().uris).toEqual(['song/media.mkv', expect.stringContaining(user.token)]);
  found({ ok: false, reason: 'wrong-server' });
  expect(player().uris).toEqual(['song/media.mkv']);
  const { plays } = player();
  session.pause();
  session.resume();
  expect(player().plays).toBe(plays + 1);
  found({ ok: true, ms: 5 });
  expect(player().uris[1]).toContain(user.token);
  dropRecords([song.Id ?? '']);
  files.clear();
});

test('each song is loaded with the cap that holds by then', async () => {
  await session.play({ item: album });
  player().load();
  usePlaybackSettings.setState({ wifiBitrate: 200_000 });
  player().finish();
  await vi.waitFor(() => expect(player().uris.at(-1)).toContain('MaxStreamingBitrate=200000&'));
  expect(player().uris.at(-1)).toContain(songs[2]?.Id);
});

test('a downloaded song whose file is gone comes from the server', async () => {
  const [song] = songs as [BaseItemDto];
  putRecord(savedRecord(song, { serverId: user.serverId }));
  await session.play({ item: album });
  expect(player().song).toContain(`${song.Id}/universal`);
  expect(useToastStore.getState().current?.text).toBe(`${song.Name} is no longer on this device`);
  dropRecords([song.Id ?? '']);
});

test('lyrics that a lost server kept back come with it', async () => {
  await server.fail({ path: '/Lyrics', status: 503, times: 1 });
  await session.play({ item: album });
  const asked = async () => (await server.requests(/Lyrics/)).length;
  await vi.waitFor(async () => expect([await asked(), audioState().lyrics]).toEqual([1, null]));
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  await vi.waitFor(() => expect(audioState().lyrics?.status).toBe('ready'));
});

test('lyrics stay when an older question for them is answered last, with nothing', async () => {
  await server.fail({ path: '/Lyrics', status: 503, delayMs: 300, times: 1 });
  const failed = new Promise((resolve) =>
    user.api.http.interceptors.response.use(undefined, (error) => {
      if (/Lyrics/.test(error.config?.url)) setImmediate(resolve);
      throw error;
    }),
  );
  await session.play({ item: album });
  await vi.waitFor(async () => expect(await server.requests(/Lyrics/)).toHaveLength(1));
  for (const reachable of [false, true]) useOnlineStore.setState({ reachable });
  await vi.waitFor(() => expect(audioState().lyrics?.status).toBe('ready'));
  await failed;
  expect(audioState().lyrics?.status).toBe('ready');
});

test('the timer ends the music with the song', async () => {
  await session.play({ item: album });
  player().load();
  session.setSleep(sleepAtEnd(audioState().queue.entries[0]?.key ?? '', null));
  player().finish();
  expect([player().wantsPlay, player().time, audioState().sleep.kind]).toEqual([false, 0, 'off']);
  expect(playerState()).toMatchObject({ playing: false, position: 0, now: { item: { Id: songs[1]?.Id } } });
});

test('the timer lets the music fade, pauses it and is off', async () => {
  await session.play({ item: album });
  player().load();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  session.setSleep(sleepFor(5, Date.now()));
  vi.advanceTimersByTime(295_000);
  expect([player().wantsPlay, player().volume]).toEqual([true, 0.5]);
  vi.advanceTimersByTime(5000);
  vi.useRealTimers();
  expect([player().wantsPlay, player().volume, audioState().sleep.kind]).toEqual([false, 1, 'off']);
  expect(useToastStore.getState().current?.text).toBe('Sleep timer: paused');
});

test('a timer that ran out in a pause behind a dark screen does not stop who plays on', async () => {
  await session.play({ item: album });
  player().load();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  session.setSleep(sleepFor(5, Date.now()));
  session.pause();
  vi.setSystemTime(Date.now() + 3_600_000);
  session.resume();
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  expect([player().wantsPlay, player().volume, audioState().sleep.kind]).toEqual([true, 1, 'off']);
});

test('music that goes on by itself after a call stops where the timer ran out meanwhile', async () => {
  await session.play({ item: album });
  player().load();
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date'] });
  session.setSleep(sleepFor(5, Date.now()));
  player().pause();
  vi.setSystemTime(Date.now() + 600_000);
  player().play();
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  expect([player().wantsPlay, audioState().sleep.kind]).toEqual([false, 'off']);
});

test('after a restart the queue is back in its place, paused and unheard', async () => {
  await session.play({ item: album });
  player().load();
  player().finish();
  player().reach(42);
  session.pause();
  await vi.waitFor(async () => expect([files.size, (await reports()).at(-1)]).toEqual([1, 'Progress']));
  const [saved = ''] = files.values();
  expect(JSON.parse(saved).queue.entries).toHaveLength(songs.length);
  // The app is gone without a word.
  player().clear();
  setPlayerState(initialPlayerState);
  setAudioState(initialAudioState);
  await server.forget();
  session.restore();
  await vi.waitFor(() => expect(playerState().now?.item.Id).toBe(songs[1]?.Id));
  expect(playerState()).toMatchObject({
    status: 'ready',
    playing: false,
    position: 42,
    presentation: 'mini',
  });
  expect([order().length, player().uris, await reports()]).toEqual([songs.length, [], []]);
});

test('music that made way for a video is back when that is closed, and stopped music is not', async () => {
  const watch = () => {
    setPlayerState({ ...initialPlayerState, owner: 'video' });
    leavePlayer('video');
  };
  await session.play({ item: album });
  player().load();
  player().reach(42);
  await session.stopForVideo();
  watch();
  await vi.waitFor(() => expect(playerState()).toMatchObject({ owner: 'audio', position: 42 }));
  expect([playerState().playing, order().length, player().uris]).toEqual([false, songs.length, []]);
  await session.stop();
  watch();
  await vi.waitFor(() => expect(files.size).toBe(0));
  expect(playerState().owner).toBeNull();
});

test('nobody else gets to hear of what an account played', async () => {
  await session.play({ item: album });
  player().load();
  await vi.waitFor(async () => expect(await heard()).toBeTruthy());
  useSessionStore.setState({ session: await server.account('admin') });
  expect([player().uris, playerState().owner]).toEqual([[], null]);
  await vi.waitFor(async () => expect(await reports()).toContain('Stopped'));
  const stop = (await server.requests(/Stopped/))[0];
  expect(stop?.token).toBe(user.token);
});

test('an account that comes in finds no place of the one before in a book', async () => {
  const [book] = await itemsOf({ includeItemTypes: ['AudioBook'], searchTerm: 'Part' });
  const id = book?.Id ?? '';
  await session.play({ item: book as BaseItemDto, startPositionTicks: 900 * 1e7 });
  player().duration = 4440;
  player().load();
  session.pause();
  expect(positions.get(id)?.seconds).toBe(900);
  useSessionStore.setState({ session: await server.account('admin') });
  expect(positions.get(id)).toBeNull();
  useSessionStore.setState({ session: user });
  expect(positions.get(id)?.seconds).toBe(900);
});

test('a saved book that is heard while nobody is signed in tells its server later', async () => {
  const [part] = (await itemsOf({ includeItemTypes: ['AudioBook'], searchTerm: 'Part' })) as [BaseItemDto];
  const { serverId, userId } = user;
  files.set('book/media.mkv', 'words');
  const file = { dir: 'book', bytesTotal: 5, bytesDone: 5 };
  putRecord(savedRecord(part, { ...file, kind: 'audio', serverId, userId }));
  useSessionStore.setState({ session: null });
  const told = () => outboxStore.read().filter(({ itemId }) => itemId === part.Id);
  await session.play({ item: part });
  player().duration = 4440;
  player().load();
  player().reach(900);
  await session.stop();
  expect(told()).toMatchObject([{ serverId, userId, positionTicks: 900e7, played: false }]);
  await session.play({ item: part });
  player().load();
  player().finish();
  await vi.waitFor(() => expect(told()).toMatchObject([{ userId, positionTicks: 0, played: true }]));
  dropRecords([part.Id ?? '']);
  files.clear();
});

test('a group is asked before each step, and steers by itself', async () => {
  await session.play({ item: album });
  player().load();
  const steps: string[] = [];
  controlGate.set(({ action }) => steps.push(action) > 0);
  session.pause();
  session.next();
  session.cycleRepeat();
  expect([steps, player().wantsPlay, audioState().queue.repeat]).toEqual([
    ['pause', 'next', 'repeat'],
    true,
    'off',
  ]);
  session.direct.pause();
  session.direct.next(false);
  await plays(songs[1]);
  expect(player().wantsPlay).toBe(false);
  controlGate.set(null);
});

// The last one: from here on the decks have changed places.
test('the next song does not fade in over one that broke off on the server', async () => {
  usePlaybackSettings.setState({ wifiBitrate: 32_000, fadeSeconds: 8 });
  const list = await itemsOf({ includeItemTypes: ['Audio'], fields: ['MediaSources'], limit: 2 });
  const [song, next] = list as [BaseItemDto, BaseItemDto];
  await session.play({ item: song, list });
  player().load();
  const deck = platform.players[1];
  deck?.load();
  expect(deck?.song).toContain(next.Id);
  player().duration = 60;
  player().reach(55);
  player().finish();
  await vi.waitFor(() => expect(deck?.song).toContain('StartTimeTicks=600000000'));
  expect(playerState().now?.item.Id).toBe(song.Id);
});
