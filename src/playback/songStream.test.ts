import { expect, test } from 'vitest';
import { keyOf } from '@/accounts/keys';
import { buildDeviceProfile, exoCapabilities } from './deviceProfile';
import { hasCodecInfo, pcmPieceUrl, predictPlayMethod, universalAudioUrl } from './songStream';

const server = { baseUrl: 'http://nas', key: keyOf('token'), deviceId: 'dev' };
const profile = buildDeviceProfile(exoCapabilities(null), { maxBitrate: 2e8 });

test('the address of a song names what the device plays, and where to begin', () => {
  const song = { userId: 'u', maxBitrate: 2e8, playSessionId: 'p' };
  expect(universalAudioUrl(server, 'a/b', profile, song)).toBe(
    'http://nas/Audio/a%2Fb/universal?UserId=u&DeviceId=dev&MaxStreamingBitrate=200000000&Container=aac%2Cm4a%7Caac%2Cm4b%7Caac%2Cmp3%2Cflac%2Cogg%7Copus%2Copus%2Cwebm%7Copus&TranscodingContainer=mp3&TranscodingProtocol=http&AudioCodec=mp3&MaxAudioChannels=2&PlaySessionId=p&EnableRedirection=true&EnableRemoteMedia=false&ApiKey=token',
  );
  expect(universalAudioUrl(server, 'a', profile, { ...song, startTicks: 5.4 })).toContain(
    'StartTimeTicks=5&',
  );
  expect(pcmPieceUrl(server, 'a', { playSessionId: 'p', startSeconds: 1.5 })).toMatch(
    /AudioBitRate=11025&.*StartTimeTicks=15000000&ApiKey=token$/,
  );
});

test.each([
  ['flac', 'flac', 1_411_000, 320_000, 'Transcode'],
  ['flac', 'flac', 1_411_000, 2e8, 'DirectPlay'],
  ['mov,mp4,m4a', 'alac', 800_000, 2e8, 'Transcode'],
  ['mov,mp4,m4a', 'aac', 256_000, 2e8, 'DirectPlay'],
  ['wma', 'wmav2', 128_000, 2e8, 'Transcode'],
  ['', undefined, 0, 2e8, 'DirectPlay'],
])('%s with %s at %d under a limit of %d: %s', (Container, Codec, Bitrate, limit, method) => {
  const item = { MediaSources: [{ Container, Bitrate, MediaStreams: [{ Type: 'Audio' as const, Codec }] }] };
  expect(predictPlayMethod(item, profile, limit)).toBe(method);
  expect(hasCodecInfo(item)).toBe(!!Codec);
});
