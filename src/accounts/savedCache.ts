import type { InfiniteData } from '@tanstack/react-query';
import type { PersistedClient, Persister } from '@tanstack/react-query-persist-client';
import { wait } from '@/basics/wait';
import { cacheStorage } from './stores';

// A cache is saved query by query, each under a key of its own beside a short index. One text of everything
// would hold up the script for too long, and again with every row that changes.

const SAVE_EVERY_MS = 2000;
const MAX_AGE_MS = 7 * 24 * 60 * 60_000;
/** In characters, for each account. What was loaded longest ago is left out first. */
const MAX_SIZE = 2_000_000;
/** A restart needs the top of a long list. A list that comes in one piece is saved whole or not at all. */
const MAX_PAGES = 5;
const MAX_ENTRIES = 500;

type SavedQuery = { hash: string; updatedAt: number; invalidated: boolean; paged: boolean };
type Index = { timestamp: number; buster: string; queries: SavedQuery[] };
type Query = PersistedClient['clientState']['queries'][number];

function parse<T>(text: string | undefined): T | undefined {
  try {
    return text === undefined ? undefined : (JSON.parse(text) as T);
  } catch {
    return undefined;
  }
}

/** What is saved of a query's data, in pieces that stay the same objects until they change. */
function piecesOf({ queryType, state: { data } }: Query): readonly unknown[] {
  return queryType === 'infinite' ? (data as InfiniteData<unknown>).pages.slice(0, MAX_PAGES) : [data];
}

function textOf({ queryType, state: { data } }: Query): string {
  if (queryType !== 'infinite') return JSON.stringify(data);
  const { pages, pageParams } = data as InfiniteData<unknown>;
  return JSON.stringify({ pages: pages.slice(0, MAX_PAGES), pageParams: pageParams.slice(0, MAX_PAGES) });
}

const isTooLong = ({ state: { data } }: Query) => Array.isArray(data) && data.length > MAX_ENTRIES;

/** Errors are not saved: they hold the request, and with it the access token. */
const restored = ({ hash, updatedAt, invalidated, paged }: SavedQuery, data: unknown): Query => ({
  queryHash: hash,
  queryKey: JSON.parse(hash),
  dehydratedAt: updatedAt,
  ...(paged && { queryType: 'infinite' }),
  state: {
    data,
    dataUpdateCount: 1,
    dataUpdatedAt: updatedAt,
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

class SavedCache implements Persister {
  /** What stands in the store, so that only changes are written. */
  #written = new Map<string, { pieces: readonly unknown[]; size: number }>();
  #next: PersistedClient | null = null;
  #saving = false;
  /** Grows when the cache is removed, which ends a save under way. */
  #removals = 0;

  constructor(readonly key: string) {}

  #partKey(hash: string): string {
    return `${this.key}/${hash}`;
  }

  #savedHashes(): string[] {
    const start = this.#partKey('');
    return cacheStorage.getAllKeys().flatMap((key) => (key.startsWith(start) ? key.slice(start.length) : []));
  }

  #readIndex(): Index | null {
    const index = parse<Partial<Index> | null>(cacheStorage.getString(this.key));
    return Array.isArray(index?.queries) ? (index as Index) : null;
  }

  persistClient(client: PersistedClient): void {
    this.#next = client;
    if (!this.#saving) void this.#saveSoon();
  }

  async #saveSoon(): Promise<void> {
    this.#saving = true;
    while (this.#next) {
      await wait(SAVE_EVERY_MS);
      const client = this.#next;
      this.#next = null;
      // What can't be saved is fetched again.
      if (client) await this.#save(client).catch(() => {});
    }
    this.#saving = false;
  }

  async #save({ timestamp, buster, clientState }: PersistedClient): Promise<void> {
    const removals = this.#removals;
    // A title's page is long, and on a TV each tile on which the focus rests loads one: the lists go first.
    const isPage = ({ queryKey }: Query) => queryKey[3] === 'item';
    const newestFirst = [...clientState.queries].sort(
      (a, b) => Number(isPage(a)) - Number(isPage(b)) || b.state.dataUpdatedAt - a.state.dataUpdatedAt,
    );
    const queries: SavedQuery[] = [];
    let room = MAX_SIZE;
    for (const query of newestFirst) {
      if (room <= 0) break;
      if (isTooLong(query)) continue;
      if (this.#write(query)) await wait();
      if (this.#removals !== removals) return;
      room -= this.#written.get(query.queryHash)?.size ?? 0;
      queries.push({
        hash: query.queryHash,
        updatedAt: query.state.dataUpdatedAt,
        invalidated: query.state.isInvalidated,
        paged: query.queryType === 'infinite',
      });
    }
    cacheStorage.set(this.key, JSON.stringify({ timestamp, buster, queries } satisfies Index));
    const kept = new Set(queries.map(({ hash }) => hash));
    for (const hash of [...this.#written.keys()]) if (!kept.has(hash)) this.#removePart(hash);
  }

  #write(query: Query): boolean {
    const { queryHash } = query;
    const pieces = piecesOf(query);
    const known = this.#written.get(queryHash)?.pieces;
    if (known?.length === pieces.length && known.every((piece, i) => piece === pieces[i])) return false;
    const text = textOf(query);
    cacheStorage.set(this.#partKey(queryHash), text);
    this.#written.set(queryHash, { pieces, size: text.length });
    return true;
  }

  #removePart(hash: string): void {
    cacheStorage.remove(this.#partKey(hash));
    this.#written.delete(hash);
  }

  restoreClient(): PersistedClient | undefined {
    const index = this.#readIndex();
    if (!index) return undefined;
    const queries = index.queries.flatMap((saved) => {
      const text = cacheStorage.getString(this.#partKey(saved.hash));
      const data = Date.now() - saved.updatedAt > MAX_AGE_MS ? undefined : parse(text);
      if (text === undefined || data === undefined) {
        this.#removePart(saved.hash);
        return [];
      }
      const query = restored(saved, data);
      this.#written.set(saved.hash, { pieces: piecesOf(query), size: text.length });
      return query;
    });
    // An end in the middle of a save leaves texts that no index names.
    for (const hash of this.#savedHashes()) if (!this.#written.has(hash)) this.#removePart(hash);
    const { timestamp, buster } = index;
    return { timestamp, buster, clientState: { mutations: [], queries } };
  }

  removeClient(): void {
    for (const hash of this.#savedHashes()) this.#removePart(hash);
    cacheStorage.remove(this.key);
    this.forget();
  }

  /** The store holds nothing of it any more. */
  forget(): void {
    this.#removals++;
    this.#next = null;
    this.#written.clear();
  }
}

const caches = new Map<string, SavedCache>();

export function savedCache(key: string): SavedCache {
  const cache = caches.get(key) ?? new SavedCache(key);
  caches.set(key, cache);
  return cache;
}

export function clearSavedCaches(): void {
  cacheStorage.clearAll();
  for (const cache of caches.values()) cache.forget();
}
