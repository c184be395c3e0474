import type { ItemSortBy } from '@jellyfin/sdk/lib/generated-client/models';
import type { MusicTabKind } from '@/api/music';
import type { ChoiceOption } from '@/ui/optionSheet';
import type { PagerTab } from '@/ui/tabPager';

/** A library of songs, or one of audiobooks. */
export type MusicKind = 'music' | 'books';

export type MusicTab = PagerTab & { key: MusicTabKind | 'home' | 'downloaded' };

export const TABS: Record<MusicKind, readonly MusicTab[]> = {
  music: [
    { key: 'home', title: 'Home' },
    { key: 'liked', title: 'Liked Songs' },
    { key: 'albums', title: 'Albums' },
    { key: 'artists', title: 'Artists' },
    { key: 'playlists', title: 'Playlists' },
    { key: 'songs', title: 'Songs' },
    { key: 'genres', title: 'Genres' },
    { key: 'downloaded', title: 'Downloaded' },
  ],
  books: [
    { key: 'audiobooks', title: 'Audiobooks' },
    { key: 'authors', title: 'Authors' },
  ],
};

type Sorts = readonly ChoiceOption<ItemSortBy>[];

const NAME: Sorts = [{ value: 'SortName', label: 'Name' }];
const ADDED: Sorts = [{ value: 'DateCreated', label: 'Date added' }];
const PLAYED: Sorts = [{ value: 'DatePlayed', label: 'Recently played' }];
const RANDOM: Sorts = [{ value: 'Random', label: 'Random' }];
const OFTEN: Sorts = [{ value: 'PlayCount', label: 'Play count' }, ...RANDOM];
const OF_SONGS: Sorts = [
  { value: 'Album', label: 'Album' },
  { value: 'Artist', label: 'Artist' },
];

export const SORTS: Record<MusicTabKind, Sorts> = {
  liked: [...ADDED, ...NAME, ...OF_SONGS, ...PLAYED, ...OFTEN],
  albums: [
    ...NAME,
    { value: 'AlbumArtist', label: 'Artist' },
    { value: 'ProductionYear', label: 'Year' },
    // The server doesn't know when or how often an album was played.
    ...ADDED,
    ...RANDOM,
  ],
  artists: [...NAME, ...ADDED],
  playlists: [...NAME, ...ADDED],
  songs: [...NAME, ...OF_SONGS, ...ADDED, ...PLAYED, ...OFTEN],
  genres: NAME,
  audiobooks: [...NAME, ...ADDED, ...PLAYED],
  authors: NAME,
};

export const EMPTY_TITLES: Record<MusicTabKind, string> = {
  liked: 'No liked songs yet',
  albums: 'No albums',
  artists: 'No artists',
  playlists: 'No playlists yet',
  songs: 'No songs',
  genres: 'No genres',
  audiobooks: 'No audiobooks',
  authors: 'No authors',
};
