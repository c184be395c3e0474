import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';

type Library = Pick<BaseItemDto, 'CollectionType' | 'Type'>;

/** The item types that the grid of each kind of library lists. */
const GRID_TYPES = {
  movies: ['Movie'],
  tvshows: ['Series'],
  boxsets: ['BoxSet'],
  playlists: ['Playlist'],
  music: ['MusicAlbum'],
  mixed: ['Movie', 'Series'],
  other: ['Movie', 'Series', 'Video', 'MusicVideo', 'BoxSet', 'PhotoAlbum'],
} satisfies Record<string, BaseItemKind[]>;

export type LibraryKind = keyof typeof GRID_TYPES;

const isKind = (text: string): text is LibraryKind => Object.hasOwn(GRID_TYPES, text);

export function libraryKind({ CollectionType: type }: Library): LibraryKind {
  if (!type) return 'mixed';
  return isKind(type) ? type : 'other';
}

export const gridItemTypes = (kind: LibraryKind): BaseItemKind[] => GRID_TYPES[kind];

/** The server's own live TV, channels and folders have no pages here. */
export const isSupportedView = ({ CollectionType, Type }: Library): boolean =>
  CollectionType !== 'livetv' && CollectionType !== 'folders' && Type !== 'Channel';

/** Opens in the music browser instead of the grid. */
export const isAudioView = ({ CollectionType }: Library): boolean =>
  CollectionType === 'music' || CollectionType === 'books';

export const audioLibraryKind = ({ CollectionType }: Library): 'music' | 'books' =>
  CollectionType === 'books' ? 'books' : 'music';
