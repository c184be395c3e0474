import type { PlainTileData } from '@/browse/plainTile';
import type { ExtensionEntry, MediaRef } from '@/extensions/entries';
import { features } from '@/theme/flags';

// What an entry of an extension stands for, wherever it shows.

export type EntryTapTarget =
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
