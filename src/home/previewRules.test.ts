import type { MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { keyOf } from '@/accounts/keys';
import { previewPlayable, previewStart, previewUrl } from './previewRules';

test.each([
  ['Movie', 299, null],
  ['Movie', 300, 60],
  ['Episode', 1000, 120],
  ['Movie', 7200, 864],
  ['Movie', 10_800, 900],
  ['Trailer', 7200, null],
] as const)('the preview of a %s of %i s starts at %s', (Type, seconds, start) => {
  expect(previewStart({ Type, RunTimeTicks: seconds * 1e7 })).toBe(start);
});

const device = {
  videoCodecs: ['h264', 'hevc'],
  hevcTenBit: false,
  maxSize: { h264: { width: 1920, height: 1080 } },
};
test.each<[MediaStream, boolean]>([
  [{ Codec: 'AVC', Width: 1920, Height: 1080 }, true],
  [{ Codec: 'h264', Width: 3840, Height: 2160 }, false],
  [{ Codec: 'hevc', Width: 3840, Height: 2160 }, true],
  [{ Codec: 'hevc', BitDepth: 10 }, false],
  [{ Codec: 'vp9' }, false],
  [{ Codec: 'mpeg2video' }, false],
])('a picture of %o can be previewed: %s', (video, plays) => {
  const streams: MediaStream[] = [
    { Type: 'Audio', Codec: 'h264' },
    { Type: 'Video', ...video },
  ];
  expect(previewPlayable({ MediaStreams: streams }, device)).toBe(plays);
  expect(previewPlayable({}, device)).toBe(false);
});

test('the address names the item twice and the token last', () => {
  expect(previewUrl({ baseUrl: 'http://den:8096/base//', key: keyOf('secret') }, 'a/b')).toBe(
    'http://den:8096/base/Videos/a%2Fb/stream?static=true&MediaSourceId=a%2Fb&ApiKey=secret',
  );
});
