import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';

// How what was found is put together.

const GROUPS = [
  { key: 'movies', title: 'Movies', types: ['Movie'] },
  { key: 'series', title: 'Shows', types: ['Series'] },
  { key: 'episodes', title: 'Episodes', types: ['Episode'] },
  { key: 'collections', title: 'Collections', types: ['BoxSet'] },
  { key: 'artists', title: 'Artists', types: ['MusicArtist'] },
  { key: 'albums', title: 'Albums', types: ['MusicAlbum'] },
  { key: 'songs', title: 'Songs', types: ['Audio', 'AudioBook'] },
  { key: 'playlists', title: 'Playlists', types: ['Playlist'] },
  { key: 'people', title: 'People', types: ['Person'] },
  { key: 'videos', title: 'Videos', types: ['Video', 'MusicVideo', 'Trailer'] },
  { key: 'other', title: 'Other', types: [] },
] as const satisfies readonly { key: string; title: string; types: readonly BaseItemKind[] }[];

type GroupKey = (typeof GROUPS)[number]['key'];

const groupOf = new Map<string | undefined, GroupKey>(
  GROUPS.flatMap(({ key, types }) => types.map((type) => [type, key] as const)),
);

export const SEARCH_FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'movies', label: 'Movies' },
  { value: 'shows', label: 'Shows' },
  { value: 'episodes', label: 'Episodes' },
  { value: 'videos', label: 'Videos' },
  { value: 'music', label: 'Music' },
  { value: 'people', label: 'People' },
] as const;

export type SearchFilter = (typeof SEARCH_FILTERS)[number]['value'];

const FILTER_GROUPS: Record<Exclude<SearchFilter, 'all'>, readonly GroupKey[]> = {
  movies: ['movies', 'collections'],
  shows: ['series'],
  episodes: ['episodes'],
  videos: ['videos'],
  music: ['artists', 'albums', 'songs', 'playlists'],
  people: ['people'],
};

/** Only films and shows are found by their genre. */
export const GENRE_SEARCH_FILTERS = SEARCH_FILTERS.slice(0, 3);

export type SearchSection = { key: GroupKey; title: string; items: BaseItemDto[] };

/** The kinds stand in a fixed order, what was found within them in the server's. Nothing shows twice. */
export function groupSearchResults(found: readonly BaseItemDto[]): SearchSection[] {
  const sections = GROUPS.map(({ key, title }): SearchSection => ({ key, title, items: [] }));
  const byKey = new Map(sections.map((section) => [section.key, section]));
  const seen = new Set<string>();
  for (const item of found) {
    if (item.Id && seen.has(item.Id)) continue;
    if (item.Id) seen.add(item.Id);
    byKey.get(groupOf.get(item.Type) ?? 'other')?.items.push(item);
  }
  return sections.filter(({ items }) => items.length > 0);
}

export const filterSections = (sections: readonly SearchSection[], filter: SearchFilter): SearchSection[] =>
  sections.filter(({ key }) => filter === 'all' || FILTER_GROUPS[filter].includes(key));

/** What a filter lets through; undefined without one. */
export const kindsOf = (filter: SearchFilter): BaseItemKind[] | undefined =>
  filter === 'all'
    ? undefined
    : GROUPS.filter(({ key }) => FILTER_GROUPS[filter].includes(key)).flatMap(({ types }) => types);

export type SearchFacts = {
  /** Something is being looked for. */
  active: boolean;
  /** Only on this device. */
  localOnly: boolean;
  /** No answer yet. */
  pending: boolean;
  /** The answer is that of the text before. */
  placeholder: boolean;
  failed: boolean;
  hasData: boolean;
  /** How many there are to show. */
  sections: number;
};

export function searchBody({
  active,
  localOnly,
  pending,
  placeholder,
  failed,
  hasData,
  sections,
}: SearchFacts): 'idle' | 'loading' | 'results' | 'empty' | 'error' {
  if (!active) return 'idle';
  if (!localOnly && (pending || (placeholder && !sections))) return 'loading';
  if (!localOnly && failed && !hasData) return 'error';
  return sections ? 'results' : 'empty';
}

const KEPT = 10;

/** The newest first. What the new text only goes on writing makes way for it. */
export function pushRecentSearch(terms: readonly string[], text: string): string[] {
  const term = text.trim();
  if (!term) return [...terms];
  const others = terms.filter((old) => !term.toLowerCase().startsWith(old.toLowerCase()));
  return [term, ...others].slice(0, KEPT);
}
