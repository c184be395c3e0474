import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiAccess } from '@/accounts/session';
import { isAudioItem } from '@/api/itemTypes';
import { getPlaylistEntries } from '@/api/playlists';
import { player } from '@/playback/player';
import { toast } from '@/ui/toast';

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

/** Plays a playlist of which only the tile is known. */
export async function playPlaylist(playlist: BaseItemDto, { api, userId }: ApiAccess): Promise<void> {
  // The music player finds the songs of a container itself; the video player knows single titles only.
  if (isAudioItem(playlist)) return player.play({ item: playlist });
  const entries = await getPlaylistEntries(api, userId, playlist.Id ?? '');
  if (entries.length) playEntries(playlist, entries);
  else toast('This playlist is empty', { icon: 'exclamationmark.triangle' });
}
