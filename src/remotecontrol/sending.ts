import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiAccess } from '@/accounts/session';
import { isBookOfParts, SHOW_TYPES } from '@/api/itemTypes';
import { resolvePlayable } from '@/api/playback';
import { getPlaylistEntries } from '@/api/playlists';
import { getAudioTracks } from '@/api/songs';
import { placeInBook } from '@/audio/places';

const RESUMES: readonly (string | undefined)[] = ['Movie', 'Episode', 'Video', 'AudioBook'];

/** Where a title was left; nothing for its beginning. */
export const startTicksFor = ({ Type, UserData }: BaseItemDto): number | undefined =>
  (RESUMES.includes(Type) && UserData?.PlaybackPositionTicks) || undefined;

/**
 * What is sent in an item's place, the first with the position that counts. The server would unfold a container by name:
 * a series from its specials on, a playlist out of order.
 */
export async function whatToSend(item: BaseItemDto, { api, userId }: ApiAccess): Promise<BaseItemDto[]> {
  if (SHOW_TYPES.includes(item.Type)) {
    // The server adds the episodes that follow.
    const playable = await resolvePlayable(api, userId, item);
    return playable ? [playable] : [];
  }
  if (isBookOfParts(item)) {
    const files = await getAudioTracks(api, userId, item);
    return files.slice(placeInBook(files));
  }
  if (item.Type === 'Playlist') return getPlaylistEntries(api, userId, item.Id ?? '');
  return item.Type === 'MusicArtist' ? getAudioTracks(api, userId, item) : [item];
}
