import type { DownloadStatus } from '@/downloads/status';
import { counted } from '@/ui/format';
import type { IconName } from '@/ui/icon';

/** How many members of a downloaded album, season or the like there are. */
export type GroupCounts = { done: number; total: number };

export type DownloadButtonView = {
  icon: IconName;
  label: string;
  a11y: string;
  tint: 'accent' | 'danger' | null;
  ring?: number;
};

const WORDS = { paused: 'Download paused', queued: 'Waiting to download', downloading: 'Downloading' };

export function downloadButtonView(
  { state, missing, progress = 0 }: DownloadStatus,
  counts: GroupCounts | null,
): DownloadButtonView {
  const icon = 'arrow.down.circle';
  if (state === 'none') return { icon, label: 'Download', a11y: 'Download', tint: null };
  if (state === 'completed') {
    const group = counts ? `, ${counted(counts.total, 'item')}` : '';
    return {
      icon: 'arrow.down.circle.fill',
      label: 'Downloaded',
      a11y: `Downloaded${group}. Remove the download`,
      tint: 'accent',
    };
  }
  if (state === 'failed' && missing) {
    const a11y = 'The downloaded file is missing. Download it again';
    return { icon, label: 'Download again', a11y, tint: 'danger' };
  }
  const done = counts && `${counts.done} of ${counts.total}`;
  if (state === 'failed')
    return {
      icon: 'exclamationmark.triangle',
      label: 'Failed',
      a11y: `Download failed${done ? `, ${done} downloaded` : ''}. Open Downloads`,
      tint: 'danger',
    };
  const percent = Math.round(progress * 100);
  return {
    icon,
    label: state === 'paused' ? 'Paused' : (done ?? `${percent}%`),
    a11y: `${WORDS[state]}, ${done ? `${done} downloaded` : `${percent} percent`}. Open Downloads`,
    tint: null,
    ring: progress,
  };
}
