import type {
  BaseItemDto,
  MediaSourceInfo,
  PlaybackInfoDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AccountBook } from '@/accounts/book';
import { doubtHomes, noteProbe } from '@/accounts/gatekeeper';
import { keyOf } from '@/accounts/keys';
import type { ProbeResult } from '@/accounts/probing';
import { useSessionStore } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { diagEntries } from '@/basics/diag';
import { useOnlineStore } from '@/net/reachability';
import { outboxPosition } from '@/outbox/outbox';
import { controlGate } from '@/playback/groupGates';
import { hand } from '@/playback/player';
import { type AudioPlayback, installPlayer } from '@/playback/players';
import { initialPlayerState, playerState, setPlayerState } from '@/playback/store';
import { usePlaybackSettings } from '@/settings/playback';
import { useToastStore } from '@/ui/toast';
import { platform, platformVideo, player } from '../../tests/unit/videoPlayer';
import { videoSession } from './session';

vi.mock('@/platform/video', () => platformVideo);
vi.mock('@/platform/decoders', () => ({ readDecoders: () => ({ eac3: { software: true } }) }));

// The server

const server = vi.hoisted(() => ({
  isThere: false,
  items: {} as Record<string, BaseItemDto>,
  asked: [] as PlaybackInfoDto[],
  reports: [] as string[],
  /** How the server answers a request for a stream. */
  decide: (_body: PlaybackInfoDto, _source: MediaSourceInfo): Partial<MediaSourceInfo> => ({}),
  next: async () => null as BaseItemDto | null,
  stop: async () => {},
  text: async (_url: string) => '',
}));
vi.mock('@/net/connection', () => ({
  checkConnection: async () => server.isThere,
  answersLate: async () => false,
  leaveSilentAddress: async () => {},
}));
vi.mock('@/downloader/downloads', () => ({ checkDownloadedFiles: async () => true }));
vi.mock('@/extensions/media/play', () => ({}));
vi.mock('@/api/socket', () => ({ subscribeSocket: () => () => {} }));
vi.mock('@/api/browse', () => ({
  getItem: async (_api: unknown, _user: string, id: string) => server.items[id],
}));
vi.mock('@/api/playback', () => {
  const report = (kind: string) => async (_api: unknown, info: { ItemId: string; PositionTicks: number }) => {
    server.reports.push(`${kind} ${info.ItemId} ${info.PositionTicks / 1e7}`);
    if (kind === 'stop') await server.stop();
  };
  return {
    resolvePlayable: async (_api: unknown, _user: string, item: BaseItemDto) => item,
    getPlaybackInfo: async (_api: unknown, id: string, body: PlaybackInfoDto) => {
      server.asked.push(body);
      const MediaSources = server.items[id]?.MediaSources?.map((source) => ({
        ...source,
        ...server.decide(body, source),
      }));
      return { MediaSources, PlaySessionId: `session${server.asked.length}` };
    },
    getMediaSegments: async () => [{ Type: 'Intro', StartTicks: 100e7, EndTicks: 160e7 }],
    getNextEpisode: () => server.next(),
    getText: (_api: unknown, url: string) => server.text(url),
    stopEncoding: async (_api: unknown, _device: string, id: string) =>
      void server.reports.push(`encoding ${id}`),
    reportPlaybackStart: report('start'),
    reportPlaybackProgress: report('progress'),
    reportPlaybackStopped: report('stop'),
  };
});

const stream = (Index: number, Type: 'Audio' | 'Subtitle', more = {}) => ({
  Index,
  Type,
  IsDefault: Index === 1,
  ...more,
});
const film = (Id: string, more: BaseItemDto = {}): BaseItemDto => ({
  Id,
  Name: Id,
  Type: 'Movie',
  RunTimeTicks: 1000e7,
  UserData: { PlaybackPositionTicks: 300e7 } as BaseItemDto['UserData'],
  MediaSources: [
    {
      Id,
      Container: 'mp4',
      DefaultSubtitleStreamIndex: 3,
      MediaStreams: [
        stream(1, 'Audio', { Codec: 'aac' }),
        stream(2, 'Audio', { Codec: 'aac' }),
        stream(3, 'Subtitle', { IsTextSubtitleStream: true }),
        stream(4, 'Subtitle', { IsTextSubtitleStream: false }),
      ],
    },
  ],
  ...more,
});

