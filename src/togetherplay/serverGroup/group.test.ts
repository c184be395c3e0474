import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { fetchItems } from '@/api/lists';
import { groupAutoplays, inGroupPlay } from '@/playback/groupGates';
import { player } from '@/playback/player';
import { playerState, setPlayerState } from '@/playback/store';
import { nameAfter } from '@/together/groupName';
import { IDLE } from '@/together/phase';
import type { SyncPlayGroup } from '@/together/serverGroups';
import { setTogether, togetherState } from '@/together/store';
import { useToastStore } from '@/ui/toast';
import { playVideoOnDemand } from '@/video/onDemand';
import { videoSession } from '@/video/session';
import { type Device, openDevice } from '../../../tests/unit/device';
import { type Account, startServer } from '../../../tests/unit/server';
import { syncPlayController } from './controller';

vi.mock('expo-router', () => ({ router: { navigate() {}, canGoBack: () => true, back() {}, replace() {} } }));
const { PlayingVideo, playingVideos } = await vi.hoisted(() => import('../../../tests/unit/playingVideo'));
vi.mock('@/platform/video', () => playingVideos);

/** The app's way to the server's messages, which a test can cut. */
class Line extends WebSocket {
  static last: Line | null = null;
  /** The next message of this kind gets lost. */
  static drops: RegExp | null = null;
  constructor(address: string) {
    super(address);
    Line.last = this;
  }
  override set onmessage(hear: (event: MessageEvent) => void) {
    super.onmessage = (event) => {
      if (!Line.drops?.test(event.data)) hear(event);
      else Line.drops = null;
    };
  }
}
vi.stubGlobal('WebSocket', Line);

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
let friend: Device;
let films: BaseItemDto[];
const app = syncPlayController();
playVideoOnDemand(async () => videoSession());

beforeAll(async () => {
  server = await startServer();
});
afterAll(() => server.close());
beforeEach(async () => {
  await server.reset();
  user = await server.account('admin');
  const { api, ...session } = user;
  useSessionStore.getState().signIn(session);
  friend = await openDevice(server.url, 'family');
  films = await fetchItems(api, '/Items', {
    userId: user.userId,
    recursive: true,
    includeItemTypes: ['Movie'],
    limit: 3,
    sortBy: ['SortName'],
  });
  await server.forget();
});
afterEach(async () => {
  await app.leave();
  await videoSession().stop();
  await friend.close();
});

const film = (place: number) => films[place] as BaseItemDto;
const group = () => togetherState().syncplay.group;
const toastText = () => useToastStore.getState().current?.text;
const screen = () => PlayingVideo.current as InstanceType<typeof PlayingVideo>;
/** What the app asked of its group. */
const asked = async () =>
  (await server.requests(/SyncPlay/))
    .filter(({ method, token }) => method === 'POST' && token === user.token)
    .map(({ path }) => path.replace('/SyncPlay/', ''))
    .join(' ');
const plays = (isPlaying = true) => vi.waitFor(() => expect(screen().isPlaying).toBe(isPlaying));
/** The server tells it in a message of its own. */
const groupIs = (state: string) => vi.waitFor(() => expect(group()?.state).toBe(state));

const friendHears = async (words: RegExp) => {
  let told = '';
  await vi.waitFor(async () => {
    told += await friend.told();
    expect(told).toMatch(words);
  });
};

type Playlist = { Playlist: { PlaylistItemId: string }[]; PlayingItemIndex: number };
let entry: string | undefined;
/** Does what another member's player would: stands where the group wants it, and says so. */
const friendIsReady = async (seconds = 0) => {
  const told = (await friend.heard()).findLast(({ Data }) => Data.Type === 'PlayQueue');
  const queue = told?.Data.Data as Playlist | undefined;
  if (queue) entry = queue.Playlist[queue.PlayingItemIndex]?.PlaylistItemId;
  const report = { When: new Date(), PositionTicks: Math.round(seconds * 1e7), PlaylistItemId: entry };
  await friend.post('/SyncPlay/Ready', report);
};
/** The app and a friend watch it from its second minute on. */
const watchTogether = async (item = film(0)) => {
  player.play({ item, startPositionTicks: 60e7 });
  await plays();
  await app.create(item);
  await groupIs('Playing');
  await friend.post('/SyncPlay/Join', { GroupId: group()?.id });
  await friendIsReady(screen().currentTime);
  await plays();
  await server.forget();
};

