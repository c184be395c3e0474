import type { BaseItemDto, MediaType } from '@jellyfin/sdk/lib/generated-client/models';
import {
  focusManager,
  onlineManager,
  type Query,
  QueryClient,
  type QueryFilters,
  type QueryKey,
  QueryObserver,
  replaceEqualDeep,
} from '@tanstack/react-query';
import { type AccountScope, cacheStorageKey } from '@/accounts/book';
import { describeError } from '@/accounts/errors';
import { clearSavedCaches, savedCache } from '@/accounts/savedCache';
import { isOffline } from '@/net/reachability';
import { withNewestPlaces } from '@/outbox/newestPlace';
import type { LibraryQuery } from './browse';
import { LIBRARY_PAGE_SIZE } from './pages';

const SEVEN_DAYS = 7 * 24 * 60 * 60_000;
/** An older saved cache isn't restored. */
export const CACHE_MAX_AGE = SEVEN_DAYS;
/** A cache saved under another tag isn't restored. */
export const CACHE_BUSTER = 'v1';
/** How long unused data stays in memory in lite mode. */
export const LITE_GC_TIME = 5 * 60_000;

// Keys

export const scopeKey = ({ serverId, userId }: AccountScope) => ['jf', serverId, userId] as const;

/** The same filters chosen in another order are the same list. */
const normalizeLibraryQuery = (query: LibraryQuery): LibraryQuery => ({
  ...query,
  includeItemTypes: [...query.includeItemTypes].sort(),
  genres: [...query.genres].sort(),
  years: [...query.years].sort((a, b) => a - b),
});

/** Data of an account stands under the account's prefix, so that dropping the prefix drops all of it. */
export const queryKeys = {
  all: scopeKey,
  me: (scope: AccountScope) => [...scopeKey(scope), 'me'] as const,
  views: (scope: AccountScope) => [...scopeKey(scope), 'views'] as const,
  resume: (scope: AccountScope, mediaType: MediaType) => [...scopeKey(scope), 'resume', mediaType] as const,
  nextUp: (scope: AccountScope, seriesId?: string) =>
    [...scopeKey(scope), 'nextUp', seriesId || 'all'] as const,
  latest: (scope: AccountScope, parentId: string) => [...scopeKey(scope), 'latest', parentId] as const,
  item: (scope: AccountScope, itemId: string) => [...scopeKey(scope), 'item', itemId] as const,
  library: (scope: AccountScope, query: LibraryQuery) =>
    [...scopeKey(scope), 'library', normalizeLibraryQuery(query)] as const,
  filters: (scope: AccountScope, parentId: string) => [...scopeKey(scope), 'filters', parentId] as const,
  seasons: (scope: AccountScope, seriesId: string) => [...scopeKey(scope), 'seasons', seriesId] as const,
  episodes: (scope: AccountScope, seriesId: string, seasonId: string) =>
    [...scopeKey(scope), 'episodes', seriesId, seasonId] as const,
  children: (scope: AccountScope, parentId: string, kind: string) =>
    [...scopeKey(scope), 'children', parentId, kind] as const,
  music: (scope: AccountScope, libraryId: string, tab: string, options: object = {}) =>
    [...scopeKey(scope), 'music', libraryId, tab, options] as const,
  musicHome: (scope: AccountScope, libraryId: string, shelf: string, extra = '') =>
    [...scopeKey(scope), 'music', libraryId, 'home', shelf, extra] as const,
  onDemandHome: (scope: AccountScope) => [...scopeKey(scope), 'onDemandHome'] as const,
  onDemandArtistTop: (scope: AccountScope, artistId: string) =>
    [...scopeKey(scope), 'onDemandArtistTop', artistId] as const,
  played: (scope: AccountScope, libraryId: string, order: string) =>
    [...scopeKey(scope), 'played', libraryId, order] as const,
  playlists: (scope: AccountScope, mediaType?: string) =>
    [...scopeKey(scope), 'playlists', mediaType || 'all'] as const,
  recommendations: (scope: AccountScope) => [...scopeKey(scope), 'recommendations'] as const,
  shortMovies: (scope: AccountScope) => [...scopeKey(scope), 'shortMovies'] as const,
  videoGenres: (scope: AccountScope) => [...scopeKey(scope), 'videoGenres'] as const,
  genreOfDay: (scope: AccountScope, day: string, genreId: string) =>
    [...scopeKey(scope), 'genreOfDay', day, genreId] as const,
  remoteSessions: (scope: AccountScope) => [...scopeKey(scope), 'remoteSessions'] as const,
  similar: (scope: AccountScope, itemId: string) => [...scopeKey(scope), 'similar', itemId] as const,
  localTrailers: (scope: AccountScope, itemId: string) =>
    [...scopeKey(scope), 'localTrailers', itemId] as const,
  search: (scope: AccountScope, text: string, genre = '', kinds: readonly string[] = []) =>
    [...scopeKey(scope), 'search', text.trim().toLowerCase(), genre, ...kinds] as const,
  searchBrowse: (scope: AccountScope, key: string) => [...scopeKey(scope), 'searchBrowse', key] as const,
};

// The cache

// It asks when a screen asks, never because a window came back or a network did.
focusManager.setEventListener(() => undefined);
focusManager.setFocused(true);
onlineManager.setEventListener(() => undefined);

