import { beforeEach, expect, test, vi } from 'vitest';
import type {
  ExternalPlayRequest,
  ExternalStream,
  ExternalTitle,
  LivePlayRequest,
  StreamChoice,
} from '@/iptv/playRequests';
import { playerState } from '@/playback/store';
import { useToastStore } from '@/ui/toast';
import { platform, platformVideo, player } from '../../../tests/unit/videoPlayer';
import { videoSession } from '../session';
import { nextLiveRestart } from './liveChannel';

vi.mock('@/platform/video', () => platformVideo);

const settle = () => vi.advanceTimersByTimeAsync(0);
const stream = (...urls: string[]): StreamChoice => ({
  candidates: urls.map((url) => ({ url, isHls: false })),
  userAgent: 'Box',
  unsupported: null,
});
const uri = () => player().source?.uri;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await videoSession().stop();
  platform.player = null;
  return () => vi.useRealTimers();
});

// Channels

const channels = ['one', 'two', 'three'].map((id) => ({
  id,
  name: id,
  group: 'News',
  logo: null,
  number: null,
}));
function live(choice: (id: string) => StreamChoice, more: Partial<LivePlayRequest['source']> = {}) {
  const source = { providerId: 'p', resolve: vi.fn(async (id: string) => choice(id)), ...more };
  return { request: { channels, index: 2, source }, source };
}

test('a channel: the next address when one fails, the next channel around the end, the small player stays small', async () => {
  const { request } = live((id) => stream(`http://tv/${id}/a`, `http://tv/${id}/b`), {
    nowLine: () => 'Weather',
  });
  void videoSession().playLive(request);
  // The list can be zapped through before anything plays.
  expect(playerState()).toMatchObject({ status: 'loading', now: { live: { index: 2 } } });
  await settle();
  expect(player().source).toMatchObject({
    uri: 'http://tv/three/a',
    headers: { 'User-Agent': 'Box' },
    metadata: { title: 'three', artist: 'Weather' },
  });
  player().currentTime = 30;
  player().fail('404');
  expect([uri(), player().currentTime]).toEqual(['http://tv/three/b', 0]);
  player().start(50);
  expect(playerState()).toMatchObject({ status: 'ready', playing: true, duration: 0 });
  videoSession().seekTo(20);
  expect(player().currentTime).toBe(0);
  playerState().presentation = 'mini';
  videoSession().next();
  await settle();
  expect(uri()).toBe('http://tv/one/a');
  expect(playerState().presentation).toBe('mini');
  videoSession().previous();
  await settle();
  expect(playerState().now?.item).toEqual({ Id: 'iptv:p:three', Name: 'three', Type: 'TvChannel' });
});

test('a channel that stands still or ends is started anew, a few times; paused it may stand', async () => {
  const { request, source } = live((id) => stream(`http://tv/${id}`));
  await videoSession().playLive({ ...request, index: 0 });
  const stall = async () => {
    player().start();
    player().wait();
    await vi.advanceTimersByTimeAsync(15_000);
  };
  player().start();
  videoSession().pause();
  player().tell('playingChange', { isPlaying: false });
  player().wait();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(source.resolve).toHaveBeenCalledTimes(1);
  videoSession().resume();
  await vi.advanceTimersByTimeAsync(15_000);
  expect(source.resolve).toHaveBeenCalledTimes(2);
  await stall();
  player().start();
  player().tell('playingChange', { isPlaying: false });
  player().tell('playToEnd');
  await settle();
  expect(source.resolve).toHaveBeenCalledTimes(4);
  expect(playerState().status).toBe('loading');
  await stall();
  expect(playerState()).toMatchObject({ status: 'error', error: 'The channel could not be played.' });
  videoSession().retry();
  await settle();
  player().start();
  player().tell('playToEnd');
  expect(playerState().error).toBe('The channel stopped sending.');
});

/** The provider lets nobody in for so long. */
async function refuse(ms: number, isIn = () => playerState().status !== 'error') {
  const until = Date.now() + ms;
  while (Date.now() < until && isIn()) {
    player().fail('403');
    await vi.advanceTimersByTimeAsync(500);
  }
}
const watch = () => {
  player().start();
  player().reach(0);
  player().reach(60);
};

