import type { BaseItemDto, MediaSourceInfo, MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { keyOf } from '@/accounts/keys';
import { paramsOf } from '@/playback/streamAddress';
import { audioPlan, extensionOf, subtitleFiles, videoPlan } from './plans';
import { asksDownloadQuality, downloadQualityChoices } from './quality';
import { slimForDownload } from './slimItem';

const server = { baseUrl: 'http://den.lan/jf', key: keyOf('T'), deviceId: 'dev' };
const video = (more: MediaStream = {}): MediaStream => ({
  Type: 'Video',
  Codec: 'h264',
  Width: 1920,
  Height: 1080,
  Index: 0,
  ...more,
});
const source = (more: MediaSourceInfo = {}): MediaSourceInfo => ({
  Id: 's1',
  Container: 'mkv',
  Size: 900,
  Bitrate: 10_000_000,
  SupportsDirectPlay: true,
  MediaStreams: [video()],
  ...more,
});
const converted = (reasons: string, more: MediaSourceInfo = {}) =>
  source({ SupportsDirectPlay: false, TranscodingUrl: `/videos/x/master.m3u8?${reasons}`, ...more });

const HEVC = { MediaStreams: [video({ Codec: 'hevc' })] };
const SCOPE = { MediaStreams: [video({ Width: 1920, Height: 800 })] };

test.each<[string, MediaSourceInfo, number, object | 'original']>([
  ['the file itself', source(), 0, 'original'],
  ['a file that is small enough', source(), 1080, 'original'],
  ['a file of unknown height', source({ MediaStreams: [] }), 1080, { maxwidth: '1920', maxheight: '1080' }],
  ['a smaller picture', source(), 480, { videobitrate: '1500000', maxwidth: '854', maxheight: '480' }],
  ['a smaller wide picture', source(SCOPE), 480, { maxwidth: '1152', maxheight: '480' }],
  ['a film of a low bit rate', source({ Bitrate: 900_000 }), 720, { videobitrate: '900000' }],
  [
    'a sound that the device cannot play: the picture is kept',
    converted('TranscodeReasons=AudioCodecNotSupported', { ...HEVC, Bitrate: 28_000_000 }),
    0,
    {
      videocodec: 'hevc,h264',
      videobitrate: '28000000',
      allowvideostreamcopy: undefined,
      maxheight: undefined,
    },
  ],
  [
    'a picture that the device cannot play: it is made anew',
    converted('MaxWidth=1280&MaxHeight=720&TranscodeReasons=VideoProfileNotSupported'),
    0,
    {
      videocodec: 'h264',
      allowvideostreamcopy: 'false',
      deinterlace: 'true',
      maxwidth: '1280',
      maxheight: '720',
    },
  ],
  [
    'the smaller of two limits',
    converted('MaxWidth=1280&MaxHeight=720&TranscodeReasons=RefFramesNotSupported'),
    480,
    { maxwidth: '854', maxheight: '480', allowvideostreamcopy: 'false' },
  ],
])('%s', (_case, from, quality, expected) => {
  const plan = videoPlan(server, 'f1', from, quality, { runTimeTicks: 80_000_000, audioIndex: 2 });
  const params = paramsOf(plan.url);
  expect(params.get('apikey')).toBe('T');
  if (expected === 'original') {
    expect(plan).toMatchObject({
      method: 'original',
      file: 'media.mkv',
      mediaSourceId: 's1',
      expectedBytes: 900,
    });
    expect(plan.url).toContain('/jf/Videos/f1/stream.mkv?static=true&mediaSourceId=s1');
    return;
  }
  expect(plan).toMatchObject({ method: 'transcode', file: 'media.mp4' });
  expect(plan.expectedBytes).toBe(Number(params.get('videobitrate')) + 192_000);
  for (const [name, value] of Object.entries(expected))
    expect([name, params.get(name)]).toEqual([name, value]);
});

test('songs come as they are where the device plays them, or where the account gets nothing else', () => {
  const profile = {
    DirectPlayProfiles: [{ Type: 'Audio' as const, Container: 'mp3' }],
    TranscodingProfiles: [{ Type: 'Audio' as const, Container: 'mp3' }],
  };
  const song = {
    Id: 'a',
    RunTimeTicks: 80_000_000,
    MediaSources: [source({ Container: 'wma', MediaStreams: [] })],
  };
  const plan = (mayConvert: boolean) =>
    audioPlan(server, song, profile, { userId: 'u', playSessionId: 'p', mayConvert });
  expect(plan(true)).toMatchObject({ method: 'transcode', file: 'media.mp3', expectedBytes: 320_000 });
  expect(plan(false)).toMatchObject({ method: 'original', file: 'media.wma', expectedBytes: 900 });
});

test('names of files hold nothing that a server could choose freely', () => {
  const names = ['MPEG,ts', ' mkv ', 'matroska', '../x', 'a', '', null].map((it) => extensionOf(it, 'mp4'));
  expect(names).toEqual(['mpg', 'mkv', 'mp4', 'mp4', 'mp4', 'mp4', 'mp4']);
  const streams: MediaStream[] = [
    { Type: 'Subtitle', Index: 2 },
    { Type: 'Subtitle', Index: 3, IsTextSubtitleStream: false },
    { Type: 'Subtitle', Index: 4, DisplayTitle: 'Deutsch', Language: 'deu', IsForced: true },
  ];
  const files = subtitleFiles(server, 'f1', source({ MediaStreams: streams }));
  expect(files.map(({ label, file, url }) => [label, file, url])).toEqual([
    ['Subtitle 3', 'subtitle-2.vtt', 'http://den.lan/jf/Videos/f1/s1/Subtitles/2/0/Stream.vtt?ApiKey=T'],
    ['Deutsch', 'subtitle-4.vtt', 'http://den.lan/jf/Videos/f1/s1/Subtitles/4/0/Stream.vtt?ApiKey=T'],
  ]);
});

test('what can be chosen, with its size', () => {
  const film = (from: MediaSourceInfo): BaseItemDto => ({ Type: 'Movie', MediaSources: [from] });
  const long = source({ RunTimeTicks: 72_000_000_000, Size: 9_000_000_000 });
  const { choices, selected } = downloadQualityChoices(film(long), 1080);
  expect(choices.map(({ label, detail }) => `${label} ${detail}`)).toEqual([
    'Original 9.0 GB',
    '720p about 3.8 GB',
    '480p about 1.5 GB',
  ]);
  expect([selected, downloadQualityChoices(film(long), 720).selected]).toEqual([0, 720]);
  const small = film(source({ MediaStreams: [video({ Height: 480 })] }));
  expect([asksDownloadQuality(film(long)), asksDownloadQuality(small)]).toEqual([true, false]);
  expect(asksDownloadQuality({ Type: 'Season' })).toBe(false);
});

test('the copy of an item is small, and keeps what finds it on a new server', () => {
  const item = {
    Id: 'f1',
    Name: 'Tide',
    Etag: 'x',
    People: [{}],
    Genres: ['1', '2', '3', '4', '5', '6'],
    ProviderIds: { Tmdb: '7' },
    Path: '/films/tide.mkv',
    Trickplay: { s1: {} },
    MediaSources: [source({ MediaStreams: [{ ...video(), PixelFormat: 'yuv' }] }), source()],
    UserData: { Played: true, PlayCount: 3, Key: 'k', ItemId: 'f1' },
  };
  const copy = slimForDownload(item);
  expect(Object.keys(copy)).toEqual([
    'Id',
    'Name',
    'Genres',
    'Container',
    'MediaStreams',
    'MediaSources',
    'UserData',
    'ProviderIds',
    'Path',
    'Trickplay',
  ]);
  expect(copy).toMatchObject({ Genres: { length: 5 }, Container: 'mkv', MediaSources: { length: 1 } });
  expect(copy.MediaStreams).toEqual([video()]);
  expect(copy.UserData).toEqual({ Played: true, Key: 'k', ItemId: 'f1' });
});
