import { keep, kept } from '@/settings/keep';
import { touchRecent } from './rules';

/** One list for the device: the ids of other accounts are skipped where it is shown. */
const KEY = 'playlists.recent';

const readIds = (stored: unknown): string[] =>
  Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];

export const recentPlaylistIds = (): string[] => kept(KEY, readIds);

export const noteRecentPlaylist = (id: string): void => keep(KEY, touchRecent(recentPlaylistIds(), id));

export const forgetRecentPlaylist = (id: string): void =>
  keep(
    KEY,
    recentPlaylistIds().filter((other) => other !== id),
  );
