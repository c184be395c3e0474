import type { ItemSortBy } from '@jellyfin/sdk/lib/generated-client/models';
import { useState } from 'react';
import { DEFAULT_MUSIC_OPTIONS, type MusicOptions, type MusicTabKind } from '@/api/music';
import { keep, kept } from '@/settings/keep';

const NEWEST_FIRST: readonly ItemSortBy[] = ['DateCreated', 'DatePlayed', 'PlayCount'];

/** What comes with the choice of a sort: the latest and the most first, names from the beginning. */
export const sortedBy = (sortBy: ItemSortBy): Pick<MusicOptions, 'sortBy' | 'sortOrder'> => ({
  sortBy,
  sortOrder: NEWEST_FIRST.includes(sortBy) ? 'Descending' : 'Ascending',
});

/** What was stored, with the tab's defaults for whatever is missing or damaged. */
export function readOptions(tab: MusicTabKind, stored: unknown): MusicOptions {
  const usual = { ...DEFAULT_MUSIC_OPTIONS, ...(tab === 'liked' && sortedBy('DateCreated')) };
  const { sortBy, sortOrder, favorites } = (stored ?? {}) as Partial<Record<keyof MusicOptions, unknown>>;
  return {
    sortBy: sortBy && typeof sortBy === 'string' ? (sortBy as ItemSortBy) : usual.sortBy,
    sortOrder: sortOrder === 'Ascending' || sortOrder === 'Descending' ? sortOrder : usual.sortOrder,
    favorites: typeof favorites === 'boolean' ? favorites : usual.favorites,
  };
}

/** How the user wants one page of one library sorted, kept from visit to visit. */
export function useMusicOptions(libraryId: string, tab: MusicTabKind) {
  const key = `music.options.${libraryId}.${tab}`;
  const [options, setOptions] = useState(() => kept(key, (stored) => readOptions(tab, stored)));
  const change = (patch: Partial<MusicOptions>) => {
    const next = { ...options, ...patch };
    setOptions(next);
    keep(key, next);
  };
  return [options, change] as const;
}
