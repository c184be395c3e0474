import type { BaseItemDto, DeviceProfile, MediaSourceInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { pathId } from '@/accounts/client';
import { ticksToSeconds } from '@/api/ticks';
import type { DownloadRecord, SavedSubtitle } from '@/downloads/records';
import { predictPlayMethod, universalAudioUrl } from '@/playback/songStream';
import { queryOf, type StreamServer, streamAddress } from '@/playback/streamAddress';
import { transcodeTarget } from '@/playback/streamPlan';
import { AUDIO_BITRATE, convertedBytes, videoBitrateFor, videoOf } from './quality';

/** How a download is fetched. */
export type DownloadPlan = {
  url: string;
  method: DownloadRecord['method'];
  /** The name inside the download's folder. */
  file: string;
  mediaSourceId: string;
  expectedBytes: number | null;
};

const SONG_BITRATE = 320_000;
const MAX_SONG_BITRATE = 200_000_000;

export function extensionOf(container: string | null | undefined, otherwise: string): string {
  const first = (container ?? '').split(',')[0]?.trim().toLowerCase() ?? '';
  if (!/^[a-z0-9]{2,5}$/.test(first)) return otherwise;
  return first === 'mpeg' ? 'mpg' : first;
}

type VideoOptions = {
  playSessionId?: string | null;
  runTimeTicks?: number | null;
  audioIndex?: number | null;
};

export function videoPlan(
  server: StreamServer,
  itemId: string,
  source: MediaSourceInfo,
  quality: number,
  options: VideoOptions = {},
): DownloadPlan {
  const mediaSourceId = source.Id || itemId;
  const height = videoOf(source)?.Height ?? 0;
  const path = `/Videos/${pathId(itemId)}/stream`;
  if (source.SupportsDirectPlay && (quality === 0 || (height > 0 && height <= quality))) {
    const extension = extensionOf(source.Container, 'mp4');
    const { deviceId } = server;
    const query = queryOf({ static: 'true', mediaSourceId, deviceId, Tag: source.ETag });
    return {
      url: streamAddress(server, `${path}.${extension}?${query}`),
      method: 'original',
      file: `media.${extension}`,
      mediaSourceId,
      expectedBytes: source.Size ?? null,
    };
  }
  const { query, bitrate } = conversion(server, mediaSourceId, source, quality, options);
  return {
    url: streamAddress(server, `${path}.mp4?${queryOf(query)}`),
    method: 'transcode',
    file: 'media.mp4',
    mediaSourceId,
    expectedBytes: convertedBytes(bitrate, ticksToSeconds(options.runTimeTicks)),
  };
}

const smaller = (...sizes: (number | null)[]) => {
  const known = sizes.filter((size) => size !== null && size > 0) as number[];
  return known.length ? String(Math.min(...known)) : null;
};

/** The server obeys a height only together with a width. */
function widthFor(quality: number, source: MediaSourceInfo): number | null {
  const { Width, Height } = videoOf(source) ?? {};
  return quality > 0 ? 2 * Math.round((quality * (Width && Height ? Width / Height : 16 / 9)) / 2) : null;
}

function conversion(
  { deviceId }: StreamServer,
  mediaSourceId: string,
  source: MediaSourceInfo,
  quality: number,
  { playSessionId, audioIndex }: VideoOptions,
) {
  const target = transcodeTarget(source.TranscodingUrl ?? '');
  /** The device can't show this picture. Unless told otherwise, the server hands every H.264 picture on as it is. */
  const isPictureAtFault = target.reasons.some(
    (it) => it.includes('Video') || it === 'RefFramesNotSupported',
  );
  const codec = videoOf(source)?.Codec?.toLowerCase();
  const copied = !isPictureAtFault && codec && codec !== 'h264' ? `${codec},` : '';
  const keepsRate = !isPictureAtFault && quality === 0 && source.Bitrate;
  const bitrate = keepsRate || videoBitrateFor(quality, source);
  const query = {
    static: 'false',
    mediaSourceId,
    deviceId,
    playSessionId,
    container: 'mp4',
    videoCodec: `${copied}h264`,
    audioCodec: 'aac',
    maxAudioChannels: '2',
    audioBitRate: String(AUDIO_BITRATE),
    videoBitRate: String(bitrate),
    maxWidth: smaller(widthFor(quality, source), isPictureAtFault ? target.maxWidth : null),
    maxHeight: smaller(quality, isPictureAtFault ? target.maxHeight : null),
    audioStreamIndex: audioIndex == null ? null : String(audioIndex),
    subtitleMethod: 'External',
    copyTimestamps: 'false',
    enableAutoStreamCopy: 'true',
    ...(isPictureAtFault && { allowVideoStreamCopy: 'false', deInterlace: 'true' }),
  };
  return { query, bitrate };
}

export function audioPlan(
  server: StreamServer,
  item: BaseItemDto,
  profile: DeviceProfile,
  { userId, playSessionId, mayConvert }: { userId: string; playSessionId: string; mayConvert: boolean },
): DownloadPlan {
  const itemId = item.Id ?? '';
  const source = item.MediaSources?.[0];
  const maxBitrate = profile.MaxStreamingBitrate ?? MAX_SONG_BITRATE;
  // Without that right the server sends the file, whatever the device makes of it.
  const isOriginal = !mayConvert || predictPlayMethod(item, profile, maxBitrate) === 'DirectPlay';
  const converted = profile.TranscodingProfiles?.find(({ Type }) => Type === 'Audio')?.Container;
  const seconds = ticksToSeconds(item.RunTimeTicks);
  const extension = isOriginal
    ? extensionOf(source?.Container || item.Container, 'mp3')
    : extensionOf(converted, 'mp3');
  return {
    url: universalAudioUrl(server, itemId, profile, { userId, maxBitrate, playSessionId }),
    method: isOriginal ? 'original' : 'transcode',
    file: `media.${extension}`,
    mediaSourceId: source?.Id || itemId,
    expectedBytes: isOriginal
      ? (source?.Size ?? null)
      : seconds > 0
        ? Math.round((SONG_BITRATE * seconds) / 8)
        : null,
  };
}

/** The text subtitles of a film, as they are saved beside it. */
export function savedSubtitles({ MediaStreams }: MediaSourceInfo): SavedSubtitle[] {
  return (MediaStreams ?? []).flatMap((stream) => {
    const { Index: index, Type, IsTextSubtitleStream } = stream;
    if (Type !== 'Subtitle' || typeof index !== 'number' || IsTextSubtitleStream === false) return [];
    return [
      {
        index,
        label: stream.DisplayTitle || stream.Title || stream.Language || `Subtitle ${index + 1}`,
        language: stream.Language ?? null,
        isDefault: !!stream.IsDefault,
        isForced: !!stream.IsForced,
        file: `subtitle-${index}.vtt`,
      },
    ];
  });
}

export type SubtitleFile = SavedSubtitle & { url: string };

export function subtitleFiles(server: StreamServer, itemId: string, source: MediaSourceInfo): SubtitleFile[] {
  const path = `/Videos/${pathId(itemId)}/${pathId(source.Id || itemId)}/Subtitles`;
  return savedSubtitles(source).map((subtitle) => ({
    ...subtitle,
    url: streamAddress(server, `${path}/${subtitle.index}/0/Stream.vtt`),
  }));
}

/** Can the bytes of an earlier try be part of this one? Conversions are never the same twice. */
export const canResume = (record: DownloadRecord, plan: DownloadPlan): boolean =>
  record.method === 'original' && plan.method === 'original' && record.mediaFile === plan.file;

/** Of a file that bears its real name. A list of its samples may have been added since. */
export const isWholeFile = (size: number, { bytesTotal }: DownloadRecord): boolean =>
  size > 0 && !!bytesTotal && size >= bytesTotal;