const DIRECT = { SupportsDirectPlay: true };
const convert = (query: string) => ({ TranscodingUrl: `/videos/x/master.m3u8?${query}` });

/** Stop reports wait for the call that this returns. */
function slowStop() {
  let answer = () => {};
  const answered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  server.stop = () => answered;
  return answer;
}

/** Lets everything that doesn't wait for a clock run. */
const settle = async () => {
  for (let i = 0; i < 50; i++) await Promise.resolve();
};
const play = async (item: BaseItemDto, more = {}) => {
  await videoSession().play({ item, ...more });
  await settle();
};

beforeEach(async () => {
  await videoSession().stop();
  useOnlineStore.setState({ reachable: true });
  useSessionStore.setState({
    session: {
      serverUrl: 'http://nas',
      serverId: 's',
      serverName: 'Nas',
      serverVersion: null,
      userId: 'u',
      userName: 'Anna',
      userImageTag: null,
      key: keyOf('SECRET'),
    },
  });
  server.isThere = false;
  server.items = { a: film('a'), b: film('b'), c: film('c') };
  server.asked.length = 0;
  server.reports.length = 0;
  server.decide = () => DIRECT;
  server.next = async () => null;
  server.stop = async () => {};
  server.text = async () => 'WEBVTT\n\n0:01.000 --> 0:02.000\nHello';
  platform.switchesTracks = true;
  platform.player = null;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test('a film whose page is left while it still waits starts in the small player', async () => {
  setPlayerState({ presentation: 'mini' });
  await play(film('a'));
  expect(playerState()).toMatchObject({ status: 'loading', presentation: 'mini' });
});

test.each([false, true])(
  'a film that is paused while music still stops comes paused, unless that is taken back: %s',
  async (back) => {
    const stopForVideo = () => new Promise<void>((done) => setTimeout(done, 10));
    installPlayer('audio', () => ({ stopForVideo }) as unknown as AudioPlayback);
    setPlayerState({ owner: 'audio' });
    hand('video', () => videoSession().play({ item: film('a') }));
    videoSession().pause();
    if (back) videoSession().resume();
    await vi.waitFor(() => expect(playerState().now).not.toBeNull());
    player().start();
    expect(player().wantsPlay).toBe(back);
  },
);

test('a film goes on where it was left, with its usual subtitle beside the picture', async () => {
  await play(film('a'));
  // Only a request that names the source can refuse a subtitle in the picture.
  expect(server.asked).toMatchObject([
    { MediaSourceId: 'a', SubtitleStreamIndex: -1, StartTimeTicks: 300e7 },
  ]);
  expect(player().currentTime).toBe(300);
  expect(playerState()).toMatchObject({ status: 'loading', position: 300 });
  player().start();
  expect(player().wantsPlay).toBe(true);
  expect(playerState()).toMatchObject({ status: 'ready', playing: true, duration: 1000 });
  expect(playerState().now?.plan).toMatchObject({
    playMethod: 'DirectPlay',
    subtitleIndex: 3,
    burnedSubtitle: false,
  });
  expect(playerState().cues).toEqual([{ start: 1, end: 2, text: 'Hello' }]);
  await settle();
  expect(server.reports[0]).toBe('start a 300');

  await play(film('a'), { startPositionTicks: 0 });
  expect(playerState().position).toBe(0);
});

test('a film picked in a list is asked for at once, and by its best version if it has several', async () => {
  await play({ Id: 'a', Type: 'Movie' });
  expect(server.asked).toHaveLength(1);
  const versions = ['best', 'small'].flatMap((Id) => film(Id).MediaSources ?? []);
  server.items.b = film('b', { MediaSources: versions });
  await play({ Id: 'b', Type: 'Movie' });
  expect(server.asked.slice(1)).toMatchObject([{ MediaSourceId: undefined }, { MediaSourceId: 'best' }]);
});

test('titles changed quickly: only the last one plays, and the reports keep their order', async () => {
  await play(film('a'));
  player().start();
  player().reach(340);
  const answer = slowStop();
  await play(film('c'), { startPositionTicks: 0 });
  void videoSession().play({ item: film('c'), startPositionTicks: 0 });
  await play(film('b'), { startPositionTicks: 0 });
  // The picture doesn't wait for a slow server, the start report does; what nobody saw is never told.
  expect(playerState().now?.item.Id).toBe('b');
  expect(server.asked.map(({ MediaSourceId }) => MediaSourceId)).toEqual(['a', 'c', 'b']);
  const main = () => server.reports.filter((report) => !report.startsWith('progress'));
  expect(main()).toEqual(['start a 300', 'stop a 340']);
  answer();
  await settle();
  expect(main()).toEqual(['start a 300', 'stop a 340', 'start b 0']);
});

test('a stop frees the player at once and never touches what plays next', async () => {
  await play(film('a'));
  const answer = slowStop();
  void videoSession().stop();
  expect(playerState()).toMatchObject({ now: null, status: 'idle', presentation: 'hidden' });
  await play(film('b'));
  expect(playerState()).toMatchObject({ now: { item: { Id: 'b' } }, status: 'loading' });
  answer();
  void videoSession().play({ item: film('a') });
  void videoSession().stop();
  await settle();
  expect(playerState().status).toBe('idle');
});

test('another track inside the file needs no server; the plan decides what a file begins with', async () => {
  server.decide = () => ({ ...DIRECT, DefaultAudioStreamIndex: 2 });
  await play(film('a'));
  player().availableAudioTracks = [
    { id: 'en', language: 'en' },
    { id: 'de', language: 'de' },
  ];
  player().audioTrack = { id: 'en' };
  player().start();
  expect(player().audioTrack).toMatchObject({ id: 'de' });
  player().tell('audioTrackChange');
  expect(playerState().now?.plan.audioIndex).toBe(2);
  await videoSession().selectAudio(1);
  expect(player().audioTrack).toMatchObject({ id: 'en' });
  expect(server.asked).toHaveLength(1);

  await play(film('b'));
  player().availableAudioTracks = [
    { id: 'en', language: 'en' },
    { id: 'de', language: 'de' },
  ];
  player().start();
  expect(player().audioTrack).toMatchObject({ id: 'de' });
});

test('a track that the player misses in the file comes as a stream, and stays when more changes', async () => {
  server.decide = ({ EnableDirectPlay }) => (EnableDirectPlay ? DIRECT : convert('AudioStreamIndex=2'));
  await play(film('a'));
  player().availableAudioTracks = [{ id: 'en', language: 'en' }];
  player().start();
  await videoSession().selectAudio(2);
  await videoSession().setQuality(4_000_000);
  expect(server.asked.map(({ EnableDirectPlay }) => EnableDirectPlay)).toEqual([true, false, false]);
  await play(film('a'));
  await videoSession().setQuality(4_000_000);
  expect(server.asked.at(-1)?.EnableDirectPlay).toBe(true);
});

test('a player that knows one track per file gets the others as a stream, also after later changes', async () => {
  platform.switchesTracks = false;
  server.decide = ({ EnableDirectPlay }) => (EnableDirectPlay ? DIRECT : convert('AudioStreamIndex=2'));
  await play(film('a'));
  player().start();
  player().reach(400);
  await videoSession().selectAudio(2);
  expect(playerState().now?.plan).toMatchObject({ playMethod: 'Transcode', audioIndex: 2 });
  expect(player().currentTime).toBe(400);
  await videoSession().setQuality(4_000_000);
  expect(server.asked.at(-1)).toMatchObject({
    EnableDirectPlay: false,
    AudioStreamIndex: 2,
    MaxStreamingBitrate: 4_000_000,
  });
  await settle();
  expect(server.reports.slice(-2)).toEqual(['encoding session2', 'start a 400']);
  await videoSession().selectAudio(1);
  expect(playerState().now?.plan).toMatchObject({ playMethod: 'DirectPlay', audioIndex: 1 });
});

test('changes made in a row are all kept', async () => {
  platform.switchesTracks = false;
  server.decide = () => convert('');
  await play(film('a'));
  void videoSession().selectAudio(2);
  void videoSession().setQuality(2_000_000);
  await videoSession().selectSubtitle(null);
  await settle();
  const plan = { audioIndex: 2, subtitleIndex: null };
  expect(playerState().now).toMatchObject({ bitrateChoice: 2_000_000, plan });
  // Chosen and taken back before it came.
  void videoSession().setQuality(null);
  await videoSession().setQuality(2_000_000);
  await settle();
  expect(playerState().now?.bitrateChoice).toBe(2_000_000);
});

test('a subtitle made of pictures is drawn by the server, and goes again', async () => {
  server.decide = ({ SubtitleStreamIndex }) =>
    SubtitleStreamIndex === -1 ? DIRECT : convert(`SubtitleStreamIndex=${SubtitleStreamIndex}`);
  await play(film('a'));
  player().start();
  await videoSession().selectSubtitle(4);
  expect(playerState().now?.plan).toMatchObject({ subtitleIndex: 4, burnedSubtitle: true });
  expect(playerState().cues).toBeNull();
  await videoSession().selectSubtitle(3);
  expect(playerState().now?.plan).toMatchObject({
    playMethod: 'DirectPlay',
    subtitleIndex: 3,
    burnedSubtitle: false,
  });
  expect(playerState().cues).toHaveLength(1);
  await videoSession().selectSubtitle(null);
  expect(server.asked).toHaveLength(3);
  expect(playerState()).toMatchObject({ cues: null, now: { plan: { subtitleIndex: null } } });
});

test('a subtitle that the server must first read out of the film is waited for, until another is picked', async () => {
  vi.useFakeTimers();
  const ready = server.text;
  server.text = vi.fn(() => Promise.reject(Object.assign(new Error(), { response: { status: 504 } })));
  await play(film('a'));
  await vi.advanceTimersByTimeAsync(11_000);
  expect(server.text).toHaveBeenCalledTimes(3);
  server.text = ready;
  await vi.advanceTimersByTimeAsync(5000);
  expect(playerState().cues).toHaveLength(1);

  server.text = vi.fn(() => Promise.reject(Object.assign(new Error(), { response: { status: 504 } })));
  await play(film('b'));
  await videoSession().selectSubtitle(null);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(server.text).toHaveBeenCalledTimes(1);
  vi.useRealTimers();
});

test('a subtitle that the server does not have is no longer the chosen one', async () => {
  server.text = () => Promise.reject(Object.assign(new Error(), { response: { status: 404 } }));
  await play(film('a'));
  expect(playerState()).toMatchObject({ cues: null, now: { plan: { subtitleIndex: null } } });
  expect(useToastStore.getState().current?.text).toBe('The subtitle could not be loaded.');
});

test('subtitles of the film before that come late stay out of the next one', async () => {
  let answer = (_text: string) => {};
  const late = new Promise<string>((resolve) => {
    answer = resolve;
  });
  const ready = server.text;
  server.text = (url) => (url.includes('/a/') ? late : ready(url));
  await play(film('a'));
  await play(film('b'));
  answer('WEBVTT\n\n0:01.000 --> 0:02.000\nOf the other film');
  await settle();
  expect(playerState()).toMatchObject({ now: { plan: { subtitleIndex: 3 } }, cues: [{ text: 'Hello' }] });
});

test('to load is no pause', async () => {
  await play(film('a'));
  player().start();
  player().tell('statusChange', { status: 'loading' });
  player().tell('playingChange', { isPlaying: false });
  expect(playerState()).toMatchObject({ status: 'buffering', playing: true });
  await videoSession().setQuality(1_000_000);
  expect(player().wantsPlay).toBe(true);
  player().start();
  player().tell('statusChange', { status: 'loading' });
  videoSession().togglePlay();
  expect(playerState().playing).toBe(false);
  videoSession().togglePlay();
  await videoSession().setQuality(2_000_000);
  expect(playerState().playing).toBe(true);
  videoSession().togglePlay();
  expect(playerState().playing).toBe(false);
  videoSession().togglePlay();
  player().start();
  player().wait();
  // A call takes the sound meanwhile: the player stands, and has told nothing.
  player().tell('statusChange', { status: 'readyToPlay' });
  videoSession().togglePlay();
  expect(playerState().playing).toBe(false);
});

test('a reload that fails stops the old picture, and a retry goes on from there', async () => {
  await play(film('a'));
  player().start();
  player().reach(350);
  server.decide = () => {
    throw Object.assign(new Error('GET http://nas/x?ApiKey=SECRET'), {});
  };
  await videoSession().setQuality(1_000_000);
  expect(player().wantsPlay).toBe(false);
  expect(playerState()).toMatchObject({
    status: 'error',
    playing: false,
    error: 'The video could not be played.',
  });
  server.decide = () => DIRECT;
  videoSession().togglePlay();
  await settle();
  player().start();
  expect(playerState()).toMatchObject({ status: 'ready', position: 350, playing: true });
  expect(JSON.stringify(vi.mocked(console.warn).mock.calls)).not.toContain('SECRET');
});

test('a quality that is chosen as the line is lost counts once that is back, and so does a jump', async () => {
  await play(film('a'));
  player().start();
  server.decide = () => {
    throw new Error('Network Error');
  };
  await videoSession().setQuality(1_000_000);
  const { session } = useSessionStore.getState();
  useSessionStore.setState({ session: session && { ...session, serverUrl: 'http://home' } });
  videoSession().seekTo(700);
  await settle();
  server.decide = () => DIRECT;
  videoSession().retry();
  await settle();
  expect(player().currentTime).toBe(700);
  expect(server.asked.at(-1)?.MaxStreamingBitrate).toBe(1_000_000);
  expect(playerState().now?.bitrateChoice).toBe(1_000_000);
});

test('a stream that breaks: a moved server, then Dolby sound, then the error without any address', async () => {
  server.decide = () => convert('AudioCodec=eac3');
  server.items.a = film('a', {
    MediaSources: [{ Id: 'a', MediaStreams: [stream(1, 'Audio', { Codec: 'eac3' })] }],
  });
  await play(film('a'));
  player().start();
  player().reach(500);
  const { session } = useSessionStore.getState();
  useSessionStore.setState({ session: session && { ...session, serverUrl: 'http://home' } });
  player().fail('lost');
  await settle();
  expect(playerState().now?.plan.url).toMatch(/^http:\/\/home\/videos/);
  player().start();
  player().fail('decoder');
  await settle();
  const sound = () =>
    server.asked.map(({ DeviceProfile }) => DeviceProfile?.TranscodingProfiles?.[0]?.AudioCodec);
  expect(sound()).toEqual(['aac,mp3,eac3', 'aac,mp3,eac3', 'aac,mp3']);
  player().start();
  server.isThere = true;
  player().fail('PipelineStatus::DEMUXER_ERROR');
  await settle();
  expect(playerState()).toMatchObject({
    status: 'error',
    error: 'The video could not be played.',
    position: 500,
  });
  player().tell('statusChange', { status: 'readyToPlay' });
  expect(playerState().status).toBe('error');
  await play(film('a'));
  expect(sound().at(-1)).toBe('aac,mp3');
});

test('left and opened again, a film goes on where it was left, though the server has not heard of it yet', async () => {
  await play(film('a'));
  player().start();
  player().reach(420);
  const answer = slowStop();
  void videoSession().stop();
  await play(film('a'));
  expect(playerState()).toMatchObject({ status: 'loading', position: 420 });
  player().start();
  player().reach(950);
  void videoSession().stop();
  // Past nine tenths it counts as watched.
  await play(film('a'));
  expect(playerState().position).toBe(0);
  answer();
});

test.each(['online', 'offline'])(
  '%s, the place of a film is kept as it is left, and drawn once the next one is with the player',
  async (line) => {
    const key = queryKeys.item({ serverId: 's', userId: 'u' }, 'a');
    queryClient.setQueryData(key, film('a'));
    await play(film('a'));
    player().start();
    player().reach(500);
    useOnlineStore.setState({ reachable: line === 'online' });
    const drawnWith: (string | undefined)[] = [];
    const unsubscribe = queryClient.getQueryCache().subscribe(() => drawnWith.push(player().source?.uri));
    const next = play(film('b'));
    expect(outboxPosition('s', 'u', 'a')).toBe(500e7);
    await next;
    unsubscribe();
    expect(queryClient.getQueryData(key)).toMatchObject({ UserData: { PlaybackPositionTicks: 500e7 } });
    queryClient.clear();
    expect(drawnWith.filter((uri) => !uri?.includes('/b/'))).toEqual([]);
  },
);

test('after a change of quality the film is reported on, however slow the last report is', async () => {
  await play(film('a'));
  player().start();
  const answer = slowStop();
  await videoSession().setQuality(1_000_000);
  player().start();
  player().reach(500);
  void videoSession().stop();
  answer();
  await settle();
  expect(server.reports.filter((report) => !report.startsWith('progress'))).toEqual([
    'start a 300',
    'stop a 300',
    'start a 300',
    'stop a 500',
  ]);
});

test('a server that hangs is waited for once before a word, and asked again behind it', async () => {
  vi.useFakeTimers();
  const asked = vi.fn(() => {
    throw Object.assign(new Error('timeout of 20000ms exceeded, GET http://nas/x?ApiKey=SECRET'), {
      code: 'ECONNABORTED',
    });
  });
  server.decide = asked;
  server.isThere = true;
  queryClient.setQueryData(queryKeys.item({ serverId: 's', userId: 'u' }, 'a'), film('a'));
  await play(film('a'));
  queryClient.clear();
  expect(playerState()).toMatchObject({ status: 'error', error: 'The server is slow to answer' });
  expect(asked).toHaveBeenCalledTimes(1);
  const { data } = diagEntries().findLast(({ event }) => event === 'failed') ?? {};
  expect(data).toMatchObject({ step: 'play', kind: 'timeout' });
  expect(JSON.stringify(data)).not.toMatch(/SECRET|nas/);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(asked).toHaveBeenCalledTimes(2);
  expect(playerState().status).toBe('error');
  server.decide = () => DIRECT;
  await vi.advanceTimersByTimeAsync(30_000);
  player().start();
  player().reach(300);
  player().reach(301);
  expect(playerState()).toMatchObject({ status: 'ready', playing: true, error: null });
  vi.useRealTimers();
});

test('a server that moves: what plays goes on, what stands still is asked for at the new address', async () => {
  const move = async (serverUrl: string) => {
    const { session } = useSessionStore.getState();
    useSessionStore.setState({ session: session && { ...session, serverUrl } });
    await settle();
  };
  const addresses = ['http://nas', 'http://home'].map((url) => ({ url }));
  useSessionStore.setState({ accounts: { servers: [{ id: 's', addresses }] } as unknown as AccountBook });
  await play(film('a'));
  player().start();
  player().reach(350);
  await move('http://home');
  expect(player().source?.uri).toMatch(/^http:\/\/nas\//);
  const text = vi.spyOn(server, 'text');
  await videoSession().selectSubtitle(3);
  expect(text).toHaveBeenCalledWith(expect.stringMatching(/^http:\/\/home\/Videos\/.*Subtitles/));
  // A jump would ask the old address for what isn't loaded yet, and wait for ever.
  videoSession().seekTo(600);
  await settle();
  expect(player().source?.uri).toMatch(/^http:\/\/home\//);
  expect(player()).toMatchObject({ currentTime: 600 });
  player().start();
  player().reach(350);
  player().wait();
  await move('http://away');
  expect(player().source?.uri).toMatch(/^http:\/\/away\//);
  expect(player()).toMatchObject({ currentTime: 350 });
  player().start();
  expect(playerState().playing).toBe(true);

  // Asked at the address that is gone, the title would never come.
  server.decide = () => {
    throw new Error('Network Error');
  };
  await play(film('b'));
  expect(playerState()).toMatchObject({ status: 'error', error: 'Cannot reach the server' });
  server.decide = () => DIRECT;
  await move('http://nas');
  expect(playerState()).toMatchObject({ status: 'loading', now: { item: { Id: 'b' } } });
});

test.each([
  [60, 'loading'],
  [600, 'error'],
])('a server that answers again after %i s: the title that broke is %s', async (seconds, status) => {
  await play(film('a'));
  player().start();
  useOnlineStore.setState({ reachable: false });
  player().fail('lost');
  expect(playerState()).toMatchObject({ status: 'error', error: 'Cannot reach the server' });
  // Who waits may jump meanwhile.
  player().reach(300);
  player().reach(600);
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + seconds * 1000);
  useOnlineStore.setState({ reachable: true });
  await settle();
  expect(playerState().status).toBe(status);
  vi.mocked(Date.now).mockRestore();
});

test('a title that breaks right after the server was found well goes on once it answers again', async () => {
  await play(film('a'));
  player().start();
  useOnlineStore.setState({ reachable: true, checkedAt: Date.now() });
  player().fail('lost');
  await settle();
  expect(useOnlineStore.getState().reachable).toBe(false);
  useOnlineStore.setState({ reachable: true });
  await settle();
  expect(playerState().status).toBe('loading');
});

test('a film that breaks off although the server is there goes on by itself, however often, if it plays in between', async () => {
  vi.useFakeTimers();
  server.isThere = true;
  await play(film('a'));
  const playOn = (from: number, to: number) => {
    player().start();
    player().reach(from);
    player().reach(to);
  };
  const breakOff = async (ms = 0) => {
    player().fail('lost');
    await vi.advanceTimersByTimeAsync(ms);
  };
  for (let from = 300; from < 900; from += 100) {
    playOn(from, from + 100);
    await breakOff();
    expect(playerState()).toMatchObject({ status: 'loading', position: from + 100 });
    expect(player().currentTime).toBe(from + 100);
  }
  // Nobody hears of the first tries, and the word stays while others follow.
  for (const pause of [1000, 2000, 4000]) {
    await breakOff(pause - 1);
    expect(playerState().status).toBe('loading');
    await vi.advanceTimersByTimeAsync(1);
  }
  await breakOff(14_999);
  expect(playerState()).toMatchObject({ status: 'error', error: 'The video could not be played.' });
  const asked = server.asked.length;
  await vi.advanceTimersByTimeAsync(1);
  expect(server.asked).toHaveLength(asked + 1);
  expect([player().source?.uri, playerState().status]).toEqual([expect.stringContaining('/a/'), 'error']);
  // A stream may begin and break at its first picture.
  player().start();
  player().reach(900);
  expect(playerState().status).toBe('error');
  await breakOff(30_000);
  await breakOff(45_000);
  await breakOff(600_000);
  expect(playerState().status).toBe('error');
  expect(server.asked).toHaveLength(asked + 3);
  vi.useRealTimers();
});

test('a film that is paused while it is looked for waits for its viewer', async () => {
  const found = videoSession().play({ item: film('a') });
  videoSession().pause();
  await found;
  player().start();
  expect(player().wantsPlay).toBe(false);
});

test('a film that was paused, before it broke off or after, waits for its viewer', async () => {
  const breakOff = async () => {
    player().fail('lost');
    await settle();
  };
  const comeBack = async () => {
    useOnlineStore.setState({ reachable: false });
    useOnlineStore.setState({ reachable: true });
    await settle();
  };
  await play(film('a'));
  player().start();
  await breakOff();
  videoSession().pause();
  await comeBack();
  expect(playerState().status).toBe('error');

  await play(film('b'));
  player().start();
  await breakOff();
  await comeBack();
  player().start();
  videoSession().pause();
  await breakOff();
  await comeBack();
  expect(playerState().status).toBe('error');

  // Who presses on while it is looked into still waits.
  await play(film('c'));
  player().start();
  player().fail('lost');
  videoSession().pause();
  videoSession().resume();
  await settle();
  await comeBack();
  expect(playerState().status).toBe('loading');
});

test('a film that broke off stays out of the music that was picked instead, when the server comes back', async () => {
  await play(film('a'));
  player().start();
  useOnlineStore.setState({ reachable: false });
  player().fail('lost');
  await videoSession().stop();
  const music = { owner: 'audio', status: 'error', error: 'Cannot reach the server' } as const;
  setPlayerState(music);
  useOnlineStore.setState({ reachable: true });
  await settle();
  expect(playerState()).toMatchObject(music);
  setPlayerState(initialPlayerState);
});

test('in another home a paused film asks for a new stream, and plays on where nobody answers', async () => {
  const { session } = useSessionStore.getState();
  useSessionStore.setState({ session: session && { ...session, key: keyOf('KEY', 's') } });
  const answers = (result: object) => noteProbe('s', { url: 'http://nas', ...result } as ProbeResult);
  answers({ ok: true, ms: 5 });
  await play(film('a'));
  player().start();
  player().reach(350);
  videoSession().pause();
  doubtHomes();
  answers({ ok: false, reason: 'timeout' });
  videoSession().resume();
  expect([player().wantsPlay, server.asked.length]).toEqual([true, 1]);
  videoSession().pause();
  answers({ ok: false, reason: 'wrong-server' });
  videoSession().resume();
  expect(player().wantsPlay).toBe(false);
  await settle();
  player().start();
  expect(player()).toMatchObject({ wantsPlay: true, currentTime: 350 });
  expect(player().source?.uri).not.toContain('KEY');
});

test('the next episode starts at its beginning, and one left in its credits counts as watched', async () => {
  const episode = { Type: 'Episode' as const, SeriesId: 'series' };
  server.items = { a: film('a', episode), next: film('next', episode) };
  // On a bad line it's asked for again.
  server.next = vi.fn(async () => film('next', episode)).mockRejectedValueOnce(new Error('lost'));
  vi.useFakeTimers();
  await play(film('a', episode));
  player().start();
  player().reach(975);
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
  await videoSession().playNext();
  await settle();
  expect(playerState()).toMatchObject({ now: { item: { Id: 'next' } }, position: 0 });
  expect(server.reports).toContain('stop a 1000');
});

test('the end: the next title plays by itself unless that is off; without one the player goes', async () => {
  await play(film('a'), { queue: [film('b')] });
  player().start();
  videoSession().setRate(1.5);
  videoSession().setMuted(true);
  const first = player();
  player().tell('playToEnd');
  await settle();
  expect(playerState()).toMatchObject({ now: { item: { Id: 'b' } }, rate: 1, muted: false });
  // Behind other apps Android would let no new player begin.
  expect(player()).toBe(first);
  expect(player()).toMatchObject({ playbackRate: 1, muted: false });
  player().start();
  controlGate.set(() => false);
  player().tell('playToEnd');
  expect(playerState()).toMatchObject({ status: 'ended', now: { item: { Id: 'b' } } });
  controlGate.set(null);
  usePlaybackSettings.setState({ autoplayNext: false });
  await play(film('a'), { queue: [film('b')] });
  player().start();
  player().tell('playToEnd');
  expect(playerState()).toMatchObject({ status: 'idle', now: null });
  usePlaybackSettings.setState({ autoplayNext: true });
});

test('a file that ends long before its film says so', async () => {
  const texts = [];
  for (const place of [600, 1000]) {
    useToastStore.getState().hide();
    await play(film('a'));
    player().start();
    player().reach(place);
    player().tell('playToEnd');
    texts.push(useToastStore.getState().current?.text);
  }
  expect(texts).toEqual(['This file ends early. It may be incomplete.', undefined]);
});

test('an intro is skipped by itself, and comes back when that is undone', async () => {
  const { setSkipMode } = await import('@/settings/skip');
  setSkipMode('jellyfin:intro', 'auto');
  await play(film('a'), { startPositionTicks: 0 });
  player().start();
  player().reach(100.5);
  expect(player().currentTime).toBe(160);
  const { current } = useToastStore.getState();
  expect(current?.text).toBe('Skipped Intro');
  current?.action?.onPress();
  expect(player().currentTime).toBe(100);
  player().reach(101);
  expect(player().currentTime).toBe(101);
  videoSession().seekTo(5000);
  expect(playerState().position).toBe(999.5);

  await play(film('b'), { startPositionTicks: 0 });
  player().start();
  player().reach(100.5);
  expect(useToastStore.getState().current?.text).toBe('Skipped Intro');
  await videoSession().stop();
  expect(useToastStore.getState().current).toBeNull();
});

test('a group that takes a step keeps it from happening here', async () => {
  await play(film('a'));
  player().start();
  const taken = vi.fn(() => true);
  controlGate.set(taken);
  videoSession().pause();
  videoSession().seekTo(10);
  expect(player()).toMatchObject({ wantsPlay: true, currentTime: 300 });
  videoSession().direct.pause();
  expect(player().wantsPlay).toBe(false);
  controlGate.set(null);
  expect(taken).toHaveBeenCalledTimes(2);
});
