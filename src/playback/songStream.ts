import type { BaseItemDto, DeviceProfile, PlayMethod } from '@jellyfin/sdk/lib/generated-client/models';
import { pathId } from '@/accounts/client';
import { randomId } from '@/accounts/identity';
import { secondsToTicks } from '@/api/ticks';
import { queryOf, type StreamServer, streamAddress } from './streamAddress';

// Songs need no plan: one address of the server gives the file or converts it, as the device needs.

const ANY_AUDIO_CONTAINERS = [
  'mp3',
  'aac',
  'm4a',
  'm4b',
  'mp4',
  'mov',
  'flac',
  'alac',
  'ogg',
  'oga',
  'opus',
  'webm',
  'wav',
  'wma',
  'asf',
  'mka',
  'ape',
  'wv',
  'dsf',
  'dff',
  'aiff',
  'aif',
];

const listOf = (text: string | null | undefined): string[] =>
  (text ?? '')
    .toLowerCase()
    .split(',')
    .map((it) => it.trim())
    .filter(Boolean);

const songProfiles = ({ DirectPlayProfiles }: DeviceProfile) =>
  (DirectPlayProfiles ?? [])
    .filter(({ Type }) => Type === 'Audio')
    .map(({ Container, AudioCodec }) => ({ containers: listOf(Container), codecs: listOf(AudioCodec) }));

/** What the device plays as it is, such as "mp3,ogg|opus". */
function universalContainers(profile: DeviceProfile): string {
  const entries = songProfiles(profile).flatMap(({ containers, codecs }) =>
    (containers.length ? containers : ANY_AUDIO_CONTAINERS).flatMap((container) =>
      codecs.length === 0 || (codecs.length === 1 && codecs[0] === container)
        ? [container]
        : codecs.map((codec) => `${container}|${codec}`),
    ),
  );
  return [...new Set(entries)].join(',');
}

/** By it the server knows a stream that it converts. */
export const newPlaySessionId = (): string => randomId().replaceAll('-', '');

export function universalAudioUrl(
  server: StreamServer,
  itemId: string,
  profile: DeviceProfile,
  song: { userId: string; maxBitrate: number; playSessionId: string; startTicks?: number },
): string {
  const converted = profile.TranscodingProfiles?.find(({ Type }) => Type === 'Audio');
  const query = queryOf({
    UserId: song.userId,
    DeviceId: server.deviceId,
    MaxStreamingBitrate: String(Math.round(song.maxBitrate)),
    Container: universalContainers(profile),
    TranscodingContainer: converted?.Container || 'mp3',
    TranscodingProtocol: converted?.Protocol === 'hls' ? 'hls' : 'http',
    AudioCodec: converted?.AudioCodec || 'mp3',
    MaxAudioChannels: converted?.MaxAudioChannels || '2',
    PlaySessionId: song.playSessionId,
    EnableRedirection: 'true',
    EnableRemoteMedia: 'false',
    StartTimeTicks: song.startTicks && song.startTicks > 0 ? String(Math.round(song.startTicks)) : null,
  });
  return streamAddress(server, `/Audio/${pathId(itemId)}/universal?${query}`);
}

/** The file of a song with its sound, from whichever record tells them. */
export const songFile = (item: BaseItemDto) => {
  const source = item.MediaSources?.[0];
  const isAudio = ({ Type }: { Type?: string }) => Type === 'Audio';
  const stream = source?.MediaStreams?.find(isAudio) ?? item.MediaStreams?.find(isAudio);
  return { source, stream, containers: listOf(source?.Container || item.Container) };
};

export const hasCodecInfo = (item: BaseItemDto): boolean => !!songFile(item).stream?.Codec;

/** How the server will send a song, foreseen. */
export function predictPlayMethod(item: BaseItemDto, profile: DeviceProfile, maxBitrate: number): PlayMethod {
  const { source, stream, containers } = songFile(item);
  if (!containers.length) return 'DirectPlay';
  if ((source?.Bitrate || stream?.BitRate || 0) > maxBitrate) return 'Transcode';
  const codec = stream?.Codec?.toLowerCase();
  const takes = (accepted: string[], given: string[]) =>
    !accepted.length || !given.length || given.some((it) => accepted.includes(it));
  return songProfiles(profile).some(
    (it) => takes(it.containers, containers) && takes(it.codecs, codec ? [codec] : []),
  )
    ? 'DirectPlay'
    : 'Transcode';
}

export const PCM_SAMPLE_RATE = 11_025;
/** 16 bits, one channel. */
export const PCM_BYTES_PER_SECOND = 2 * PCM_SAMPLE_RATE;

/** Bare samples of a song from a place on, for as long as the connection is kept. */
export function pcmPieceUrl(
  server: StreamServer,
  itemId: string,
  { playSessionId, startSeconds }: { playSessionId: string; startSeconds: number },
): string {
  const query = queryOf({
    AudioCodec: 'pcm_s16le',
    // The server takes the rate of the samples from here; one that is asked for by its name it rounds up.
    AudioBitRate: String(PCM_SAMPLE_RATE),
    AudioChannels: '1',
    DeviceId: server.deviceId,
    PlaySessionId: playSessionId,
    StartTimeTicks: startSeconds > 0 ? String(secondsToTicks(startSeconds)) : null,
  });
  return streamAddress(server, `/Audio/${pathId(itemId)}/stream.wav?${query}`);
}
