import type { InfiniteData } from '@tanstack/react-query';
import type { PersistedClient } from '@tanstack/react-query-persist-client';
import { wait } from '@/basics/wait';
import { currentAppState } from '@/platform/appState';

// What is saved of each query

/** A restart needs the top of a long list. */
const MAX_PAGES = 5;
/** A longer list that comes in one piece is saved whole, and not read before a page asks for it. */
const LONG_LIST = 500;

export type Query = PersistedClient['clientState']['queries'][number];
export type SavedQuery = {
  hash: string;
  updatedAt: number;
  invalidated: boolean;
  paged: boolean;
  /** Of a long list. */
  size?: number;
};

/** What is saved of a query's data, in pieces that stay the same objects until they change. */
export function piecesOf({ queryType, state: { data } }: Query): readonly unknown[] {
  return queryType === 'infinite' ? (data as InfiniteData<unknown>).pages.slice(0, MAX_PAGES) : [data];
}

export const isLong = ({ state: { data } }: Query) => Array.isArray(data) && data.length > LONG_LIST;

/** Gives all else a turn. Behind other apps nobody scrolls, and timers stand still. */
export async function rest(): Promise<void> {
  if (currentAppState() === 'active') await wait();
}

/** Piece by piece: a long list in one go would hold up whoever scrolls meanwhile. */
export async function textOfList(entries: readonly unknown[]): Promise<string> {
  const texts: string[] = [];
  for (let at = 0; at < entries.length; at += LONG_LIST) {
    texts.push(JSON.stringify(entries.slice(at, at + LONG_LIST)).slice(1, -1));
    await rest();
  }
  return `[${texts}]`;
}

export async function textOf(query: Query): Promise<string> {
  const { data } = query.state;
  if (isLong(query)) return textOfList(data as unknown[]);
  if (query.queryType !== 'infinite') return JSON.stringify(data);
  const { pages, pageParams } = data as InfiniteData<unknown>;
  return JSON.stringify({ pages: pages.slice(0, MAX_PAGES), pageParams: pageParams.slice(0, MAX_PAGES) });
}

/** Most answers count as fresh for so long. After a start none does: the last moments before the end may be missing. */
const FRESH_MS = 60_000;

/** Errors are not saved: they hold the request, and with it the access token. */
export const restored = ({ hash, updatedAt, invalidated, paged }: SavedQuery, data: unknown): Query => ({
  queryHash: hash,
  queryKey: JSON.parse(hash),
  dehydratedAt: updatedAt,
  ...(paged && { queryType: 'infinite' }),
  state: {
    data,
    dataUpdateCount: 1,
    dataUpdatedAt: Math.min(updatedAt, Date.now() - FRESH_MS),
    error: null,
    errorUpdateCount: 0,
    errorUpdatedAt: 0,
    fetchFailureCount: 0,
    fetchFailureReason: null,
    fetchMeta: null,
    // From a clock that was ahead, or seen by one that isn't set yet: nobody knows how old it is.
    isInvalidated: invalidated || updatedAt > Date.now(),
    status: 'success',
    fetchStatus: 'idle',
  },
});
