import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { keepPreviousData, useInfiniteQuery, useQuery } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { useApi } from '@/accounts/session';
import { downloadedChildren, downloadedItem, downloadedSeasons } from '@/downloads/shelf';
import {
  type ChildrenKind,
  getChildren,
  getEpisodes,
  getFilters,
  getItem,
  getLibraryPage,
  getLocalTrailers,
  getSeasons,
  getSimilar,
  getViews,
  type LibraryQuery,
} from './browse';
import { loadAnew, queryClient, queryKeys, scopeKey } from './cache';
import { orDevice, pageOrDevice } from './deviceCopies';
import { wholeFilm } from './filmFiles';
import { distinctPages, hidesFinished, loadPage, nextPage, unfinishedPages } from './pages';

const MINUTE = 60_000;
const PREFETCH_STALE_MS = MINUTE;

export function useViews() {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.views(scope),
    queryFn: () => getViews(api, userId),
    staleTime: 5 * MINUTE,
  });
}

const itemQuery = (api: ApiClient, userId: string, scope: AccountScope, itemId: string) => {
  const queryKey = queryKeys.item(scope, itemId);
  const find = () => downloadedItem(itemId);
  const { queryFn, ...rest } = orDevice(queryKey, userId, () => getItem(api, userId, itemId), find);
  return { queryKey, ...rest, queryFn: async () => wholeFilm(api, userId, await queryFn()) };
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

export function useChildren(parentId = '', kind: ChildrenKind) {
  const { api, userId, scope } = useApi();
  const queryKey = queryKeys.children(scope, parentId, kind);
  const find = () => (DOWNLOADABLE.includes(kind) ? downloadedChildren(parentId) : null);
  return useQuery({
    queryKey,
    ...orDevice(queryKey, userId, () => getChildren(api, userId, parentId, kind), find),
    enabled: !!parentId,
  });
}

const MANY_ENTRIES = 200;
/** More than a page shows. */
const FIRST_ENTRIES = 30;

/** The first entries of a long playlist or collection. A server takes its time for all of them: these show meanwhile. */
export function useFirstEntries(
  { Id = '', ChildCount }: BaseItemDto,
  kind: 'playlist' | 'items',
  isWanted: boolean,
): BaseItemDto[] {
  const { api, userId, scope } = useApi();
  const { data } = useQuery({
    // A change of the list makes them old, too.
    queryKey: [...queryKeys.children(scope, Id, kind), 'first'],
    queryFn: () => getChildren(api, userId, Id, kind, FIRST_ENTRIES),
    enabled: isWanted && (ChildCount ?? 0) > MANY_ENTRIES,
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
      pageOrDevice(context, query.includeItemTypes, query.favorites, () =>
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
