import type { BaseItemDto, PlayMethod } from '@jellyfin/sdk/lib/generated-client/models';
import { joined } from '@/ui/format';
import { songFile } from './songStream';
import type { TranscodeTarget, VideoInfo } from './streamPlan';

// The short texts that tell what is playing.

const REASONS: Partial<Record<string, string>> = {
  ContainerNotSupported: 'file format',
  VideoCodecNotSupported: 'video codec',
  AudioCodecNotSupported: 'audio codec',
  SubtitleCodecNotSupported: 'subtitles burned in',
  AudioChannelsNotSupported: 'audio channels',
  AudioProfileNotSupported: 'audio profile',
  AudioSampleRateNotSupported: 'audio sample rate',
  AudioBitDepthNotSupported: 'audio bit depth',
  AudioBitrateNotSupported: 'audio bitrate',
  AudioIsExternal: 'external audio file',
  SecondaryAudioNotSupported: 'audio track',
  VideoProfileNotSupported: 'video profile',
  VideoLevelNotSupported: 'video level',
  VideoResolutionNotSupported: 'resolution',
  VideoBitDepthNotSupported: 'video bit depth',
  VideoFramerateNotSupported: 'frame rate',
  VideoRangeTypeNotSupported: 'HDR type',
  VideoCodecTagNotSupported: 'video codec tag',
  RefFramesNotSupported: 'reference frames',
  AnamorphicVideoNotSupported: 'anamorphic video',
  InterlacedVideoNotSupported: 'interlaced video',
  ContainerBitrateExceedsLimit: 'quality limit',
  VideoBitrateNotSupported: 'quality limit',
  UnknownVideoStreamInfo: 'unknown video',
  UnknownAudioStreamInfo: 'unknown audio',
  DirectPlayError: 'a direct play error',
  StreamCountExceedsLimit: 'too many streams',
};

/** Why the server converts a title, in words; null without a reason. */
export function transcodeReasonText(reasons: string[]): string | null {
  const texts = reasons.map(
    (code) => REASONS[code] ?? code.replace(/([a-z])(?=[A-Z])/g, '$1 ').toLowerCase(),
  );
  return [...new Set(texts)].join(', ') || null;
}

/** The picture to show as playing: what the engine reports, else what the file and the conversion promise. */
export function playingVideo(
  engine: VideoInfo | null,
  playMethod: PlayMethod,
  source: VideoInfo | null,
  target: TranscodeTarget | null | undefined,
): VideoInfo | null {
  const converted = playMethod === 'Transcode';
  // The address of a conversion names the limit, which can lie far above what is sent.
  const rates = (converted ? [target?.videoBitrate, source?.bitrate] : [source?.bitrate]).filter(
    (it) => !!it,
  );
  const bitrate = rates.length ? Math.min(...rates.map(Number)) : null;
  if (engine) return { ...engine, bitrate: engine.bitrate ?? bitrate };
  if (!converted || !source) return source;
  const { width, height, frameRate } = source;
  const scale = Math.min(1, (target?.maxWidth ?? width) / width, (target?.maxHeight ?? height) / height);
  return {
    width: Math.round(width * scale),
    height: Math.round(height * scale),
    bitrate,
    frameRate,
    codec: null,
  };
}

const STEPS = [2160, 1440, 1080, 720, 576, 540, 480, 360, 240];

export function resolutionLabel(width: number, height: number): string {
  const lines = Math.max(height, Math.round((width * 9) / 16));
  const step = STEPS.find((it) => it * 0.95 <= lines) ?? lines;
  return step === 2160 ? '4K' : `${step}p`;
}

export function formatBitrate(bitsPerSecond: number): string {
  if (bitsPerSecond < 1_000_000) return `${Math.round(bitsPerSecond / 1000)} kbps`;
  const mega = bitsPerSecond / 1_000_000;
  return `${mega < 10 ? mega.toFixed(1) : Math.round(mega)} Mbps`;
}

const CODECS: Partial<Record<string, string>> = {
  h264: 'H.264',
  avc: 'H.264',
  'video/avc': 'H.264',
  hevc: 'HEVC',
  h265: 'HEVC',
  'video/hevc': 'HEVC',
  av1: 'AV1',
  'video/av01': 'AV1',
  vp9: 'VP9',
  'video/x-vnd.on2.vp9': 'VP9',
  'video/dolby-vision': 'Dolby Vision',
  // As playlists name them, in front of their profile: "avc1.640029".
  avc1: 'H.264',
  hvc1: 'HEVC',
  hev1: 'HEVC',
  av01: 'AV1',
  vp09: 'VP9',
  dvh1: 'Dolby Vision',
};

const codecLabel = (codec: string): string =>
  CODECS[codec.toLowerCase().split('.')[0] ?? ''] ??
  CODECS[codec.toLowerCase()] ??
  codec.replace(/^video\//i, '').toUpperCase();

const RANGES: Partial<Record<string, string>> = {
  HDR10: 'HDR10',
  HDR10Plus: 'HDR10+',
  HLG: 'HLG',
  DOVI: 'Dolby Vision',
  DOVIWithHDR10: 'Dolby Vision · HDR10',
  DOVIWithHDR10Plus: 'Dolby Vision · HDR10+',
  DOVIWithHLG: 'Dolby Vision · HLG',
  DOVIWithSDR: 'Dolby Vision · SDR',
};

export const rangeLabel = (range: string | null | undefined): string | null => RANGES[range ?? ''] ?? null;

/** "1080p · 4.5 Mbps" */
export const videoSummary = ({ width, height, bitrate }: VideoInfo): string =>
  joined(resolutionLabel(width, height), bitrate && formatBitrate(bitrate));

/** "1920×1080 · HEVC · HDR10 · 23.976 fps" */
export const videoDetail = ({ width, height, codec, range, frameRate }: VideoInfo): string =>
  joined(
    `${width}×${height}`,
    codec && codecLabel(codec),
    rangeLabel(range),
    frameRate && `${Number(frameRate.toFixed(3))} fps`,
  );

/** The format of a song: "FLAC · 24/96", "MP3 · 320 kbps". */
export function formatLine(item: BaseItemDto): string | null {
  const { source, stream, containers } = songFile(item);
  const container = containers.includes('m4a') ? 'm4a' : containers[0];
  const codec = (stream?.Codec || container || '').toUpperCase();
  // The server's names tell more than people want to know: "wmav2", "pcm_s16le".
  const label = codec.replace(/^(WMA|PCM).*/, '$1');
  if (!label) return null;
  if (/FLAC|ALAC|WAV|PCM/.test(label) && stream?.BitDepth && stream.SampleRate)
    return `${label} · ${stream.BitDepth}/${Math.round(stream.SampleRate / 1000)}`;
  const bitrate = stream?.BitRate || source?.Bitrate;
  return bitrate ? `${label} · ${Math.round(bitrate / 1000)} kbps` : label;
}
