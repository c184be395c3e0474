import type { PlainTileData } from '@/browse/plainTile';
import type { ExtensionEntry, MediaRef } from '@/extensions/entries';
import { hasGrant } from '@/extensions/permissions';
import type { InstalledExtension } from '@/extensions/records';
import { features } from '@/theme/flags';
import type { IconName } from '@/ui/icon';
import { hasProgress } from './pages/rules';

// What an entry of an extension stands for, wherever it shows.

type EntryTapTarget =
  | { kind: 'item'; itemId: string }
  | { kind: 'detail'; url: string }
  | { kind: 'media'; media: MediaRef }
  | { kind: 'panel'; panel: string }
  | { kind: 'link'; url: string }
  | { kind: 'no-panel' };

/** What a tap does; null for an entry that only tells something. */
export function entryTap(
  { itemId, detail, media, panel, link }: ExtensionEntry,
  { hasItem, panels = features.extensionPanels }: { hasItem: boolean; panels?: boolean },
): EntryTapTarget | null {
  if (itemId && hasItem) return { kind: 'item', itemId };
  if (detail) return { kind: 'detail', url: detail };
  if (media?.playback) return { kind: 'media', media };
  if (panel && panels) return { kind: 'panel', panel };
  if (link) return { kind: 'link', url: link };
  return panel ? { kind: 'no-panel' } : null;
}

/** In seconds; none for what is live. */
function entryLength({ badge, media }: ExtensionEntry): number | null {
  const { duration = 0 } = media ?? {};
  return badge?.trim().toUpperCase() !== 'LIVE' && duration >= 1 ? duration : null;
}

export const tileOfEntry = (entry: ExtensionEntry): PlainTileData => ({
  key: entry.key,
  id: entry.id ?? entry.key,
  kind: entry.media?.kind ?? 'video',
  title: entry.title ?? '',
  subtitle: entry.subtitle ?? null,
  poster: entry.imageUrl ?? null,
  progress: entry.progress ?? null,
  badge: entry.badge ?? null,
  duration: entryLength(entry),
});

export const canDownload = (ext: InstalledExtension, downloadsFeature: boolean): boolean =>
  downloadsFeature && hasGrant(ext, 'downloads');

export type EntryMenuRow = {
  id: 'play' | 'play-start' | 'open' | 'download' | 'share';
  label: string;
  icon: IconName;
};

/** What can be done with an entry besides a tap; nothing with one that has nothing to play. */
export function entryMenu(
  entry: ExtensionEntry,
  may: { canDownload: boolean; canShare: boolean },
): EntryMenuRow[] {
  const { media, detail, shareUrl } = entry;
  if (!media) return [];
  const rows: (EntryMenuRow | false)[] = [
    !!media.playback && { id: 'play', label: 'Play', icon: 'play.fill' },
    !!media.playback &&
      hasProgress(entry) && {
        id: 'play-start',
        label: 'Play from the beginning',
        icon: 'arrow.counterclockwise',
      },
    !!detail && { id: 'open', label: 'Open', icon: 'info.circle' },
    !!media.download && may.canDownload && { id: 'download', label: 'Download', icon: 'arrow.down.circle' },
    !!shareUrl && may.canShare && { id: 'share', label: 'Share link', icon: 'square.and.arrow.up' },
  ];
  return rows.filter((row) => row !== false);
}
