import { expect, test } from 'vitest';
import { buildDeviceProfile, exoCapabilities } from './deviceProfile';

const decoder = { hardware: true, software: false, maxLevel: 0, tenBit: false, maxWidth: 0, maxHeight: 0 };
const profileOf = (codecs = {}, hdr: string[] = [], options = {}) =>
  buildDeviceProfile(exoCapabilities({ codecs, hdr }), { maxBitrate: 8e6, ...options });

test('a device that tells nothing', () => {
  const profile = buildDeviceProfile(exoCapabilities(null), { maxBitrate: 8_000_000 });
  expect(profile.MaxStreamingBitrate).toBe(8_000_000);
  expect(profile.DirectPlayProfiles?.map((it) => [it.Container, it.VideoCodec, it.AudioCodec])).toEqual([
    ['mp4,m4v,mov', 'h264,hevc', 'aac,mp3,flac'],
    ['mkv', 'h264,hevc', 'aac,mp3,flac,opus'],
    ['aac,m4a,m4b', undefined, 'aac'],
    ['mp3', undefined, 'mp3'],
    ['flac', undefined, 'flac'],
    ['ogg,opus,webm', undefined, 'opus'],
  ]);
  expect(profile.TranscodingProfiles?.[0]).toMatchObject({ VideoCodec: 'hevc,h264', AudioCodec: 'aac,mp3' });
  expect(profile.CodecProfiles?.map(({ Codec }) => Codec)).toEqual(['h264', undefined, 'hevc']);
  expect(profile.CodecProfiles?.[2]?.Conditions?.map(({ Property, Value }) => [Property, Value])).toEqual([
    ['VideoProfile', 'main|main 10'],
    ['VideoRangeType', 'SDR|DOVIWithSDR'],
    ['VideoLevel', '153'],
    ['VideoBitDepth', '8'],
    ['IsInterlaced', 'true'],
  ]);
});

test('only hardware decodes video; webm always brings opus', () => {
  const profile = profileOf({
    hevc: { ...decoder, hardware: false, software: true },
    vp9: { ...decoder, maxWidth: 3840, maxHeight: 2160 },
    eac3: decoder,
  });
  expect(profile.DirectPlayProfiles?.slice(0, 3).map((it) => [it.VideoCodec, it.AudioCodec])).toEqual([
    ['h264', 'aac,mp3,eac3'],
    ['h264,vp9', 'aac,mp3,eac3'],
    ['vp9', 'opus'],
  ]);
  expect(profile.CodecProfiles?.map(({ Codec }) => Codec)).toEqual(['h264', undefined, 'vp9']);
});

test('a receiver takes sound that the device has no decoder for', () => {
  const device = exoCapabilities({ codecs: { ac3: decoder }, hdr: [] }, ['ac3', 'eac3', 'dts']);
  expect(device.audioCodecs).toEqual(['aac', 'mp3', 'ac3', 'eac3', 'dts']);
  expect(device.hlsAudioCodecs).toEqual(['aac', 'mp3', 'ac3', 'eac3']);
});

test('after Dolby sound failed, a stream brings none', () => {
  const codecs = { ac3: decoder, eac3: decoder };
  expect(profileOf(codecs).TranscodingProfiles?.[0]?.AudioCodec).toBe('aac,mp3,ac3,eac3');
  expect(profileOf(codecs, [], { noDolbyHlsAudio: true }).TranscodingProfiles?.[0]?.AudioCodec).toBe(
    'aac,mp3',
  );
});

test.each([
  [true, ['hdr10', 'hlg', 'dolbyVision'], 'SDR|HDR10|DOVIWithHDR10|HLG|DOVIWithHLG|DOVIWithSDR|DOVI'],
  [false, ['hdr10', 'dolbyVision'], 'SDR|DOVIWithSDR|DOVI'],
  // Any second name would make the server copy Dolby Vision to a screen without HDR.
  [true, [], 'SDR'],
])('HDR: ten bits %s, screen %o → %s', (tenBit, hdr, ranges) => {
  const codecs = { hevc: { ...decoder, tenBit }, dolbyVision: decoder };
  expect(exoCapabilities({ codecs, hdr }).hevcRanges).toBe(ranges);
});
