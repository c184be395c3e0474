import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { DownloadGroup, DownloadRecord } from './records';

// Which items can be downloaded, and where they stand among the others.

type Types = readonly (string | undefined)[];
const VIDEOS: Types = ['Movie', 'Episode', 'Video', 'MusicVideo'];
const SONGS: Types = ['Audio', 'AudioBook'];
const CONTAINERS: Types = ['MusicAlbum', 'Playlist', 'Season', 'Series', 'BoxSet', 'Folder'];

export function mediaKindOf({ Type, MediaType }: BaseItemDto): DownloadRecord['kind'] | null {
  if (VIDEOS.includes(Type)) return 'video';
  if (SONGS.includes(Type)) return 'audio';
  return MediaType === 'Video' ? 'video' : MediaType === 'Audio' ? 'audio' : null;
}

export const isContainer = ({ Type }: BaseItemDto): boolean => CONTAINERS.includes(Type);

/** Could it be downloaded, where downloads are supported? */
export const isDownloadable = (item: BaseItemDto): boolean =>
  !!item.Id && (isContainer(item) || mediaKindOf(item) !== null);

export function groupFor(item: BaseItemDto): DownloadGroup {
  const { Id, Name, Type, SeriesId, SeriesName, AlbumId, Album } = item;
  if (Type === 'Episode' && SeriesId) return { id: SeriesId, name: SeriesName || 'Show', type: 'Series' };
  if (SONGS.includes(Type) && AlbumId) return { id: AlbumId, name: Album || 'Album', type: 'MusicAlbum' };
  return { id: Id ?? '', name: Name || 'Item', type: 'Single' };
}

/** Season and episode, or disc and track. */
export const sortFor = ({ Type, ParentIndexNumber, IndexNumber }: BaseItemDto): number =>
  (ParentIndexNumber ?? 0) * (Type === 'Episode' ? 10_000 : 1000) + (IndexNumber ?? 0);
