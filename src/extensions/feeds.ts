import type { QueryClient, QueryKey } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import { scopeKey } from '@/api/cache';
import type { Gate } from '@/net/gates';
import { type DetailPage, type ExtensionEntry, type FeedPage, parseDetail, parseFeedPage } from './entries';
import { type ExtensionHttpRequest, FEED_TIMEOUT_MS, send } from './requests';

// Lists that an extension fills, page by page.

/** A longer list shows its first entries only. */
const MAX_FEED_PAGES = 20;
/** After the last change of a search text. */
export const SEARCH_DEBOUNCE_MS = 300;
const MAX_QUERY_LENGTH = 200;

// Keys of the request cache

const FEED = 'ext-feed';
const DETAIL = 'ext-detail';
const ACCOUNT_PARTS = scopeKey({ serverId: '', userId: '' }).length;

export const extensionFeedsKey = (scope: AccountScope, extId: string) =>
  [...scopeKey(scope), FEED, extId] as const;
/** A section has no query, a search its text. */
export const feedQueryKey = (scope: AccountScope, extId: string, feed: string, query: string | null) =>
  [...extensionFeedsKey(scope, extId), feed, query] as const;
export const entryDetailKey = (scope: AccountScope, extId: string, url: string) =>
  [...scopeKey(scope), DETAIL, extId, url] as const;

/** What an extension tells of its entries: in lists, and on their pages. */
export const isExtensionKey = (key: QueryKey, extId: string): boolean =>
  (key[ACCOUNT_PARTS] === FEED || key[ACCOUNT_PARTS] === DETAIL) && key[ACCOUNT_PARTS + 1] === extId;

export const isExtensionFeedKey = (key: QueryKey, extId: string): boolean =>
  key[ACCOUNT_PARTS] === FEED && key[ACCOUNT_PARTS + 1] === extId;

export const refreshExtensionFeeds = (
  cache: QueryClient,
  scope: AccountScope,
  extId: string,
): Promise<void> =>
  cache.invalidateQueries({ queryKey: extensionFeedsKey(scope, extId) }, { cancelRefetch: false });

// Pages

export type LoadedFeedPage<Row = { entry: ExtensionEntry }> = {
  /** What it was asked with. */
  cursor?: string | null;
  next: string | null;
  rows: Row[];
};
type Pages<Row = unknown> = readonly LoadedFeedPage<Row>[];

/** Nothing when the list is complete. A cursor that comes again would lead in a circle. */
export function nextCursor(pages: Pages): string | undefined {
  const next = pages.at(-1)?.next;
  if (!next || pages.length >= MAX_FEED_PAGES) return undefined;
  return pages.some(({ cursor }) => cursor === next) ? undefined : next;
}

/** There is more, but it isn't asked for. */
export const isCapped = (pages: Pages): boolean => pages.length >= MAX_FEED_PAGES && !!pages.at(-1)?.next;

/** An entry without an id is known by its place, and each page counts anew. */
function placedOn<Row extends { entry: ExtensionEntry }>(page: number, row: Row): Row {
  const { id, itemId, key } = row.entry;
  if (!page || id !== undefined || itemId) return row;
  return { ...row, entry: { ...row.entry, key: `${page}.${key}` } };
}

/** The rows of all pages, each entry once. */
export function flattenPages<Row extends { entry: ExtensionEntry }>(pages: Pages<Row>): Row[] {
  const rows = new Map<string, Row>();
  for (const row of pages.flatMap((page, at) => page.rows.map((one) => placedOn(at, one))))
    if (!rows.has(row.entry.key)) rows.set(row.entry.key, row);
  return [...rows.values()];
}

// Searches

export const normalizeQuery = (text: string): string => text.trim().slice(0, MAX_QUERY_LENGTH);

export class StaleSearchError extends Error {
  override name = 'StaleSearchError';
  constructor() {
    super('A newer search replaced this one.');
  }
}

/** The answer counts only while no newer search has begun. */
export async function latestOnly<T>(gate: Gate, run: () => Promise<T>): Promise<T> {
  const token = gate.begin();
  const result = await run();
  if (!gate.current(token)) throw new StaleSearchError();
  return result;
}

// Fetching

export type FeedParams = { cursor?: string | null; query?: string | null };

export function withFeedParams(
  request: ExtensionHttpRequest,
  { cursor, query }: FeedParams,
): ExtensionHttpRequest {
  const url = new URL(request.url);
  if (typeof query === 'string') url.searchParams.set('query', query);
  if (cursor) url.searchParams.set('cursor', cursor);
  return { ...request, url: url.href };
}

type Sender = (request: ExtensionHttpRequest) => Promise<unknown>;
const sendFeed: Sender = (request) => send(request, FEED_TIMEOUT_MS);

export const fetchFeedPage = async (
  makeRequest: () => Promise<ExtensionHttpRequest>,
  baseUrl: string,
  params: FeedParams,
  sender = sendFeed,
): Promise<FeedPage> => parseFeedPage(await sender(withFeedParams(await makeRequest(), params)), baseUrl);

export const fetchDetail = async (
  makeRequest: () => Promise<ExtensionHttpRequest>,
  baseUrl: string,
  sender = sendFeed,
): Promise<DetailPage> => parseDetail(await sender(await makeRequest()), baseUrl);