test('a film that plays here goes on together, and each press holds for both', async () => {
  await watchTogether();
  expect(screen().currentTime).toBeLessThan(63);
  expect(group()?.participants).toEqual(['admin', 'family']);

  videoSession().pause();
  expect(screen().isPlaying).toBe(false);
  await friendHears(/Pause/);
  await friend.post('/SyncPlay/Seek', { PositionTicks: 600e7 });
  await vi.waitFor(async () => expect(await asked()).toContain('Ready'));
  expect(screen().currentTime).toBe(600);
  for (const seconds of [30, 30, -10]) videoSession().skip(seconds);
  await vi.waitFor(() => expect(screen().currentTime).toBe(650));
  await friendIsReady(650);
  videoSession().resume();
  await plays();
  expect(screen().currentTime).toBeCloseTo(650, 0);
  videoSession().setRate(2);
  expect([screen().playbackRate, toastText()]).toEqual([1, 'SyncPlay groups play at normal speed.']);
  expect(await asked()).toMatch(/^Pause Ready Seek Seek Seek .*Unpause/);
});

test('who loads makes the others wait, and goes on where he stopped', async () => {
  await watchTogether();
  const before = screen().currentTime;
  screen().load(1200);
  await friendHears(/Waiting Buffer/);
  await plays(false);
  await vi.waitFor(() => expect(togetherState().waiting).toBe(true));
  await plays();
  await vi.waitFor(() => expect(togetherState().waiting).toBe(false));
  expect(screen().currentTime - before).toBeLessThan(1.6);
  expect(await friend.told()).toContain('Unpause');
  expect(screen().playbackRate).toBe(1);
});

test('after a jump nobody starts before the slowest has loaded', async () => {
  await watchTogether();
  await friend.post('/SyncPlay/Seek', { PositionTicks: 600e7 });
  await vi.waitFor(() => expect(screen().currentTime).toBe(600));
  await new Promise((done) => setTimeout(done, 100));
  screen().load(800);
  await friendIsReady(600);
  await plays();
  expect(await asked()).toBe('Buffering Ready');
});

test('a pause while somebody loads holds where everybody stands', async () => {
  await watchTogether();
  await friend.post('/SyncPlay/Buffering', { When: new Date(), PlaylistItemId: entry });
  await plays(false);
  const { currentTime } = screen();
  videoSession().pause();
  await new Promise((done) => setTimeout(done, 1300));
  await friendIsReady(currentTime);
  await vi.waitFor(async () => expect(await asked()).toMatch(/Pause Seek Ready/));
  expect(screen().currentTime).toBeCloseTo(currentTime, 0);
});

test('a wait that comes to nothing costs nobody the film', async () => {
  await watchTogether();
  await friend.post('/SyncPlay/Buffering', { When: new Date(), PlaylistItemId: entry });
  await plays(false);
  await app.next();
  await app.previous();
  await groupIs('Waiting');
  expect(await asked()).toBe('');

  // Another app asks for the next title where there is none: the server drops the film, and tells nobody.
  await friend.post('/SyncPlay/NextItem', { PlaylistItemId: entry });
  await groupIs('Idle');
  const { currentTime } = screen();
  videoSession().resume();
  await vi.waitFor(async () => expect(await asked()).toMatch(/^SetNewQueue.*Ready/));
  await friendIsReady(currentTime);
  await plays();
  expect(screen().currentTime).toBeCloseTo(currentTime, 0);
});

test('a film that is over stands still for all, and begins anew with the next press', async () => {
  await watchTogether();
  const end = (film(0).RunTimeTicks ?? 0) / 1e7;
  await friend.post('/SyncPlay/Seek', { PositionTicks: end * 1e7 });
  await friendIsReady(end);
  await vi.waitFor(async () => expect(await asked()).toBe('Ready Pause'), 8000);
  await server.forget();
  videoSession().resume();
  await vi.waitFor(async () => expect(await asked()).toBe('Seek Unpause Ready'));
  await friendIsReady();
  await plays();
  expect(screen().currentTime).toBeLessThan(3);
});

