import type { MediaSourceInfo, MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { keyOf } from '@/accounts/keys';
import { withStreamKey } from './streamAddress';
import {
  audioSwitchNeedsStream,
  dolbyAudioFallback,
  NO_PLAN,
  planStream,
  playbackInfoBody,
  tracksAsIn,
} from './streamPlan';
import { trickplaySheetUrl } from './trickplay';

const server = {
  baseUrl: 'http://nas:8096/media/',
  key: keyOf('to ken'),
  deviceId: 'dev',
  addresses: ['http://nas:8096/media', 'https://films.example.org'],
};
const streams: MediaStream[] = [
  { Type: 'Video', Index: 0, Width: 1920, Height: 800, BitRate: 8e6, Codec: 'h264' },
  { Type: 'Audio', Index: 1, Codec: 'eac3', Language: 'eng', IsDefault: true, DisplayTitle: 'English' },
  { Type: 'Audio', Index: 2, Codec: 'aac' },
  { Type: 'Subtitle', Index: 3, Codec: 'ass', IsTextSubtitleStream: true, DeliveryMethod: 'Encode' },
  { Type: 'Subtitle', Index: 4, Codec: 'PGSSUB', IsTextSubtitleStream: false, DeliveryMethod: 'Encode' },
];
const source = (more: Partial<MediaSourceInfo> = {}): MediaSourceInfo => ({
  Id: 'source/1',
  Container: 'mkv,webm',
  ETag: 'tag',
  MediaStreams: streams,
  ...more,
});
const plan = (more: Partial<MediaSourceInfo>, tracks = {}) =>
  planStream(server, 'item#1', source(more), 'session', tracks);

test('a file that plays as it is', () => {
  const direct = plan({ SupportsDirectPlay: true, DefaultAudioStreamIndex: 2 }, { subtitleIndex: -1 });
  expect(direct).toMatchObject({ playMethod: 'DirectPlay', audioIndex: 2, subtitleIndex: null });
  expect(direct.url).toBe(
    'http://nas:8096/media/Videos/item%231/stream.mkv?static=true&mediaSourceId=source%2F1&playSessionId=session&deviceId=dev&Tag=tag&ApiKey=to%20ken',
  );
  expect(direct.audio.map(({ label }) => label)).toEqual(['English', 'Track 2']);
  expect([1, 2].map((index) => audioSwitchNeedsStream(direct, index))).toEqual([false, true]);
});

test('a conversion tells its limits, its reasons and what it hands on', () => {
  const TranscodingUrl =
    '/videos/x/master.m3u8?&api_key=old&AudioCodec=AAC,EAC3&VideoBitrate=4000000&MaxWidth=1280&TranscodeReasons=VideoCodecNotSupported,%zz&SubtitleMethod=Encode';
  const converted = plan({ SupportsDirectStream: true, TranscodingUrl }, { subtitleIndex: 4 });
  expect(converted).toMatchObject({
    playMethod: 'Transcode',
    isHls: true,
    copiedAudio: 'eac3',
    burnedSubtitle: false,
    subtitleIndex: 4,
    target: { maxWidth: 1280, maxHeight: null, videoBitrate: 4_000_000, reasons: [] },
  });
  expect(converted.url).toMatch(
    /^http:\/\/nas:8096\/media\/videos\/.*SubtitleMethod=Encode&ApiKey=to%20ken$/,
  );
  expect(converted.url).not.toContain('old');
  expect(dolbyAudioFallback(converted)).toBe(true);
  expect(plan({ TranscodingUrl: `${TranscodingUrl}&subtitlestreamindex=4` }).burnedSubtitle).toBe(true);
  for (const none of [{}, { TranscodingUrl: '/videos/x/stream?static=false' }])
    expect(() => plan(none)).toThrow('The server cannot stream this file to this device.');
});

test.each([
  ['VideoCodecNotSupported', true],
  ['SubtitleCodecNotSupported', true],
  ['AudioCodecNotSupported', false],
  ['ContainerNotSupported', false],
])('converted for %s: the sound is made anew with the picture: %s', (reason, isNew) => {
  const TranscodingUrl = `/videos/x/master.m3u8?AudioCodec=eac3&TranscodeReasons=${reason}`;
  const { url, copiedAudio } = plan({ TranscodingUrl });
  expect(url.includes('&allowAudioStreamCopy=false')).toBe(isNew);
  expect(copiedAudio).toBe(isNew ? null : 'eac3');
});

test('every text subtitle has an address, also styled ones; pictures have none', () => {
  const [styled, picture] = plan({ SupportsDirectPlay: true }).subtitles;
  expect(styled?.url).toBe(
    'http://nas:8096/media/Videos/source%2F1/source%2F1/Subtitles/3/0/Stream.vtt?ApiKey=to%20ken',
  );
  expect(picture).toMatchObject({ label: 'Subtitle 2', isText: false, url: null });
});

test('the token goes to the addresses of the server and nowhere else', () => {
  const url = (TranscodingUrl: string) => plan({ TranscodingUrl }).url;
  expect(url('https://cdn.example/a.m3u8?x=1')).toBe('https://cdn.example/a.m3u8?x=1');
  expect(url('https://films.example.org/a.m3u8')).toBe('https://films.example.org/a.m3u8?ApiKey=to%20ken');
});

test('one key, last; without a token none', () => {
  expect(withStreamKey('/a?api_key=1&x=2&APIKEY=3', keyOf('t'))).toBe('/a?x=2&ApiKey=t');
  expect(withStreamKey('/a?api_key=1', null)).toBe('/a');
});

test('a forced stream still lets the server repackage', () => {
  const body = playbackInfoBody({
    userId: 'u',
    profile: {},
    maxBitrate: 1,
    audioIndex: null,
    forceStream: true,
  });
  expect(body).toMatchObject({ EnableDirectPlay: false, EnableDirectStream: true, SubtitleStreamIndex: -1 });
  expect(JSON.parse(JSON.stringify(body))).not.toHaveProperty('AudioStreamIndex');
});

test('ids of a trickplay sheet cannot lead elsewhere, and by a home address no key goes to whoever answers there', () => {
  const info = { width: 320, height: 180, tileWidth: 10, tileHeight: 10, count: 5, interval: 1000 };
  expect(trickplaySheetUrl(server, '../x', 'a&b', info, 2)).toBe(
    'http://nas:8096/media/Videos/..%2Fx/Trickplay/320/2.jpg?MediaSourceId=a%26b&ApiKey=to%20ken',
  );
  const saved = { baseUrl: 'http://nas.lan', key: keyOf('saved', 'den') };
  expect(trickplaySheetUrl(saved, 'x', 'y', info, 2)).not.toContain('ApiKey');
});

test('the tracks of one file are found in another by what they are, whatever their numbers', () => {
  const option = (index: number, language: string, label = language, isForced = false) => ({
    index,
    language,
    label,
    isForced,
    isDefault: false,
    isText: true,
    isExternal: false,
    url: null,
  });
  const audio = [option(1, 'eng'), option(2, 'deu', 'Comments'), option(3, 'deu', 'Film')];
  const plan = { ...NO_PLAN, audio, audioIndex: 3, subtitles: [option(4, 'fra')], subtitleIndex: 4 };
  const other = {
    ...NO_PLAN,
    audio: [option(5, 'deu', 'Comments'), option(6, 'deu', 'Film')],
    subtitles: [option(7, 'fra', 'fra', true), option(8, 'fra', 'French')],
  };
  expect(tracksAsIn(plan, other)).toEqual({ audioIndex: 6, subtitleIndex: 8 });
  expect(tracksAsIn({ ...plan, subtitleIndex: null }, other).subtitleIndex).toBe(null);
});
