import type { MediaSourceInfo, MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import type { EmbeddedTracks } from '@/playback/store';
import type { AudioOption } from '@/playback/streamPlan';

// The server counts the streams of a file, the player the tracks it found. Where both found as many, the order
// pairs them.

export function playingAudioIndex(options: AudioOption[], tracks: EmbeddedTracks): number | null {
  if (!tracks.audioId || options.length !== tracks.audio.length) return null;
  return options[tracks.audio.findIndex(({ id }) => id === tracks.audioId)]?.index ?? null;
}

export function engineAudioId(
  options: AudioOption[],
  tracks: EmbeddedTracks,
  index: number | null,
): string | null {
  if (options.length !== tracks.audio.length) return null;
  return tracks.audio[options.findIndex((option) => option.index === index)]?.id ?? null;
}

const AUDIO_REASONS = [
  'AudioCodecNotSupported',
  'AudioChannelsNotSupported',
  'AudioProfileNotSupported',
  'AudioSampleRateNotSupported',
  'AudioBitDepthNotSupported',
  'AudioBitrateNotSupported',
  'UnknownAudioStreamInfo',
];

const languageOf = ({ Language }: MediaStream) => {
  const code = Language?.trim().toLowerCase() ?? '';
  return ['und', 'unk', 'mis', 'zxx'].includes(code) ? '' : code;
};

/** Another audio track of the same language that spares the server a conversion. */
export function playableAudioInstead(
  source: MediaSourceInfo,
  reasons: string[],
  device: { codecs: string[]; maxChannels: number },
): number | null {
  if (source.SupportsDirectPlay || !reasons.length) return null;
  if (!reasons.every((reason) => AUDIO_REASONS.includes(reason))) return null;
  const streams = (source.MediaStreams ?? []).filter(
    ({ Type, Index }) => Type === 'Audio' && typeof Index === 'number',
  );
  const current = streams.find(({ Index }) => Index === source.DefaultAudioStreamIndex) ?? streams[0];
  if (!current) return null;
  const channels = (stream: MediaStream) => stream.Channels ?? 2;
  const best = streams
    .filter(
      (stream) =>
        stream !== current &&
        device.codecs.includes(stream.Codec?.toLowerCase() ?? '') &&
        channels(stream) <= device.maxChannels &&
        languageOf(stream) === languageOf(current) &&
        !/commentary|descriptive|description|narrat/i.test(`${stream.Title} ${stream.DisplayTitle}`),
    )
    .reduce<MediaStream | null>((a, b) => (a && channels(a) >= channels(b) ? a : b), null);
  return best?.Index ?? null;
}
