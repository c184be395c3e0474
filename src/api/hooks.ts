import type { BaseItemDto, BaseItemKind, MediaType } from '@jellyfin/sdk/lib/generated-client/models';
import { keepPreviousData, useInfiniteQuery, useQueries, useQuery } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { type ApiAccess, useApi } from '@/accounts/session';
import { downloadedChildren, downloadedItem, downloadedSeasons } from '@/downloads/shelf';
import {
  type ChildrenKind,
  getChildren,
  getEntries,
  getEpisodes,
  getFilters,
  getGenreVideos,
  getItem,
  getLatest,
  getLibraryPage,
  getLocalTrailers,
  getMovieRecommendations,
  getNextUp,
  getResume,
  getSeasons,
  getShortMoviePool,
  getSimilar,
  getVideoGenres,
  getViews,
  type LibraryQuery,
} from './browse';
import { loadAnew, queryClient, queryKeys, scopeKey } from './cache';
import { orDevice, pageOrDevice } from './deviceCopies';
import { distinctPages, hidesFinished, loadPage, nextPage, unfinishedPages } from './pages';
import { getControllableSessions } from './remote';
import { type BrowseQuery, browseItems, keepItems, search } from './search';

const PREFETCH_STALE_MS = 60_000;

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

export function useViews() {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.views(scope),
    queryFn: () => getViews(api, userId),
    staleTime: 5 * MINUTE,
  });
}

export function useResume(mediaType: MediaType) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.resume(scope, mediaType),
    queryFn: () => getResume(api, userId, mediaType),
  });
}

export function useNextUp(seriesId?: string) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.nextUp(scope, seriesId),
    queryFn: () => getNextUp(api, userId, seriesId),
  });
}

const latestQuery = ({ api, userId, scope }: ApiAccess, parentId: string) => ({
  queryKey: queryKeys.latest(scope, parentId),
  queryFn: () => getLatest(api, userId, parentId),
});

export const useLatest = (parentId: string) => useQuery(latestQuery(useApi(), parentId));

const itemQuery = (api: ApiClient, userId: string, scope: AccountScope, itemId: string) => {
  const queryKey = queryKeys.item(scope, itemId);
  const find = () => downloadedItem(itemId);
  return { queryKey, ...orDevice(queryKey, userId, () => getItem(api, userId, itemId), find) };
};

/** The placeholder, usually the tile's own item, stands in while the whole one loads. */
export function useItem(itemId?: string, placeholder?: BaseItemDto) {
  const { api, userId, scope } = useApi();
  return useQuery({
    ...itemQuery(api, userId, scope, itemId ?? ''),
    enabled: !!itemId,
    ...(placeholder && placeholder.Id === itemId && { placeholderData: placeholder }),
  });
}

/** Loads an item before its page is opened. */
export function usePrefetchItem(): (item: BaseItemDto) => void {
  const { api, userId, scope } = useApi();
  return ({ Id }) => {
    if (!Id) return;
    const { queryKey, queryFn } = itemQuery(api, userId, scope, Id);
    void queryClient.prefetchQuery({ queryKey, queryFn, staleTime: PREFETCH_STALE_MS });
  };
}

export function useFilters(parentId: string, includeItemTypes: readonly BaseItemKind[], enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.filters(scope, parentId),
    queryFn: () => getFilters(api, userId, parentId, includeItemTypes),
    staleTime: 30 * MINUTE,
    enabled,
  });
}

export function useSeasons(seriesId = '') {
  const { api, userId, scope } = useApi();
  const queryKey = queryKeys.seasons(scope, seriesId);
  const find = () => downloadedSeasons(seriesId);
  return useQuery({
    queryKey,
    ...orDevice(queryKey, userId, () => getSeasons(api, userId, seriesId), find),
    enabled: !!seriesId,
  });
}

export function useEpisodes(seriesId = '', seasonId = '') {
  const { api, userId, scope } = useApi();
  const queryKey = queryKeys.episodes(scope, seriesId, seasonId);
  const find = () => downloadedChildren(seasonId);
  return useQuery({
    queryKey,
    ...orDevice(queryKey, userId, () => getEpisodes(api, userId, seriesId, seasonId), find),
    enabled: !!seriesId && !!seasonId,
  });
}

const DOWNLOADABLE: readonly ChildrenKind[] = ['tracks', 'playlist', 'items'];

export function useChildren(parentId = '', kind: ChildrenKind, enabled = true) {
  const { api, userId, scope } = useApi();
  const queryKey = queryKeys.children(scope, parentId, kind);
  const find = () => (DOWNLOADABLE.includes(kind) ? downloadedChildren(parentId) : null);
  return useQuery({
    queryKey,
    ...orDevice(queryKey, userId, () => getChildren(api, userId, parentId, kind), find),
    enabled: enabled && !!parentId,
  });
}

const LONG_PLAYLIST = 200;
/** More than a page shows. */
const FIRST_ENTRIES = 30;

/**
 * The first entries of a long playlist. A server takes its time for all of them: these show meanwhile, and are saved for the
 * next start, which the whole list is too long for.
 */
export function useFirstEntries({ Id = '', ChildCount }: BaseItemDto, isWanted: boolean): BaseItemDto[] {
  const { api, userId, scope } = useApi();
  const { data } = useQuery({
    // A change of the playlist makes them old, too.
    queryKey: [...queryKeys.children(scope, Id, 'playlist'), 'first'],
    queryFn: () => getEntries(api, userId, Id, FIRST_ENTRIES),
    enabled: isWanted && (ChildCount ?? 0) > LONG_PLAYLIST,
    retry: false,
  });
  return (isWanted && data) || [];
}

