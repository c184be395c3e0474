import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { errorText } from '@/accounts/errors';
import type { ApiAccess } from '@/accounts/session';
import { isAudioItem } from '@/api/itemTypes';
import { getPlaylistEntries } from '@/api/playlists';
import { downloadedChildren } from '@/downloads/shelf';
import { serverOrLocal } from '@/net/reachability';
import { player } from '@/playback/player';
import { toastWarning } from '@/ui/toast';

/** One video makes it a playlist of videos. An empty one is what the server calls it. */
export const isMusicPlaylist = (playlist: BaseItemDto, entries: readonly BaseItemDto[]): boolean =>
  entries.length ? entries.every(isAudioItem) : playlist.MediaType !== 'Video';

/** Plays from one entry on. */
export function playEntries(playlist: BaseItemDto, entries: BaseItemDto[], index = 0): void {
  const item = entries[index];
  if (!item) return;
  player.play(
    isMusicPlaylist(playlist, entries)
      ? { item, list: entries, index, context: playlist }
      : { item, queue: entries.slice(index + 1) },
  );
}

/** Plays an item of which only the tile is known. */
export async function playItem(item: BaseItemDto, { api, userId }: ApiAccess): Promise<void> {
  // Both players find the titles of a container themselves, but not the videos of a playlist.
  if (item.Type !== 'Playlist' || isAudioItem(item)) return player.play({ item });
  try {
    const entries = await serverOrLocal(
      () => getPlaylistEntries(api, userId, item.Id ?? ''),
      () => downloadedChildren(item.Id),
    );
    if (entries.length) playEntries(item, entries);
    else toastWarning('This playlist is empty');
  } catch (error) {
    toastWarning(errorText(error));
  }
}