test('who joins behind the end of a film keeps nobody waiting', async () => {
  const { json } = await friend.post('/SyncPlay/New', { GroupName: 'Credits' });
  await friend.post('/SyncPlay/SetNewQueue', { PlayingQueue: [film(0).Id], PlayingItemPosition: 0 });
  await friendIsReady();
  const end = (film(0).RunTimeTicks ?? 0) / 1e7;
  await friend.post('/SyncPlay/Seek', { PositionTicks: end * 1e7 });
  await friendIsReady(end);
  await new Promise((done) => setTimeout(done, 1500));
  await app.join(json.GroupId);
  await vi.waitFor(async () => expect(await asked()).toMatch(/Seek/));
  await friendIsReady(end);
  await groupIs('Playing');
});

test('after a jump to the end of an episode the next one comes, also from whoever picked it', async () => {
  const query = { userId: user.userId, recursive: true, includeItemTypes: ['Episode'], limit: 1 } as const;
  const [episode = {}] = await fetchItems(user.api, '/Items', query);
  await watchTogether(episode);
  await vi.waitFor(() => expect(playerState().now?.next).toBeTruthy());
  const next = playerState().now?.next?.Id;
  const end = (episode.RunTimeTicks ?? 0) / 1e7;
  setPlayerState({ duration: end - 2 });
  await friend.post('/SyncPlay/Seek', { PositionTicks: end * 1e7 });
  await friendIsReady(end);
  await vi.waitFor(() => expect(playerState().now?.item.Id).toBe(next), 8000);
});

test('when whoever picked the films has gone, somebody else brings the next one', async () => {
  const { json } = await friend.post('/SyncPlay/New', { GroupName: 'Films' });
  const PlayingQueue = [film(1).Id, film(2).Id];
  await friend.post('/SyncPlay/SetNewQueue', { PlayingQueue, PlayingItemPosition: 0 });
  await app.join(json.GroupId);
  await friend.post('/SyncPlay/Leave');
  await plays();
  videoSession().seekTo((film(1).RunTimeTicks ?? 0) / 1e7);
  await vi.waitFor(() => expect(playerState().now?.item.Id).toBe(film(2).Id), 10_000);
});

test('of two quick picks the last one plays, whoever made them', async () => {
  await watchTogether();
  const pick = (place: number) =>
    friend.post('/SyncPlay/SetNewQueue', { PlayingQueue: [film(place).Id], PlayingItemPosition: 0 });
  await server.fail({ path: `/Items/${film(1).Id}`, delayMs: 400, times: 1 });
  await pick(1);
  await pick(2);
  await friendIsReady();
  await vi.waitFor(() =>
    expect(playerState()).toMatchObject({ playing: true, now: { item: { Id: film(2).Id } } }),
  );
  await new Promise((done) => setTimeout(done, 500));
  expect(playerState().now?.item.Id).toBe(film(2).Id);
  expect(togetherState().item?.name).toBe(film(2).Name);
  expect(groupAutoplays()).toBe(false);
});

test('a pick that somebody may not see costs nobody the film, even while the group waits', async () => {
  const { api, userId } = user;
  const family = (await friend.get('/Users/Me')).json;
  const libraries = await fetchItems(api, '/UserViews', { userId });
  const EnabledFolders = libraries.flatMap(({ CollectionType, Id }) =>
    CollectionType === 'movies' ? Id : [],
  );
  await api.post(`/Users/${family.Id}/Policy`, { ...family.Policy, EnableAllFolders: false, EnabledFolders });
  const [episode] = await fetchItems(api, '/Items', {
    userId,
    recursive: true,
    includeItemTypes: ['Episode'],
  });
  await watchTogether();
  await friend.post('/SyncPlay/Seek', { PositionTicks: 600e7 });
  player.play({ item: episode as BaseItemDto });
  await vi.waitFor(() => expect(group()?.state).toBe('Idle'));
  await friendHears(/PlayQueue/);
  expect(toastText()).toMatch(/may not see/);
  await vi.waitFor(() => expect(screen().currentTime).toBe(600));
});

