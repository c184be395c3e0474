import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

// What the server's types of items are, for lists of what can be done with them.

type Types = readonly (string | undefined)[];

export const VIDEO_TYPES: Types = ['Movie', 'Episode', 'Video', 'MusicVideo'];
export const SONG_TYPES: Types = ['Audio', 'AudioBook'];
/** What holds songs. */
export const MUSIC_TYPES: Types = ['MusicAlbum', 'MusicArtist', 'MusicGenre'];
/** What holds films or episodes. */
export const SHOW_TYPES: Types = ['Series', 'Season', 'BoxSet'];

/** A book whose files share their folder with other books: its first file stands for it. */
export const isBookByFile = ({ Type, IsFolder, PartCount }: BaseItemDto): boolean =>
  Type === 'AudioBook' && !IsFolder && (PartCount ?? 0) > 1;
/** An audiobook of several files holds them as an album holds its songs. */
export const isBookOfParts = (item: BaseItemDto): boolean =>
  (item.Type === 'AudioBook' && !!item.IsFolder) || isBookByFile(item);
export const isSong = (item: BaseItemDto): boolean =>
  (item.MediaType === 'Audio' || SONG_TYPES.includes(item.Type)) && !isBookOfParts(item);
/** A song, or what holds songs. */
export const isAudioItem = (item: BaseItemDto): boolean =>
  isSong(item) || isBookOfParts(item) || MUSIC_TYPES.includes(item.Type);