export function useSimilar(itemId?: string, enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.similar(scope, itemId ?? ''),
    queryFn: () => getSimilar(api, userId, itemId ?? ''),
    enabled: enabled && !!itemId,
  });
}

export function useLocalTrailers(itemId?: string, enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.localTrailers(scope, itemId ?? ''),
    queryFn: () => getLocalTrailers(api, userId, itemId ?? ''),
    enabled: enabled && !!itemId,
  });
}

export function useMovieRecommendations(enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.recommendations(scope),
    queryFn: () => getMovieRecommendations(api, userId),
    staleTime: 12 * HOUR,
    enabled,
  });
}

export function useShortMoviePool(limit: number, enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.shortMovies(scope),
    queryFn: () => getShortMoviePool(api, userId, limit),
    staleTime: HOUR,
    enabled,
  });
}

export function useVideoGenres(enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.videoGenres(scope),
    queryFn: () => getVideoGenres(api, userId),
    staleTime: 24 * HOUR,
    enabled,
  });
}

/** The day is part of the key: a new day asks anew. */
export function useGenreOfDayItems(day: string, genreId: string | undefined, limit: number, enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.genreOfDay(scope, day, genreId ?? ''),
    queryFn: () => getGenreVideos(api, userId, genreId ?? '', limit),
    staleTime: 6 * HOUR,
    enabled: enabled && !!genreId,
  });
}

const isShuffled = ({ sortBy }: LibraryQuery) => sortBy === 'Random';

/** For a library that was sorted by chance, also when it was before. */
export const shuffleLibrary = (scope: AccountScope, parentId: string): void =>
  loadAnew({
    queryKey: [...scopeKey(scope), 'library'],
    predicate: ({ queryKey }) => {
      const query = queryKey[4] as LibraryQuery;
      return isShuffled(query) && query.parentId === parentId;
    },
  });

/** The pages hold no item twice, so their items can be joined as they are. */
export function useLibrary(query: LibraryQuery, enabled = true) {
  const { api, userId, scope } = useApi();
  return useInfiniteQuery({
    queryKey: queryKeys.library(scope, query),
    queryFn: (context) =>
      pageOrDevice(context, query.includeItemTypes, () =>
        loadPage(context, (start, limit) => getLibraryPage(api, userId, query, start, limit)),
      ),
    initialPageParam: 0,
    getNextPageParam: nextPage,
    select: hidesFinished(query) ? unfinishedPages : distinctPages,
    placeholderData: keepPreviousData,
    enabled,
    // Loaded again it would be shuffled anew.
    ...(isShuffled(query) && { staleTime: 'static' as const }),
  });
}

const asItIs = (items: BaseItemDto[]) => items;

export function useSearch(text: string, genre?: string) {
  const { api, userId, scope } = useApi();
  const term = text.trim();
  return useQuery({
    queryKey: queryKeys.search(scope, term, genre),
    queryFn: ({ signal }) => search(api, userId, term, signal, genre),
    staleTime: 5 * MINUTE,
    placeholderData: keepPreviousData,
    // With a select, what is shared is found also between the answers to two texts.
    select: asItIs,
    structuralSharing: keepItems,
    enabled: term.length >= 2 || !!genre,
  });
}

export type BrowseRow = { key: string; title: string; query: BrowseQuery };
export type BrowsedRow = { key: string; title: string; items: BaseItemDto[] };

async function loadRows(
  { api, userId }: ApiAccess,
  rows: readonly BrowseRow[],
  signal: AbortSignal,
): Promise<BrowsedRow[]> {
  const answers = await Promise.allSettled(rows.map(({ query }) => browseItems(api, userId, query, signal)));
  const [first] = answers;
  if (first?.status === 'rejected' && answers.every(({ status }) => status === 'rejected'))
    throw first.reason;
  return rows.flatMap(({ key, title }, i) => {
    const answer = answers[i];
    return answer?.status === 'fulfilled' && answer.value.length ? { key, title, items: answer.value } : [];
  });
}

export function useBrowseRows(key: string, rows: readonly BrowseRow[], enabled = true) {
  const access = useApi();
  return useQuery({
    queryKey: queryKeys.searchBrowse(access.scope, key),
    queryFn: ({ signal }) => loadRows(access, rows, signal),
    staleTime: 10 * MINUTE,
    enabled,
  });
}

const ANY_TITLE: BrowseRow = {
  key: 'any',
  title: '',
  query: {
    types: ['Movie', 'Series', 'Video', 'MusicVideo', 'Audio', 'AudioBook', 'Book', 'Photo'],
    sortBy: ['SortName'],
    sortOrder: ['Ascending'],
    limit: 1,
  },
};

/** Whether it's known that the server has none; these are the libraries whose latest titles are shown. */
export function useHasNoTitles(parentIds: readonly string[]): boolean {
  const access = useApi();
  const hasNoLatest = useQueries({
    queries: parentIds.map((parentId) => latestQuery(access, parentId)),
    combine: (answers) => answers.every(({ data }) => data?.length === 0),
  });
  // What was watched doesn't count as new any more.
  const { data } = useBrowseRows('any', [ANY_TITLE], hasNoLatest);
  return hasNoLatest && data?.length === 0;
}

export function useRemoteSessions(pollMs: number | false) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.remoteSessions(scope),
    queryFn: () => getControllableSessions(api, userId),
    staleTime: 0,
    refetchInterval: pollMs,
  });
}