const LONG_LIST_PAGES = 10;

function pagesOf(data: unknown): number {
  if (Array.isArray(data)) return data.length / LIBRARY_PAGE_SIZE;
  return (data as { pages?: unknown[] } | null)?.pages?.length ?? 0;
}

const FINAL: readonly string[] = ['auth', 'forbidden', 'notFound'];
/** The server has said no: the same question gets the same answer. */
export const isFinal = (error: unknown): boolean => FINAL.includes(describeError(error).kind);

/** A server that is gone, or was waited for in vain, is asked again in its time and not at once. */
const isSilence = (error: unknown) => isOffline() || describeError(error).kind === 'timeout';

export const queryClient = new QueryClient({
  defaultOptions: {
    queries: {
      staleTime: 60_000,
      gcTime: SEVEN_DAYS,
      networkMode: 'offlineFirst',
      refetchOnWindowFocus: false,
      refetchOnReconnect: false,
      // Finding out what stayed the same in a long list takes longer than drawing its visible part again.
      structuralSharing: (before, now) =>
        pagesOf(now) > LONG_LIST_PAGES ? now : replaceEqualDeep(before, now),
      retry: (failures, error) => failures < 2 && !isFinal(error) && !isSilence(error),
    },
  },
});

/** For a page that comes back into view. Long lists would load page after page: they wait until they are opened. */
export const refetchStale = (scope: AccountScope): Promise<void> =>
  queryClient.refetchQueries({
    queryKey: scopeKey(scope),
    type: 'active',
    stale: true,
    predicate: ({ state }) => !(state.data as { pages?: unknown } | undefined)?.pages,
  });

/** Loads what is on the screen again, and the rest when it's next looked at. */
export function loadAnew(filters: QueryFilters): void {
  const cache = queryClient.getQueryCache();
  for (const query of cache.findAll(filters)) {
    if (query.getObserversCount()) void query.fetch();
    else cache.remove(query);
  }
}

/** Forgets every account's data, in memory and saved. */
export function clearQueryCache(): void {
  clearSavedCaches();
  queryClient.removeQueries({ type: 'inactive' });
  // What is on the screen stays tied to the cache, and loads anew.
  void queryClient.resetQueries();
}

let liteApplied = false;

/** In lite mode unused data leaves the memory after minutes instead of days. */
export function applyLiteQueryCache(lite: boolean): void {
  const gcTime = lite ? LITE_GC_TIME : SEVEN_DAYS;
  const switchedOn = lite && liteApplied;
  liteApplied = true;
  const defaults = queryClient.getDefaultOptions();
  if (defaults.queries?.gcTime === gcTime) return;
  queryClient.setDefaultOptions({ ...defaults, queries: { ...defaults.queries, gcTime } });
  for (const query of queryClient.getQueryCache().getAll()) {
    if (switchedOn && !query.getObserversCount()) queryClient.getQueryCache().remove(query);
    else setGcTime(query, gcTime);
  }
}

/** The library by itself only ever lengthens the time of a query. */
function setGcTime(query: Query, gcTime: number): void {
  query.gcTime = gcTime;
  for (const observer of query.observers) observer.setOptions({ ...observer.options, gcTime });
  if (query.getObserversCount()) return;
  // A short look at it starts its countdown anew.
  const { options, queryKey } = query;
  new QueryObserver(queryClient, { ...options, queryKey, gcTime, enabled: false }).subscribe(() => {})();
}

// What is saved of it

/** Saves and restores the account's part of the cache. */
export const persisterFor = (scope: AccountScope | null) =>
  savedCache(scope ? cacheStorageKey(scope) : 'rq.none');

// A long list that the last start has saved is read when a page asks for it.
queryClient.getQueryCache().subscribe(({ type, query }) => {
  const [root, serverId, userId] = query.queryKey as string[];
  if (type !== 'added' || query.state.data !== undefined || root !== 'jf' || !serverId || !userId) return;
  const saved = persisterFor({ serverId, userId }).readLong(query.queryHash);
  if (saved) query.setState({ ...saved, data: withNewestPlaces(userId, saved.data as BaseItemDto[]) });
});

export function inScope(queryKey: QueryKey, scope: AccountScope | null): boolean {
  return !!scope && scopeKey(scope).every((part, i) => queryKey[i] === part);
}

/** A query with `isFleeting` in its `meta` is worth nothing after a restart. */
export const shouldPersistQuery = ({ queryKey, meta }: Pick<Query, 'queryKey' | 'meta'>): boolean =>
  queryKey[3] !== 'search' && queryKey[3] !== 'remoteSessions' && !meta?.isFleeting;

/** Leaves nothing of what was loaded for the account, but for who it is; what is on the screen loads anew. */
export function discardData(scope: AccountScope | null): void {
  persisterFor(scope).removeClient();
  if (!scope) return;
  const filters = { queryKey: scopeKey(scope), predicate: ({ queryKey }: Query) => queryKey[3] !== 'me' };
  queryClient.removeQueries({ ...filters, type: 'inactive' });
  void queryClient.resetQueries(filters);
}

/** Leaves nothing of another account in memory. */
export function dropOtherScopes(scope: AccountScope | null): void {
  queryClient.removeQueries({ predicate: ({ queryKey }) => !inScope(queryKey, scope) });
}
