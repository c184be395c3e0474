import {
  hashKey,
  type InfiniteData,
  type UseInfiniteQueryResult,
  useInfiniteQuery,
} from '@tanstack/react-query';
import { useEffect, useEffectEvent, useState } from 'react';
import { useApi } from '@/accounts/session';
import { queryClient } from '@/api/cache';
import { type FeedRow, type FeedRowPage, loadFeedPage } from '@/extensions/feedRows';
import {
  feedQueryKey,
  flattenPages,
  isCapped,
  latestOnly,
  nextCursor,
  normalizeQuery,
  StaleSearchError,
} from '@/extensions/feeds';
import { useExtensions } from '@/extensions/store';
import { useLookedAt } from '@/navigation/lookedAt';
import { createGate } from '@/net/gates';

type FeedSource = { extId: string; feed: string; refreshSeconds?: number };

/** A list as far as it is loaded. */
export type FeedState = {
  rows: FeedRow[];
  status: 'loading' | 'ready' | 'error';
  /** May also tell of a later page, or of a refresh. */
  error: Error | null;
  hasMore: boolean;
  loadingMore: boolean;
  /** There is more than the app asks for. */
  capped: boolean;
  loadMore(): void;
  refresh(): Promise<unknown>;
  refreshing: boolean;
  /** What the extension says of an empty list. */
  message?: string;
  action?: FeedRowPage['action'];
};

/** A search that is typed once more shows at once. */
const SEARCH_KEPT_MS = 5 * 60_000;

type Load = () => Promise<FeedRowPage>;
const plainly = (load: Load) => load();

function useFeedQuery(source: FeedSource | null, query: string | null, enabled: boolean, wrap = plainly) {
  const access = useApi();
  const { extId = '', feed = '', refreshSeconds } = source ?? {};
  const isOn = useExtensions(({ list }) => list.some((ext) => ext.manifest.id === extId && ext.enabled));
  // Under another page, a film or a dark screen nobody sees what is new.
  const isRenewed = useLookedAt() && enabled && isOn && !!refreshSeconds;
  // All that is loaded is asked for again, page by page: the longer the list, the more seldom.
  const periodOf = (data: { pages: unknown[] } | undefined) =>
    (refreshSeconds ?? 0) * 1000 * Math.max(1, data?.pages.length ?? 1);
  const queryKey = feedQueryKey(access.scope, extId, feed, query);
  const hash = hashKey(queryKey);
  const result = useInfiniteQuery({
    queryKey,
    queryFn: ({ pageParam: cursor }) => wrap(() => loadFeedPage(access, { extId, feed }, { cursor, query })),
    initialPageParam: null as string | null,
    getNextPageParam: (_last, pages) => nextCursor(pages),
    enabled: enabled && isOn,
    refetchInterval: ({ state }) => isRenewed && periodOf(state.data),
    retry: (failures, error) => failures < 1 && !(error instanceof StaleSearchError),
    // Each text that somebody stops at while typing is a search of its own.
    ...(query !== null && { gcTime: SEARCH_KEPT_MS, meta: { isFleeting: true } }),
  });
  const catchUp = useEffectEvent(() => {
    const { data, dataUpdatedAt, refetch } = result;
    if (data && Date.now() - dataUpdatedAt >= periodOf(data)) void refetch({ cancelRefetch: false });
  });
  useEffect(() => {
    if (isRenewed) catchUp();
  }, [isRenewed]);
  useEffect(() => () => void setTimeout(() => keepFirstPage(hash)), [hash]);
  return result;
}

/** Whoever comes back begins at the top. All pages of a long list would then be asked for once more, one by one. */
function keepFirstPage(hash: string): void {
  const query = queryClient.getQueryCache().get<InfiniteData<FeedRowPage>>(hash);
  const { data, dataUpdatedAt: updatedAt } = query?.state ?? {};
  if (!query || query.getObserversCount() || !data || data.pages.length < 2) return;
  const first = { pages: data.pages.slice(0, 1), pageParams: data.pageParams.slice(0, 1) };
  queryClient.setQueryData(query.queryKey, first, { updatedAt });
}

function stateOf(feed: UseInfiniteQueryResult<{ pages: FeedRowPage[] }>, paged: boolean): FeedState {
  const pages = feed.data?.pages ?? [];
  const rows = flattenPages(paged ? pages : pages.slice(0, 1));
  const [first] = pages;
  return {
    rows,
    status: pages.length ? 'ready' : feed.isError ? 'error' : 'loading',
    error: feed.error,
    hasMore: paged && feed.hasNextPage,
    loadingMore: feed.isFetchingNextPage,
    capped: paged && isCapped(pages),
    loadMore() {
      if (paged && feed.hasNextPage && !feed.isFetching) void feed.fetchNextPage();
    },
    refresh: feed.refetch,
    refreshing: feed.isRefetching && !feed.isFetchingNextPage,
    ...(!rows.length && first?.message && { message: first.message, action: first.action }),
  };
}

/** A section: its first page, or page after page. */
export const useFeedSection = (
  source: FeedSource | null,
  { enabled = true, paged = false } = {},
): FeedState => stateOf(useFeedQuery(source, null, enabled && !!source), paged);

/** Only the newest search of its owner delivers. */
function useSearch(source: FeedSource | null, query: string, paged: boolean): FeedState {
  const [gate] = useState(createGate);
  useEffect(() => {
    if (!query) gate.cancel();
  }, [gate, query]);
  useEffect(() => gate.cancel, [gate]);
  const search = useFeedQuery(source, query, !!source && !!query, (load) => latestOnly(gate, load));
  return stateOf(search, paged);
}

/** What the extension finds, page after page. */
export const useFeedSearch = (source: FeedSource | null, text: string): FeedState =>
  useSearch(source, normalizeQuery(text), true);

/** The first findings alone. */
export const useFeedSearchNow = (source: FeedSource, query: string): FeedState =>
  useSearch(source, query, false);
