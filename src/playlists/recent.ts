import { readJson, writeJson } from '@/accounts/stores';
import { touchRecent } from './rules';

/** One list for the device: the ids of other accounts are skipped where it is shown. */
const KEY = 'playlists.recent';

export function recentPlaylistIds(): string[] {
  const stored = readJson<unknown>(KEY, []);
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : [];
}

export const noteRecentPlaylist = (id: string): void => writeJson(KEY, touchRecent(recentPlaylistIds(), id));

export const forgetRecentPlaylist = (id: string): void =>
  writeJson(
    KEY,
    recentPlaylistIds().filter((other) => other !== id),
  );