test('a provider that still counts the last connection is asked again; a dead channel fails at once', async () => {
  const { request } = live((id) => stream(`http://tv/${id}`));
  await videoSession().playLive(request);
  player().fail('404');
  await settle();
  expect(playerState().status).toBe('error');
  await videoSession().playLive({ ...request, index: 0 });
  watch();
  videoSession().next();
  await settle();
  await refuse(1500);
  expect(playerState()).toMatchObject({ status: 'loading', now: { item: { Name: 'two' } } });
  await vi.advanceTimersByTimeAsync(2000);
  watch();
  expect(playerState().status).toBe('ready');
  // A line that is gone for half a minute needs a word, but no press.
  await refuse(12_000);
  expect(playerState().status).toBe('error');
  await vi.advanceTimersByTimeAsync(20_000);
  watch();
  expect(playerState()).toMatchObject({ status: 'ready', error: null });
});

test('starts anew: three within five minutes, for one channel', () => {
  const minute = 60_000;
  const times = [0, 1, 2].map((at) => at * minute);
  expect(nextLiveRestart({ key: 'a', times }, 'a', 4 * minute)).toBeNull();
  expect(nextLiveRestart({ key: 'a', times }, 'a', 5 * minute)?.times).toEqual([
    minute,
    2 * minute,
    5 * minute,
  ]);
  expect(nextLiveRestart({ key: 'a', times }, 'b', 4 * minute)?.times).toEqual([4 * minute]);
});

test.each([
  ['no such host http://user:pass@tv/1', null, null, 'The channel could not be played.'],
  ['A playback exception has occurred: Source error', null, null, 'The channel could not be played.'],
  ['Decoder failed', null, null, 'Decoder failed'],
  ['Decoder failed', null, 'All streams are in use.', 'All streams are in use.'],
  ['Decoder failed', 'This channel has no stream.', 'not asked', 'This channel has no stream.'],
])('a channel fails: %s, %s, %s', async (message, unsupported, reason, shown) => {
  const { request } = live(() => ({ ...stream('http://tv/1'), unsupported }), {
    explainFailure: async () => reason,
  });
  await videoSession().playLive(request);
  player().fail(message);
  await settle();
  expect(playerState()).toMatchObject({ status: 'error', error: shown });
});

// Titles of providers and extensions

const film: ExternalTitle = { id: 'f', kind: 'film', title: 'Film', poster: null, duration: 600 };
const episodes = [1, 2].map(
  (episode): ExternalTitle => ({
    id: `e${episode}`,
    kind: 'episode',
    title: `Part ${episode}`,
    poster: null,
    seriesId: 's',
    seriesName: 'Show',
    season: 1,
    episode,
    duration: 600,
  }),
);
function titles(items: ExternalTitle[], answer: Partial<ExternalStream> = {}) {
  const savePosition = vi.fn();
  const source: ExternalPlayRequest['source'] = {
    providerId: 'p',
    label: 'IPTV',
    resolve: async ({ id }) => ({ ...stream(`http://vod/${id}`), ...answer }),
    savePosition,
  };
  return { request: { items, index: 0, source }, savePosition };
}

test('an episode keeps its place with its provider, and the next one follows from its beginning', async () => {
  const { request, savePosition } = titles(episodes);
  await videoSession().playExternal({ ...request, startSeconds: 100 });
  expect(player()).toMatchObject({ currentTime: 100, source: { metadata: { artist: 'Show · S1 E1' } } });
  await vi.advanceTimersByTimeAsync(20_000);
  expect(savePosition).not.toHaveBeenCalled();
  player().start(600);
  videoSession().setRate(1.5);
  player().reach(110);
  await vi.advanceTimersByTimeAsync(10_000);
  player().reach(130);
  videoSession().pause();
  player().tell('playingChange', { isPlaying: false });
  await vi.advanceTimersByTimeAsync(30_000);
  const saved = () => savePosition.mock.calls.map(([{ id }, ...rest]) => [id, ...rest]);
  expect(saved()).toEqual([
    ['e1', 110, 600, 'playing'],
    ['e1', 130, 600, 'resting'],
  ]);
  player().tell('playToEnd');
  await settle();
  expect(saved().at(-1)).toEqual(['e1', 600, 600, 'finished']);
  expect(playerState()).toMatchObject({
    now: { item: { Name: 'Part 2' }, next: null },
    position: 0,
    rate: 1.5,
  });
});

