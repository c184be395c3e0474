import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiAccess } from '@/accounts/session';
import { getItem } from '@/api/browse';
import { isBookOfParts, SHOW_TYPES } from '@/api/itemTypes';
import { resolvePlayable } from '@/api/playback';
import { getPlaylistEntries } from '@/api/playlists';
import { getAudioTracks } from '@/api/songs';
import { secondsToTicks } from '@/api/ticks';
import { placeInBook } from '@/audio/places';
import { inGroupPlay } from '@/playback/groupGates';
import { activePlayback } from '@/playback/player';
import { playerState } from '@/playback/store';
import { videoReports } from '@/video/snapshot';

const RESUMES: readonly (string | undefined)[] = ['Movie', 'Episode', 'Video', 'AudioBook'];

/** Where a title was left, maybe on this device a moment ago, or is here right now; nothing for its beginning. */
export function startTicksFor(item: BaseItemDto): number | undefined {
  if (!RESUMES.includes(item.Type)) return;
  const { now, playing, position } = playerState();
  if (playing && now?.item.Id === item.Id) return secondsToTicks(position) || undefined;
  return (videoReports.placeIn(item) ?? item.UserData?.PlaybackPositionTicks) || undefined;
}

/** What was sent elsewhere has left this device: it would be heard twice, and the place here would replace the one there. */
export function leaveHere(sentIds: readonly string[]): void {
  const { now } = playerState();
  const ids = [now?.item.Id, now?.film?.files[0]?.Id, now?.item.AlbumId];
  if (inGroupPlay() || !ids.some((id) => id && sentIds.includes(id))) return;
  // A song has no place that could be lost, and its list may be wanted here again.
  if (now?.item.Type === 'Audio') activePlayback.pause();
  else void activePlayback.stopAndClose();
}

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
  if (item.Type === 'MusicArtist') return getAudioTracks(api, userId, item);
  // The page may be older than what was watched since, here or elsewhere.
  return [RESUMES.includes(item.Type) ? await getItem(api, userId, item.Id ?? '') : item];
}
