import type { BaseItemDto, MediaSourceInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { ticksToSeconds } from '@/api/ticks';
import { formatBytes } from '@/ui/format';
import { isContainer, mediaKindOf } from './items';

/** The greatest height that a download may have; 0 stands for the file as it is. */
export const DOWNLOAD_QUALITY_OPTIONS = [
  { value: 0, label: 'Original' },
  { value: 1080, label: '1080p' },
  { value: 720, label: '720p' },
  { value: 480, label: '480p' },
] as const;

export type QualityChoice = { value: number; label: string; detail: string | null; bytes: number | null };

/** Bit/s. */
export const AUDIO_BITRATE = 192_000;
const VIDEO_BITRATES: Record<number, number> = { 480: 1_500_000, 720: 4_000_000, 1080: 8_000_000 };

const transcodeBitrate = (quality: number): number => VIDEO_BITRATES[quality] ?? 20_000_000;

/** Never more than the film itself has. */
export const videoBitrateFor = (quality: number, { Bitrate }: MediaSourceInfo): number =>
  Math.min(transcodeBitrate(quality), Bitrate || Number.POSITIVE_INFINITY);

export const videoOf = (source: MediaSourceInfo | undefined) =>
  source?.MediaStreams?.find(({ Type }) => Type === 'Video');

/** What a conversion will take; null without a length. */
export function convertedBytes(videoBitrate: number, seconds: number): number | null {
  return seconds > 0 ? Math.round(((videoBitrate + AUDIO_BITRATE) * seconds) / 8) : null;
}

export function downloadQualityChoices(
  item: BaseItemDto,
  preferred: number,
): { choices: QualityChoice[]; selected: number } {
  const source = item.MediaSources?.[0];
  const height = videoOf(source)?.Height ?? 0;
  const seconds = source ? ticksToSeconds(source.RunTimeTicks || item.RunTimeTicks) : 0;
  const choices = DOWNLOAD_QUALITY_OPTIONS.flatMap(({ value, label }): QualityChoice[] => {
    if (value === 0) {
      const bytes = source?.Size || null;
      return [{ value, label, detail: bytes ? formatBytes(bytes) : null, bytes }];
    }
    if (height > 0 && value >= height) return [];
    const bytes = convertedBytes(videoBitrateFor(value, source ?? {}), seconds);
    return [{ value, label, detail: bytes === null ? null : `about ${formatBytes(bytes)}`, bytes }];
  });
  return { choices, selected: choices.some(({ value }) => value === preferred) ? preferred : 0 };
}

export const asksDownloadQuality = (item: BaseItemDto): boolean =>
  !isContainer(item) && mediaKindOf(item) === 'video' && downloadQualityChoices(item, 0).choices.length > 1;
