import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { getViews } from '@/api/browse';
import { fetchItems } from '@/api/lists';
import { useOnlineStore } from '@/net/reachability';
import { type AudioPlayback, installPlayer, type PlayRequest, type VideoPlayback } from '@/playback/players';
import { initialPlayerState, setPlayerState } from '@/playback/store';
import { useToastStore } from '@/ui/toast';
import { type Device, deviceSocket, openDevice } from '../../tests/unit/device';
import { type Account, startServer } from '../../tests/unit/server';
import { startRemoteTarget } from './target';

vi.mock('@/theme/flags', async (original) => ({ ...(await original<object>()), isTV: true }));

/** What the player was told, such as "play Arcadia Drowned". */
const steps: string[] = [];
const played: PlayRequest[] = [];
const player = new Proxy({} as Record<string, unknown>, {
  get: (_, name: string) => (argument?: unknown) => {
    const request = argument as PlayRequest | undefined;
    if (request?.item) played.push(request);
    steps.push([name, request?.item?.Name ?? argument].filter((it) => it !== undefined).join(' '));
    return Promise.resolve();
  },
});
installPlayer('audio', () => player as unknown as AudioPlayback);
installPlayer('video', () => player as unknown as VideoPlayback);

let server: Awaited<ReturnType<typeof startServer>>;
let me: Account;
let phone: Device;
let neighbour: Device;
let films: BaseItemDto[];
const announced = () => server.requests(/Capabilities/);
const itemsOf = (includeItemTypes: string): Promise<BaseItemDto[]> =>
  fetchItems(me.api, '/Items', { userId: me.userId, includeItemTypes, recursive: true, sortBy: 'SortName' });
const tv = async () =>
  (await phone.get('/Sessions')).json.find(({ Client }: { Client: string }) => Client === 'Quorvane');
const order = async (from: Device, path: string, body?: object) =>
  from.post(`/Sessions/${(await tv()).Id}${path}`, body);
const playOn = (from: Device, ids: (string | undefined)[], more = '') =>
  order(from, `/Playing?playCommand=PlayNow&itemIds=${ids.join()}${more}`);

beforeAll(async () => {
  vi.stubGlobal('WebSocket', deviceSocket);
  server = await startServer();
  me = await server.account('family');
  films = await itemsOf('Movie');
  phone = await openDevice(server.url, 'family');
  neighbour = await openDevice(server.url, 'admin');
  useSessionStore.getState().signIn(me);
  startRemoteTarget();
  startRemoteTarget();
  await vi.waitFor(async () => expect((await tv())?.SupportsRemoteControl).toBe(true));
});
afterEach(async () => {
  await server.heal();
  setPlayerState(initialPlayerState);
  steps.length = 0;
  played.length = 0;
});
afterAll(async () => {
  useSessionStore.getState().removeServer(me.serverId);
  vi.unstubAllGlobals();
  await server.close();
});

test('plays what the phone sends from its place on, however much it is', async () => {
  await playOn(phone, [films[2]?.Id, films[0]?.Id], '&startPositionTicks=600&startIndex=1');
  await vi.waitFor(() => expect(steps).toEqual([`play ${films[0]?.Name}`]));
  expect(played[0]).toMatchObject({ queue: [], startPositionTicks: 600 });

  // The server sends all songs of a library, which are more than an address can hold.
  const music = (await getViews(me.api, me.userId)).find(({ CollectionType }) => CollectionType === 'music');
  await playOn(phone, [music?.Id]);
  await vi.waitFor(() => expect(played).toHaveLength(2));
  const songs = await itemsOf('Audio');
  expect(songs.length).toBeGreaterThan(200);
  expect(played[1]?.list).toHaveLength(songs.length);
});

