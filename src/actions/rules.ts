import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { MUSIC_TYPES, SHOW_TYPES, SONG_TYPES, VIDEO_TYPES } from '@/api/itemTypes';
import type { DownloadStatus } from '@/downloads/status';
import { isEmptyPlaylist } from '@/playlists/rules';

type Types = readonly (string | undefined)[];

const PLAYABLE: Types = [...VIDEO_TYPES, ...SONG_TYPES, ...MUSIC_TYPES, ...SHOW_TYPES, 'Playlist'];
const QUEUED: Types = [...SONG_TYPES, ...MUSIC_TYPES];
const MIXED: Types = ['Audio', ...MUSIC_TYPES];
const PLAYED: Types = [...VIDEO_TYPES, ...SHOW_TYPES, 'AudioBook'];
const MUSIC: Types = ['Audio', 'MusicVideo', ...MUSIC_TYPES];

const among = (types: Types, { Type, MediaType }: BaseItemDto) =>
  Type === 'Playlist' ? MediaType === 'Audio' : types.includes(Type);

export const canPlay = (item: BaseItemDto): boolean => PLAYABLE.includes(item.Type) && !isEmptyPlaylist(item);
export const canMarkPlayed = ({ Type }: BaseItemDto): boolean => PLAYED.includes(Type);
export const isQueueItem = (item: BaseItemDto): boolean => among(QUEUED, item) && !isEmptyPlaylist(item);
export const isMixItem = (item: BaseItemDto): boolean => among(MIXED, item);
const isMusicItem = (item: BaseItemDto): boolean => among(MUSIC, item);

/** Music is liked; anything else is a favourite. */
export function likeActionTitle(item: BaseItemDto, like: boolean): string {
  if (isMusicItem(item)) return like ? 'Like' : 'Unlike';
  return like ? 'Add to favourites' : 'Remove from favourites';
}

export function likeDoneText(item: BaseItemDto, like: boolean): string {
  if (isMusicItem(item)) return like ? 'Liked' : 'Removed from Liked';
  return like ? 'Added to favourites' : 'Removed from favourites';
}

export function youtubeLink({ ProviderIds }: BaseItemDto): string | null {
  const id = Object.entries(ProviderIds ?? {}).find(
    ([provider, value]) => provider.toLowerCase() === 'youtube' && /^[\w-]{11}$/.test(value ?? ''),
  )?.[1];
  return id ? `https://www.youtube.com/watch?v=${id}` : null;
}

export function downloadingTitle({ state, missing, progress = 0 }: DownloadStatus): string {
  const percent = `${Math.round(progress * 100)}%`;
  switch (state) {
    case 'none':
    case 'completed':
      return 'Downloading';
    case 'failed':
      return missing ? 'Download again' : 'Download failed, see Downloads';
    case 'paused':
      return `Download paused at ${percent}`;
    default:
      return `Downloading ${percent}`;
  }
}