test('after a loss of the line the device finds back into its group', async () => {
  await watchTogether();
  Line.last?.close();
  await friendHears(/UserLeft.*UserJoined/);
  await vi.waitFor(async () => expect(await asked()).toMatch(/Ready/));
  await friendIsReady(screen().currentTime);
  await plays();
  expect(await asked()).toMatch(/^Ping Join Ping Ready/);
  Line.last?.close();
  await friendHears(/UserLeft.*UserJoined/);
});

test('when all lose the line at once the group is there again', async () => {
  const stranger = await openDevice(server.url, 'guest', '');
  await watchTogether();
  const before = group();
  await stranger.post('/SyncPlay/New', { GroupName: before?.name });
  await friend.close();
  Line.last?.close();
  await vi.waitFor(() => expect(group()?.id).not.toBe(before?.id));
  await groupIs('Playing');
  expect(group()?.participants).toEqual(['admin']);
  await plays();
  await friend.open();

  // Somebody else has made it anew in the same moment: all go to the one whose id comes first.
  const own = group()?.id ?? '';
  let first = own;
  for (let tries = 0; tries < 50 && first === own; tries++) {
    const made = await friend.post('/SyncPlay/New', { GroupName: group()?.name });
    if (made.json.GroupId < own) first = made.json.GroupId;
  }
  await vi.waitFor(() => expect(group()?.id).toBe(first), 4000);

  // And when a friend was quicker.
  await friend.post('/SyncPlay/Join', { GroupId: group()?.id });
  await friend.post('/SyncPlay/SetNewQueue', { PlayingQueue: [film(1).Id], PlayingItemPosition: 0 });
  await new Promise((done) => setTimeout(done, 100));
  await friend.post('/SyncPlay/Leave');
  const GroupName = nameAfter(group() as SyncPlayGroup);
  Line.last?.close();
  const again = (await friend.post('/SyncPlay/New', { GroupName })).json;
  await vi.waitFor(() => expect(group()?.id).toBe(again.GroupId));
  expect(toastText()).not.toMatch(/not exist/);
  await stranger.close();
});

test('who makes another group while a lost one is looked for stays in it', async () => {
  await watchTogether();
  const GroupName = nameAfter(group() as SyncPlayGroup);
  await server.fail({ path: '/SyncPlay/List', delayMs: 300 });
  await friend.post('/SyncPlay/Leave');
  Line.last?.close();
  await vi.waitFor(() => expect(group()).toBeNull());
  await friend.post('/SyncPlay/New', { GroupName });
  await app.create(null);
  const own = group()?.id;
  await new Promise((done) => setTimeout(done, 3000));
  expect([group()?.id, group()?.name]).toEqual([own, "admin's group"]);
});

test.each([
  ['another film', 'List', () => player.play({ item: film(1) }), 1],
  ['another film, though the new group is on its way,', 'New', () => player.play({ item: film(1) }), 1],
  ['a room', 'List', () => setTogether({ mode: 'nearby', phase: { name: 'hosting', sessionId: 'den' } }), 0],
  ['another account', 'List', () => useSessionStore.getState().signIn({ ...user, userId: 'ben' }), 0],
])('%s keeps a lost group from coming back', async (_, request, begin, plays) => {
  await watchTogether();
  await server.fail({ path: `/SyncPlay/${request}`, delayMs: 300 });
  await friend.close();
  Line.last?.close();
  await vi.waitFor(async () => {
    expect(group()).toBeNull();
    expect((await server.requests(/SyncPlay/)).at(-1)?.path).toMatch(request);
  });
  begin();
  await new Promise((done) => setTimeout(done, 1000));
  setTogether({ mode: 'none', phase: IDLE });
  await friend.open();
  expect([group(), playerState().now?.item.Id]).toEqual([null, film(plays).Id]);
});

test.each([
  ['what was closed stays closed', () => videoSession().stop(), null],
  ['what was stopped for all stays stopped', () => friend.post('/SyncPlay/Stop'), 'Idle'],
])('when a group is lost, %s', async (_, end, state) => {
  await watchTogether();
  await end();
  await vi.waitFor(() => expect(playerState().now).toBeNull());
  const before = group();
  await friend.close();
  Line.last?.close();
  await vi.waitFor(() => expect(group()?.id).not.toBe(before?.id), 3000);
  await new Promise((done) => setTimeout(done, 1000));
  await friend.open();
  expect([group()?.state ?? null, playerState().now]).toEqual([state, null]);
});