test('of two films sent at once the second plays, though the first one’s facts come later', async () => {
  await server.fail({ path: '/Items', times: 1, delayMs: 500 });
  await playOn(phone, [films[0]?.Id]);
  await playOn(phone, [films[1]?.Id]);
  await new Promise((done) => setTimeout(done, 800));
  expect(steps).toEqual([`play ${films[1]?.Name}`]);
});

test('steps count while something plays, and those of another account’s device never', async () => {
  await order(phone, '/Playing/Pause');
  await order(phone, '/Command/ToggleMute');
  const plan = { audio: [{ index: 1 }, { index: 2 }], subtitles: [] };
  setPlayerState({ owner: 'video', now: { kind: 'video', plan } as never, playing: true });
  for (const path of [
    '/Playing/Stop',
    '/Command/Mute',
    `/Playing?playCommand=PlayNow&itemIds=${films[0]?.Id}`,
  ])
    expect((await order(neighbour, path)).status).toBe(204);
  await order(phone, '/Command', { Name: 'SetVolume', Arguments: { Volume: '5' } });
  await order(phone, '/Playing/Unpause');
  await order(phone, '/Playing/Seek?seekPositionTicks=900000000');
  for (const Index of ['2', '3'])
    await order(phone, '/Command', { Name: 'SetAudioStreamIndex', Arguments: { Index } });
  await order(phone, '/Command', { Name: 'SetSubtitleStreamIndex', Arguments: { Index: '-1' } });
  await order(phone, '/Command/ToggleMute');
  await order(phone, '/Message', { Header: 'Home', Text: 'Dinner' });
  await vi.waitFor(() => expect(useToastStore.getState().current?.text).toBe('Home: Dinner'));
  expect(steps).toEqual(['seekTo 90', 'selectAudio 2', 'selectSubtitle ', 'setMuted true']);
});

test('what is still looked up or loading can be stopped, and a film passed over', async () => {
  await server.fail({ path: '/Items', times: 1, delayMs: 300 });
  await playOn(phone, [films[0]?.Id]);
  await order(phone, '/Playing/Stop');
  await new Promise((done) => setTimeout(done, 600));
  expect(steps).toEqual([]);
  setPlayerState({ owner: 'video', status: 'loading' });
  await order(phone, '/Playing/NextTrack');
  await order(phone, '/Playing/Pause');
  await order(phone, '/Playing/Stop');
  await vi.waitFor(() => expect(steps).toEqual(['next', 'stop']));
});

test('behind other apps it takes music while some plays, and no film', async () => {
  const see = (visibilityState: string) => {
    Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  };
  const is = (state: object) => vi.waitFor(async () => expect(await tv()).toMatchObject(state));
  setPlayerState({ owner: 'audio' });
  see('hidden');
  await is({ SupportsRemoteControl: true, PlayableMediaTypes: ['Audio'] });
  see('visible');
  await is({ SupportsRemoteControl: true, PlayableMediaTypes: ['Video', 'Audio'] });
});

test('shows itself again after a lost line, and under the next account', async () => {
  await server.forget();
  useOnlineStore.setState({ reachable: false });
  useOnlineStore.setState({ reachable: true });
  await vi.waitFor(async () => expect(await announced()).toHaveLength(1));

  // The server ends the TV's connection as it would when it restarts.
  await server.forget();
  const other = await server.account('guest', '');
  await other.api.post('/Sessions/Logout');
  await vi.waitFor(async () => expect((await announced()).length).toBeGreaterThan(0));

  const { Id } = await tv();
  useSessionStore.getState().signIn(await server.account('admin'));
  await vi.waitFor(async () =>
    expect((await neighbour.get('/Sessions')).json).toContainEqual(
      expect.objectContaining({ Id, UserName: 'admin', SupportsRemoteControl: true }),
    ),
  );
  await neighbour.post(`/Sessions/${Id}/Playing?playCommand=PlayNow&itemIds=${films[3]?.Id}`);
  await vi.waitFor(() => expect(steps).toEqual([`play ${films[3]?.Name}`]));
});