test('who cancels the next part of an extension is asked again the next time', async () => {
  const { request } = titles(episodes);
  request.source.nextAtEnd = true;
  const names = [];
  for (const cancels of [true, false]) {
    await videoSession().playExternal(request);
    player().start(600);
    player().reach(595);
    if (cancels) videoSession().dismissNext(595);
    player().tell('playToEnd');
    await settle();
    names.push(playerState().now?.item.Name);
  }
  expect(names).toEqual([undefined, 'Part 2']);
});

test('a film of a provider whose line is cut goes on at its place, and so does the next episode', async () => {
  const { request } = titles(episodes);
  await videoSession().playExternal(request);
  player().start(600);
  player().reach(0);
  player().reach(200);
  await refuse(3000);
  expect(playerState().status).toBe('loading');
  await vi.advanceTimersByTimeAsync(4000);
  expect(player().currentTime).toBe(200);
  player().start(600);
  player().reach(201);
  player().reach(240);
  videoSession().next();
  await settle();
  await refuse(1500);
  await vi.advanceTimersByTimeAsync(2000);
  player().start(600);
  expect(playerState()).toMatchObject({ status: 'ready', now: { item: { Name: 'Part 2' } } });
});

const qualities = [
  { id: 'hd', label: '1080p', url: 'http://vod/f', isHls: false },
  { id: 'sd', label: '480p', url: 'http://vod/sd', isHls: false },
];

test('another quality plays on at the same place; one that fails gives way to the one before', async () => {
  const { request } = titles([film], { qualities, resume: 200 });
  await videoSession().playExternal(request);
  player().start(600);
  player().reach(250);
  expect(playerState().now?.external).toMatchObject({ qualityId: null, mainQuality: 'hd' });
  await videoSession().setExternalQuality('hd');
  expect(player().currentTime).toBe(250);
  videoSession().pause();
  await videoSession().setExternalQuality('sd');
  expect(player()).toMatchObject({ currentTime: 250, wantsPlay: false, source: { uri: 'http://vod/sd' } });
  player().fail('gone');
  expect(player()).toMatchObject({ currentTime: 250, wantsPlay: false, source: { uri: 'http://vod/f' } });
  expect(useToastStore.getState().current?.text).toBe('480p could not play. 1080p plays again.');
  player().start(600);
  player().fail('https://vod/f is gone');
  expect(playerState()).toMatchObject({
    status: 'error',
    error: 'This title could not be played.',
    position: 250,
  });
});

test('an extension hears what the viewer does, in its own rhythm, and brings skips, chapters and subtitles', async () => {
  const told: unknown[] = [];
  const send = vi.fn(
    async (event: string, { position }: { position: number }) => void told.push([event, position]),
  );
  const { request } = titles([film], {
    progress: { intervalMs: 10, send },
    chapters: [{ title: 'Start', start: 0 }],
    segments: [{ label: 'intro', title: 'Intro', start: 0, end: 30 }],
    subtitles: [{ label: 'English', language: 'en', url: 'http://vod/en.vtt' }],
  });
  const loadText = async () => 'WEBVTT\n\n0:01.000 --> 0:02.000\nHello';
  await videoSession().playExternal({ ...request, source: { ...request.source, loadText } });
  player().start(600);
  await videoSession().selectSubtitle(0);
  expect(playerState()).toMatchObject({
    cues: [{ text: 'Hello' }],
    now: { chapters: [{ name: 'Start' }], segments: [{ end: 30 }] },
  });
  player().reach(40);
  await vi.advanceTimersByTimeAsync(1000);
  videoSession().pause();
  player().tell('playingChange', { isPlaying: false });
  videoSession().resume();
  player().tell('playingChange', { isPlaying: true });
  videoSession().seekTo(50);
  await videoSession().stop();
  expect(told).toEqual([
    ['start', 0],
    ['progress', 0],
    ['progress', 40],
    ['pause', 40],
    ['resume', 40],
    ['seek', 50],
    ['stop', 50],
  ]);
});
