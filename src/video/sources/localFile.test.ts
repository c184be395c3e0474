import type { BaseItemDto, MediaSourceInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import { wholeFilm } from '@/api/filmFiles';
import { slimForDownload } from '@/downloader/slimItem';
import { downloadedItem } from '@/downloads/shelf';
import { replaceDownloads } from '@/downloads/store';
import { useOnlineStore } from '@/net/reachability';
import { withNewestPlace } from '@/outbox/newestPlace';
import { outboxPosition, outboxStore } from '@/outbox/outbox';
import { playerState } from '@/playback/store';
import { savedRecord } from '../../../tests/unit/downloads';
import { platform, platformVideo, player } from '../../../tests/unit/videoPlayer';
import { videoSession } from '../session';

vi.mock('@/platform/video', () => platformVideo);
vi.mock('@/platform/files', async (actual) => ({
  ...(await actual<object>()),
  fileAddress: (path: string) => `file:///${path}`,
  readText: async () => 'WEBVTT\n\n0:01.000 --> 0:02.000\nSaved',
}));
vi.mock('@/downloader/downloads', () => ({ checkDownloadedFiles: async () => true }));
vi.mock('@/api/socket', () => ({ subscribeSocket: () => () => {} }));
const server = vi.hoisted(() => ({
  reports: [] as string[],
  item: async (): Promise<BaseItemDto> => ({}),
  streams: [] as object[],
}));
vi.mock('@/api/browse', () => ({ getItem: () => server.item() }));
vi.mock('@/api/playback', async () => {
  const report =
    (kind: string) =>
    async (_api: unknown, { ItemId, PositionTicks }: Record<string, number>) =>
      void server.reports.push(`${kind} ${ItemId} ${Number(PositionTicks) / 1e7}`);
  return {
    resolvePlayable: async (_api: unknown, _user: string, item: BaseItemDto) => item,
    getPlaybackInfo: async () => ({
      MediaSources: [
        { Id: 'film', SupportsDirectPlay: true, HasSegments: false, MediaStreams: server.streams },
      ],
      PlaySessionId: 'session',
    }),
    getMediaSegments: async () => [],
    getNextEpisode: async () => null,
    getText: async () => 'WEBVTT\n\n0:01.000 --> 0:02.000\nStreamed',
    reportPlaybackStart: report('start'),
    reportPlaybackProgress: async () => {},
    reportPlaybackStopped: report('stop'),
  };
});

const film: BaseItemDto = {
  Id: 'film',
  Name: 'Film',
  Type: 'Movie',
  RunTimeTicks: 1000e7,
  UserData: { PlaybackPositionTicks: 300e7 } as BaseItemDto['UserData'],
};
const subtitles = [
  { index: 3, label: 'English', language: 'en', isDefault: true, isForced: false, file: 'en.vtt' },
];
const save = (more = {}) => replaceDownloads({ film: savedRecord(film, { subtitles, ...more }) }, {});
const settle = () => vi.advanceTimersByTimeAsync(0);
const FILE = 'file:///downloads/film/media.mkv';

beforeEach(async () => {
  vi.useFakeTimers();
  await videoSession().stop();
  platform.player = null;
  useSessionStore.setState({
    session: { serverUrl: 'http://den', serverId: 'den', userId: 'sam', token: 't' } as never,
  });
  useOnlineStore.setState({ reachable: true });
  outboxStore.write([]);
  server.reports.length = 0;
  server.item = async () => ({
    ...film,
    UserData: { PlaybackPositionTicks: 400e7 } as BaseItemDto['UserData'],
  });
  replaceDownloads({}, {});
  server.streams = [];
  return () => vi.useRealTimers();
});

test('a download goes on where the server says, with its saved subtitles, and is reported', async () => {
  save();
  await videoSession().play({ item: film });
  await settle();
  expect(player()).toMatchObject({ currentTime: 400, source: { uri: FILE } });
  expect(playerState()).toMatchObject({ cues: [{ text: 'Saved' }], now: { plan: { isLocal: true } } });
  player().start();
  await videoSession().stop();
  expect(server.reports).toEqual(['start film 400', 'stop film 400']);
});

test.each([
  ['a server that hangs', {}, () => new Promise<BaseItemDto>(() => {}), 300],
  ['another server’s film', { serverId: 'barn', userId: 'ben' }, async () => film, 300],
])('%s: the saved copy plays at once, from the saved place', async (_, more, answer, place) => {
  save(more);
  server.item = answer;
  void videoSession().play({ item: film });
  await vi.advanceTimersByTimeAsync(3000);
  expect(player()).toMatchObject({ currentTime: place, source: { uri: FILE } });
});

test('without its server a download keeps its place on the device', async () => {
  save({ serverId: 'barn', userId: 'ben' });
  useSessionStore.setState({ session: null });
  await videoSession().play({ item: film });
  player().start();
  player().reach(500);
  await videoSession().stop();
  expect(outboxPosition('barn', 'ben', 'film')).toBe(500e7);
  await videoSession().play({ item: film });
  expect(player().currentTime).toBe(500);
  expect(server.reports).toEqual([]);
});

test('where a download is paused it goes on without its server, too, if the system ends the app meanwhile', async () => {
  save();
  await videoSession().play({ item: film });
  player().start();
  player().reach(500);
  player().tell('playingChange', { isPlaying: false });
  const kept = storage.getAllKeys().map((key) => storage.getString(key));
  expect(kept.join()).toContain('"PlaybackPositionTicks":5000000000');

  // Whoever leaves while it is still on its way loses nothing.
  server.item = () => new Promise(() => {});
  void videoSession().play({ item: film });
  await settle();
  videoSession().reportNow('Background');
  expect(downloadedItem('film')?.UserData?.PlaybackPositionTicks).toBe(500e7);
});

test('a saved film that is watched offline goes on there, unless it was marked as played elsewhere meanwhile', async () => {
  const UserData = { Key: '', ItemId: 'film', Played: false, LastPlayedDate: '2026-05-03T20:00:00Z' };
  replaceDownloads({ film: savedRecord(slimForDownload({ ...film, UserData })) }, {});
  useOnlineStore.setState({ reachable: false });
  await videoSession().play({ item: film });
  player().start();
  player().reach(500);
  await videoSession().stop();
  const shown = (Played: boolean) =>
    withNewestPlace('sam', { ...film, UserData: { ...UserData, Played } }).UserData;
  expect(shown(false)).toMatchObject({ Played: false, PlaybackPositionTicks: 500e7 });
  expect(shown(true)).toEqual({ ...UserData, Played: true });
});

test('offline each account goes on at its own place, also after the server has heard of it', async () => {
  save();
  useOnlineStore.setState({ reachable: false });
  const play = async (userId: string) => {
    useSessionStore.setState((state) => ({ session: { ...state.session, userId } as never }));
    await videoSession().play({ item: film });
    player().start();
    return player().currentTime;
  };
  expect(await play('sam')).toBe(300);
  player().reach(500);
  await videoSession().stop();
  outboxStore.write([]);
  expect(await play('mara')).toBe(0);
  await videoSession().stop();
  expect(await play('sam')).toBe(500);
});

const track = (Index: number, Type: 'Audio' | 'Subtitle') => ({
  Index,
  Type,
  Codec: 'aac',
  IsDefault: Index === 1,
});
const german = {
  index: 4,
  label: 'Deutsch',
  language: 'de',
  isDefault: false,
  isForced: false,
  file: 'de.vtt',
};

test('a film that streams goes on from its file once that is here, as it is heard and seen', async () => {
  server.streams = [track(1, 'Audio'), track(2, 'Audio'), track(4, 'Subtitle')];
  await videoSession().play({ item: film, startPositionTicks: 0 });
  expect(player().source?.uri).toMatch(/^http:/);
  player().start();
  player().reach(450);
  playerState().presentation = 'mini';
  videoSession().setMuted(true);
  videoSession().setRate(1.5);
  const hearsTracks = () => player().tell('availableAudioTracksChange');
  player().availableAudioTracks = ['en', 'de'].map((language) => ({ id: language, language }));
  hearsTracks();
  await videoSession().selectAudio(2);
  await videoSession().selectSubtitle(4);
  const MediaSources = [{ Id: 'film', MediaStreams: server.streams }] as MediaSourceInfo[];
  const saveWhole = (more: object) =>
    replaceDownloads({ film: savedRecord({ ...film, MediaSources }, { subtitles, ...more }) }, {});
  saveWhole({ state: 'downloading' });
  await settle();
  expect(player().source?.uri).toMatch(/^http:/);
  // Its subtitle isn't here yet.
  saveWhole({});
  await settle();
  expect(player().source?.uri).toMatch(/^http:/);
  saveWhole({ subtitles: [...subtitles, german] });
  await settle();
  player().audioTrack = null;
  hearsTracks();
  expect(player()).toMatchObject({
    currentTime: 450,
    wantsPlay: true,
    muted: true,
    audioTrack: { id: 'de' },
    playbackRate: 1.5,
    source: { uri: FILE },
  });
  expect(playerState()).toMatchObject({
    presentation: 'mini',
    muted: true,
    rate: 1.5,
    cues: [{ text: 'Saved' }],
    now: { plan: { audioIndex: 2, subtitleIndex: 4 } },
  });
  expect(server.reports.slice(-2)).toEqual(['stop film 450', 'start film 450']);
});

test('a download that was watched to its end begins anew, also without its server', async () => {
  save();
  await videoSession().play({ item: film });
  player().start();
  player().reach(999);
  await videoSession().stop();
  useOnlineStore.setState({ reachable: false });
  await videoSession().play({ item: film });
  expect(player().currentTime).toBe(0);
});

test('a download speaks and shows the languages that its viewer chose at home', async () => {
  const item: BaseItemDto = {
    ...film,
    MediaSources: [
      {
        Id: 'film',
        DefaultAudioStreamIndex: 2,
        DefaultSubtitleStreamIndex: 4,
        MediaStreams: [track(1, 'Audio'), track(2, 'Audio')],
      },
    ],
  };
  replaceDownloads({ film: savedRecord(item, { subtitles: [...subtitles, german] }) }, {});
  await videoSession().play({ item: film });
  await settle();
  expect(playerState().now?.plan).toMatchObject({ audioIndex: 2, subtitleIndex: 4 });
});

test.each([
  ['Off', null],
  ['a chosen one', 4],
])('after "Try Again" a saved film has the subtitles that the sheet names: %s', async (_, wanted) => {
  save({ subtitles: [...subtitles, german] });
  await videoSession().play({ item: film });
  await settle();
  player().start();
  await videoSession().selectSubtitle(wanted);
  player().fail('broken');
  await settle();
  videoSession().retry();
  await settle();
  const { cues, now, status } = playerState();
  expect([status, now?.plan.subtitleIndex, cues !== null]).toEqual(['loading', wanted, wanted !== null]);
});

test('without its server a film in two files goes on with the second, and is left there', async () => {
  const UserData = { Key: '', ItemId: 'film', Played: false, LastPlayedDate: '2026-05-03T20:00:00Z' };
  const first = { ...film, PartCount: 2, UserData };
  const second = { ...film, Id: 'second', UserData: undefined };
  const { group } = savedRecord(first);
  replaceDownloads({ second: savedRecord(second, { group, sort: 1 }), film: savedRecord(first) }, {});
  useOnlineStore.setState({ reachable: false });
  await videoSession().play({ item: first, startPositionTicks: 0 });
  player().start();
  player().reach(1000);
  player().tell('playToEnd');
  await settle();
  player().start();
  player().reach(600);
  await videoSession().stop();
  expect(outboxStore.read()).toMatchObject([
    { itemId: 'film', played: false, positionTicks: 995e7 },
    { itemId: 'second', played: false, positionTicks: 600e7 },
  ]);
  const marked = { ...first, UserData: { ...UserData, Played: true } };
  expect(withNewestPlace('sam', marked)).toEqual(marked);
  // The server has heard of it meanwhile.
  outboxStore.write([]);
  const saved = await wholeFilm({} as never, 'sam', downloadedItem('film') ?? {});
  expect(saved.UserData?.PlayedPercentage).toBe(80);
  await videoSession().play({ item: first });
  await settle();
  expect([playerState().now?.item.Id, player().currentTime]).toEqual(['second', 600]);
});

test('without its server a show plays from the device, one episode after the other', async () => {
  const episodes = [0, 1, 2].map(
    (number): BaseItemDto => ({
      Id: `episode ${number}`,
      Type: 'Episode',
      SeriesId: 'show',
      // The first one is a special.
      ParentIndexNumber: Math.min(number, 1),
      IndexNumber: number,
      RunTimeTicks: 1000e7,
    }),
  );
  replaceDownloads(Object.fromEntries(episodes.map((item) => [item.Id, savedRecord(item)])), {});
  useOnlineStore.setState({ reachable: false });
  for (const id of ['episode 1', 'episode 2', 'episode 0']) {
    await videoSession().play({ item: { Id: 'show', Type: 'Series' } });
    await settle();
    expect(playerState().now?.item.Id).toBe(id);
    player().start();
    player().reach(995);
    await videoSession().stop();
  }
});
