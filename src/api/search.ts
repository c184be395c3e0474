import type {
  BaseItemDto,
  BaseItemKind,
  ItemSortBy,
  SortOrder,
} from '@jellyfin/sdk/lib/generated-client/models';
import { replaceEqualDeep } from '@tanstack/react-query';
import type { ApiClient, Query } from '@/accounts/client';
import { bookIn } from './books';
import { BEST_FIRST, fetchItems, fetchPlaylists, ITEM_FIELDS, LIST_OPTIONS } from './lists';

const SEARCH_TYPES: readonly BaseItemKind[] = [
  'Movie',
  'Series',
  'Episode',
  'BoxSet',
  'MusicAlbum',
  'Audio',
  'AudioBook',
  'Playlist',
  'Video',
  'MusicVideo',
];

/**
 * The server compares names as they stand: "spider man" isn't in "Spider-Man", nor "ac dc" in "AC/DC". What finds
 * nothing is asked for once more with anything in place of blanks and marks, the keyboard's apostrophe among them. Of
 * "Øst" the server keeps the first letter, but a small "ø" it takes for an "o": at the beginning of words it becomes a
 * capital.
 */
const loosely = (text: string) =>
  text.replace(/[\s\p{P}]+/gu, '%').replace(/(^|%)[æøœ]/g, (start) => start.toUpperCase());

async function fetchNamed(
  api: ApiClient,
  path: string,
  query: Query & { searchTerm?: string },
  signal?: AbortSignal,
): Promise<BaseItemDto[]> {
  const found = await fetchItems(api, path, query, { signal });
  const loose = query.searchTerm && loosely(query.searchTerm);
  if (found.length || loose === query.searchTerm) return found;
  return fetchItems(api, path, { ...query, searchTerm: loose }, { signal });
}

const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase();

/** By letters such as "é" the server finds nobody: it is asked for the rest of the name. */
async function fetchPeople(
  api: ApiClient,
  query: Query & { searchTerm: string; limit: number },
  signal?: AbortSignal,
): Promise<BaseItemDto[]> {
  const { searchTerm, limit } = query;
  const [rest = ''] = searchTerm.split(/[^ -~]+/).sort((a, b) => b.length - a.length);
  if (rest === searchTerm) return fetchItems(api, '/Persons', query, { signal });
  if (!rest.trim()) return [];
  const near = await fetchItems(
    api,
    '/Persons',
    { ...query, searchTerm: rest.trim(), limit: 200 },
    { signal },
  );
  return near.filter(({ Name }) => plain(Name ?? '').includes(plain(searchTerm))).slice(0, limit);
}

/** Only the folder of a book of several files bears its name. */
async function fetchBooks(
  api: ApiClient,
  query: { userId: string; searchTerm: string },
  signal?: AbortSignal,
): Promise<BaseItemDto[]> {
  const named = { ...query, includeItemTypes: ['Folder'], recursive: true, limit: 5, ...LIST_OPTIONS };
  const folders = await fetchNamed(api, '/Items', named, signal);
  const books = await Promise.all(folders.map((folder) => bookIn(api, query.userId, folder)));
  return books.filter((book) => book !== null);
}

/**
 * Artists first, then titles, then people. With a genre: only films and series of that genre. The kinds that are wanted
 * must be asked for: among all, the first sixty titles may hold none of them.
 */
export async function search(
  api: ApiClient,
  userId: string,
  text: string,
  signal?: AbortSignal,
  genre?: string,
  kinds?: readonly BaseItemKind[],
): Promise<BaseItemDto[]> {
  const isWanted = (kind: BaseItemKind) => !kinds || kinds.includes(kind);
  if (genre) return searchGenre(api, userId, text, signal, genre, isWanted);
  const request = { userId, searchTerm: text };
  const types = SEARCH_TYPES.filter(isWanted);
  const [artists, items, books, people] = await Promise.all([
    isWanted('MusicArtist')
      ? fetchNamed(api, '/Artists', { ...request, limit: 12, ...LIST_OPTIONS }, signal)
      : [],
    types.length > 0
      ? fetchNamed(
          api,
          '/Items',
          {
            ...request,
            recursive: true,
            includeItemTypes: types,
            limit: 60,
            ...LIST_OPTIONS,
            fields: [...ITEM_FIELDS, 'ParentId'],
          },
          signal,
        )
      : [],
    isWanted('AudioBook') ? fetchBooks(api, request, signal) : [],
    isWanted('Person')
      ? fetchPeople(api, { ...request, limit: 12, enableImageTypes: ['Primary'] }, signal)
      : [],
  ]);
  const titles = items.filter(({ ParentId }) => !books.some(({ Id }) => Id === ParentId));
  return [...artists, ...books, ...titles, ...people];
}

function searchGenre(
  api: ApiClient,
  userId: string,
  text: string,
  signal: AbortSignal | undefined,
  genre: string,
  isWanted: (kind: BaseItemKind) => boolean,
): Promise<BaseItemDto[]> {
  const choice = text ? { searchTerm: text, limit: 60 } : { ...BEST_FIRST, limit: 100 };
  return fetchNamed(
    api,
    '/Items',
    {
      userId,
      genres: [genre],
      recursive: true,
      includeItemTypes: (['Movie', 'Series'] as const).filter(isWanted),
      ...choice,
      ...LIST_OPTIONS,
    },
    signal,
  );
}

/** One row of what the search screen shows before anything is typed. */
export type BrowseQuery = {
  types: BaseItemKind[];
  sortBy: ItemSortBy[];
  sortOrder: SortOrder[];
  limit: number;
};

export async function browseItems(
  api: ApiClient,
  userId: string,
  { types, sortBy, sortOrder, limit }: BrowseQuery,
  signal?: AbortSignal,
): Promise<BaseItemDto[]> {
  const query: Query = { userId, recursive: true, sortBy, sortOrder, ...LIST_OPTIONS };
  if (types.length === 1 && types[0] === 'Playlist') {
    const { items } = await fetchPlaylists(api, query, { signal });
    return items.slice(0, limit);
  }
  return fetchItems(api, '/Items', { ...query, includeItemTypes: types, limit }, { signal });
}

/** What was found before stays the same object, wherever it stands now: its tile isn't drawn again. */
export function keepItems(before: unknown, now: unknown): BaseItemDto[] {
  const old = (before ?? []) as BaseItemDto[];
  const known = new Map(old.map((item) => [item.Id, item]));
  const items = (now as BaseItemDto[]).map((item) => replaceEqualDeep(known.get(item.Id), item));
  return items.length === old.length && items.every((item, at) => item === old[at]) ? old : items;
}
