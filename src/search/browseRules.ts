import type { BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import type { BrowseQuery } from '@/api/search';
import type { BrowseRow } from '@/api/searchHooks';

// What there is to look through before anything is typed.

export const BROWSE_FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'movies', label: 'Movies' },
  { value: 'shows', label: 'Shows' },
  { value: 'videos', label: 'Videos' },
  { value: 'music', label: 'Music' },
] as const;

export type BrowseKind = (typeof BROWSE_FILTERS)[number]['value'];

/** A filter that only makes sense for a search leaves everything to look through. */
export const browseKindOf = (filter: string): BrowseKind =>
  BROWSE_FILTERS.find(({ value }) => value === filter)?.value ?? 'all';

type BrowseSort = 'random' | 'rating' | 'added';

const SORTS: Record<BrowseSort, Pick<BrowseQuery, 'sortBy' | 'sortOrder'>> = {
  random: { sortBy: ['Random'], sortOrder: ['Ascending'] },
  rating: { sortBy: ['CommunityRating', 'SortName'], sortOrder: ['Descending', 'Ascending'] },
  added: { sortBy: ['DateCreated', 'SortName'], sortOrder: ['Descending', 'Ascending'] },
};

type Spec = [key: string, title: string, types: BaseItemKind[], sort: BrowseSort];

const ROWS: Record<BrowseKind, readonly Spec[]> = {
  all: [
    ['movies', 'Movies for you', ['Movie'], 'random'],
    ['shows', 'Shows for you', ['Series'], 'random'],
    ['videos', 'Recently added videos', ['Video', 'MusicVideo'], 'added'],
    ['albums', 'Albums for you', ['MusicAlbum'], 'random'],
  ],
  movies: [
    ['movies-top', 'Top rated movies', ['Movie'], 'rating'],
    ['movies-new', 'Recently added movies', ['Movie'], 'added'],
    ['movies-pick', 'Movies for you', ['Movie'], 'random'],
  ],
  shows: [
    ['shows-top', 'Top rated shows', ['Series'], 'rating'],
    ['shows-new', 'Recently added shows', ['Series'], 'added'],
    ['shows-pick', 'Shows for you', ['Series'], 'random'],
  ],
  videos: [
    ['videos-new', 'Recently added videos', ['Video'], 'added'],
    ['music-videos', 'Music videos', ['MusicVideo'], 'added'],
  ],
  music: [
    ['albums-new', 'Recently added albums', ['MusicAlbum'], 'added'],
    ['albums-pick', 'Albums for you', ['MusicAlbum'], 'random'],
    ['playlists', 'Playlists', ['Playlist'], 'added'],
  ],
};

/** The rows of a kind, as the server is asked for them. */
export const browseQueries = (kind: BrowseKind): BrowseRow[] =>
  ROWS[kind].map(([key, title, types, sort]) => ({
    key,
    title,
    query: { types, limit: kind === 'all' ? 24 : 40, ...SORTS[sort] },
  }));

export const BROWSE_EMPTY_TEXTS: Record<BrowseKind, string> = {
  all: 'Your libraries have nothing to list yet.',
  movies: 'No movies in your libraries yet.',
  shows: 'No shows in your libraries yet.',
  videos: 'No videos in your libraries yet.',
  music: 'No music in your libraries yet.',
};
