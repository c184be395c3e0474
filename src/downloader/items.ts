import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { isBookOfParts, SHOW_TYPES, SONG_TYPES, VIDEO_TYPES } from '@/api/itemTypes';
import { downloadsSupported } from '@/downloads/lookups';
import type { DownloadGroup, DownloadRecord } from '@/downloads/records';

// Which items can be downloaded, and where they stand among the others.

const CONTAINERS: readonly (string | undefined)[] = [...SHOW_TYPES, 'MusicAlbum', 'Playlist', 'Folder'];

export function mediaKindOf({ Type, MediaType }: BaseItemDto): DownloadRecord['kind'] | null {
  if (VIDEO_TYPES.includes(Type)) return 'video';
  if (SONG_TYPES.includes(Type)) return 'audio';
  return MediaType === 'Video' ? 'video' : MediaType === 'Audio' ? 'audio' : null;
}

export const isContainer = (item: BaseItemDto): boolean =>
  CONTAINERS.includes(item.Type) || isBookOfParts(item);

/** Could it be downloaded, where downloads are supported? */
export const isDownloadable = (item: BaseItemDto): boolean =>
  !!item.Id && (isContainer(item) || mediaKindOf(item) !== null);

export const canDownload = (item: BaseItemDto | null | undefined): boolean =>
  !!item && downloadsSupported && isDownloadable(item);

export function groupFor(item: BaseItemDto): DownloadGroup {
  const { Id, Name, Type, SeriesId, SeriesName, AlbumId, Album } = item;
  if (Type === 'Episode' && SeriesId) return { id: SeriesId, name: SeriesName || 'Show', type: 'Series' };
  if (SONG_TYPES.includes(Type) && AlbumId)
    return { id: AlbumId, name: Album || 'Album', type: 'MusicAlbum' };
  return { id: Id ?? '', name: Name || 'Item', type: 'Single' };
}

/** Season and episode, or disc and track. */
export const sortFor = ({ Type, ParentIndexNumber, IndexNumber }: BaseItemDto): number =>
  (ParentIndexNumber ?? 0) * (Type === 'Episode' ? 10_000 : 1000) + (IndexNumber ?? 0);
