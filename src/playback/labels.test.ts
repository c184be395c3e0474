import { expect, test } from 'vitest';
import {
  formatBitrate,
  formatLine,
  playingVideo,
  resolutionLabel,
  transcodeReasonText,
  videoDetail,
  videoSummary,
} from './labels';

const video = { width: 3840, height: 2160, bitrate: 20e6, frameRate: 23.976, codec: 'hevc', range: 'HDR10' };

test.each([
  [1920, 800, '1080p'],
  [3840, 1600, '4K'],
  [1280, 536, '720p'],
  [1024, 576, '576p'],
  [400, 224, '225p'],
])('%i × %i is %s', (width, height, label) => expect(resolutionLabel(width, height)).toBe(label));

test('lines of the stream sheet', () => {
  expect([999_499, 1e6, 25e6].map(formatBitrate)).toEqual(['999 kbps', '1.0 Mbps', '25 Mbps']);
  expect(videoSummary(video)).toBe('4K · 20 Mbps');
  expect(videoDetail(video)).toBe('3840×2160 · HEVC · HDR10 · 23.976 fps');
  expect(videoDetail({ ...video, codec: 'video/mpeg2', range: 'SDR', frameRate: 0 })).toBe(
    '3840×2160 · MPEG2',
  );
  expect(
    transcodeReasonText(['ContainerBitrateExceedsLimit', 'VideoBitrateNotSupported', 'SomethingNew']),
  ).toBe('quality limit, something new');
  expect(transcodeReasonText([])).toBeNull();
});

test('what plays: the engine knows best, a conversion is what it aims at', () => {
  const target = { maxWidth: 1920, maxHeight: null, videoBitrate: 199e6, reasons: [] };
  expect(playingVideo(null, 'Transcode', video, target)).toEqual({
    width: 1920,
    height: 1080,
    // The limit in the address says nothing about what is sent.
    bitrate: 20e6,
    frameRate: 23.976,
    codec: null,
  });
  expect(playingVideo(null, 'DirectPlay', video, null)).toBe(video);
  const engine = { width: 1280, height: 720, bitrate: null, frameRate: null, codec: 'h264' };
  expect(playingVideo(engine, 'Transcode', video, { ...target, videoBitrate: 4e6 })?.bitrate).toBe(4e6);
});

test.each([
  [{ Codec: 'flac', BitDepth: 24, SampleRate: 96_000 }, 'FLAC · 24/96'],
  [{ Codec: 'mp3', BitRate: 320_000 }, 'MP3 · 320 kbps'],
  [{ Codec: 'wmav2' }, 'WMA'],
  [{}, 'M4A'],
])('a song: %o → %s', (stream, line) => {
  const source = { Container: 'mov,mp4,m4a', MediaStreams: [{ Type: 'Audio' as const, ...stream }] };
  expect(formatLine({ MediaSources: [source] })).toBe(line);
});
