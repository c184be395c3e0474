import { type UseInfiniteQueryResult, useInfiniteQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useApi } from '@/accounts/session';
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
import { createGate } from '@/net/gates';

export type FeedSource = { extId: string; feed: string; refreshSeconds?: number };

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

type Load = () => Promise<FeedRowPage>;
const plainly = (load: Load) => load();

function useFeedQuery(source: FeedSource | null, query: string | null, enabled: boolean, wrap = plainly) {
  const access = useApi();
  const { extId = '', feed = '', refreshSeconds } = source ?? {};
  const isOn = useExtensions(({ list }) => list.some((ext) => ext.manifest.id === extId && ext.enabled));
  return useInfiniteQuery({
    queryKey: feedQueryKey(access.scope, extId, feed, query),
    queryFn: ({ pageParam: cursor }) => wrap(() => loadFeedPage(access, { extId, feed }, { cursor, query })),
    initialPageParam: null as string | null,
    getNextPageParam: (_last, pages) => nextCursor(pages),
    enabled: enabled && isOn,
    refetchInterval: refreshSeconds ? refreshSeconds * 1000 : false,
    retry: (failures, error) => failures < 1 && !(error instanceof StaleSearchError),
  });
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