test('a lost word of the server is asked for again', async () => {
  Line.drops = /GroupJoined/;
  await app.create(film(0));
  await plays();
  expect(await asked()).toMatch(/^New Join (SetNewQueue|Ping)/);
});

test('who closes the player holds up nobody, and finds the film where the others are', async () => {
  await watchTogether();
  await videoSession().stop();
  await vi.waitFor(async () => expect(await asked()).toBe('SetIgnoreWait'));
  await friend.post('/SyncPlay/Seek', { PositionTicks: 1200e7 });
  await friendIsReady(1200);
  await groupIs('Playing');
  player.play({ item: film(0) });
  await plays();
  await vi.waitFor(() => expect(screen().currentTime).toBeGreaterThan(1200));
  expect(await friend.told()).not.toMatch(/Pause|Buffer/);
  expect(await asked()).toBe('SetIgnoreWait SetIgnoreWait Ready');
});

test('a film that was stopped for all can be picked again', async () => {
  await watchTogether();
  await friend.post('/SyncPlay/Stop');
  await vi.waitFor(() => expect(playerState().now).toBeNull());
  await groupIs('Idle');
  expect(togetherState().item).toBeNull();
  player.play({ item: film(0) });
  await vi.waitFor(async () => expect(await asked()).toMatch(/SetNewQueue.*Ready/));
  await friendIsReady(screen().currentTime);
  await plays();
});

test('a film that breaks here holds up nobody, and joins the others once it plays again', async () => {
  await watchTogether();
  setPlayerState({ status: 'error', playing: false });
  await vi.waitFor(async () => expect(await asked()).toBe('SetIgnoreWait'));
  setPlayerState({ status: 'ready' });
  await vi.waitFor(async () => expect(await asked()).toBe('SetIgnoreWait SetIgnoreWait Ready'));
  await plays();
  await groupIs('Playing');
});

test('what the group can not play is said, and the group goes on', async () => {
  await watchTogether();
  await server.fail({ path: `/Items/${film(2).Id}`, status: 500, times: 9 });
  await friend.post('/SyncPlay/SetNewQueue', { PlayingQueue: [film(2).Id], PlayingItemPosition: 0 });
  await vi.waitFor(async () => expect(await asked()).toBe('Buffering SetIgnoreWait'));
  await server.forget();
  player.play({ item: { ...film(1), ServerId: 'another' } });
  await vi.waitFor(() => expect(toastText()).toBe("This is not on the group's server."));
  player.play({ item: film(1), queue: [{ Id: `${'0'.repeat(31)}1`, Type: 'Movie' }] });
  await friendIsReady();
  await vi.waitFor(() => expect(playerState().now?.item.Id).toBe(film(1).Id));
  expect(await asked()).toMatch(/^SetNewQueue SetNewQueue/);
});

test.each([
  ['a press', 'Pause', () => videoSession().pause(), () => videoSession().seekTo(700)],
  ['a closed player', 'Buffering', () => screen().load(2000), () => void videoSession().stop()],
])('what a slow line holds up is not for the next group: %s', async (_, slow, begin, goOn) => {
  await watchTogether();
  await server.fail({ path: `/SyncPlay/${slow}`, delayMs: 200, times: 1 });
  begin();
  await vi.waitFor(async () => expect(await asked()).toBe(slow));
  goOn();
  await app.leave();
  await new Promise((done) => setTimeout(done, 300));
  expect(await asked()).toBe(`${slow} Leave`);
});

test('leaving is always possible, and a new account is in no group', async () => {
  await watchTogether();
  await server.fail({ path: 'Leave', status: 500, times: 1 });
  await app.leave();
  expect([togetherState().mode, group(), inGroupPlay()]).toEqual(['none', null, false]);
  expect(screen().isPlaying).toBe(true);
  await app.join('0'.repeat(32));
  expect([toastText(), group()]).toEqual(['The group does not exist any more.', null]);
  await app.create(null);
  expect(group()?.name).toBe("admin's group");
  useSessionStore.setState({ session: null });
  expect([group(), inGroupPlay()]).toEqual([null, false]);
  await vi.waitFor(async () => expect(await asked()).toMatch(/New.*Leave$/));
});
