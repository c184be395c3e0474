import type { InfiniteData } from '@tanstack/react-query';
import type { PersistedClient, Persister } from '@tanstack/react-query-persist-client';
import { cacheStorage } from '@/accounts/stores';

// A cache is saved query by query, each under a key of its own beside a short index: one text of everything
// would take the script too long to write, every time a row changes.

const SAVE_EVERY_MS = 2000;
const MAX_AGE_MS = 7 * 24 * 60 * 60_000;
/** Of everything saved for an account, in characters. The least recently loaded goes first. */
const MAX_SIZE = 8_000_000;
/** A restart needs the top of a long list; a list that comes in one piece is saved whole or not at all. */
const MAX_PAGES = 10;
const MAX_ENTRIES = 1000;

type SavedQuery = { hash: string; updatedAt: number; invalidated: boolean; paged: boolean };
type Index = { timestamp: number; buster: string; queries: SavedQuery[] };
type Query = PersistedClient['clientState']['queries'][number];

const partKey = (key: string, hash: string) => `${key}/${hash}`;

function parse<T>(text: string | undefined): T | undefined {
  try {
    return text === undefined ? undefined : (JSON.parse(text) as T);
  } catch {
    return undefined;
  }
}

function readIndex(key: string): Index | null {
  const index = parse<Partial<Index> | null>(cacheStorage.getString(key));
  return Array.isArray(index?.queries) ? (index as Index) : null;
}

export function removeSavedCache(key: string): void {
  for (const { hash } of readIndex(key)?.queries ?? []) cacheStorage.remove(partKey(key, hash));
  cacheStorage.remove(key);
}

/** What is saved of a query's data, in pieces that stay the same objects until they change. */
function piecesOf({ queryType, state: { data } }: Query): readonly unknown[] | null {
  if (queryType === 'infinite') return (data as InfiniteData<unknown>).pages.slice(0, MAX_PAGES);
  return Array.isArray(data) && data.length > MAX_ENTRIES ? null : [data];
}

function restored({ hash, updatedAt, invalidated, paged }: SavedQuery, data: unknown): Query {
  return {
    queryHash: hash,
    queryKey: JSON.parse(hash),
    dehydratedAt: updatedAt,
    ...(paged && { queryType: 'infinite' as const }),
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
      isInvalidated: invalidated,
      status: 'success',
      fetchStatus: 'idle',
    },
  };
}

export function createPersister(key: string): Persister {
  /** What stands in the store, so that only changes are written. */
  const written = new Map<string, { pieces: readonly unknown[]; size: number }>();
  let next: PersistedClient | null = null;

  function write(query: Query, room: number): number | null {
    const pieces = piecesOf(query);
    if (!pieces) return null;
    const known = written.get(query.queryHash);
    if (known?.pieces.length === pieces.length && known.pieces.every((piece, i) => piece === pieces[i]))
      return known.size <= room ? known.size : null;
    const { data } = query.state;
    const text = JSON.stringify(
      query.queryType === 'infinite'
        ? { pages: pieces, pageParams: (data as InfiniteData<unknown>).pageParams.slice(0, MAX_PAGES) }
        : data,
    );
    if (text.length > room) return null;
    cacheStorage.set(partKey(key, query.queryHash), text);
    written.set(query.queryHash, { pieces, size: text.length });
    return text.length;
  }

  function save({ timestamp, buster, clientState }: PersistedClient): void {
    if (cacheStorage.getString(key) === undefined) written.clear();
    const newestFirst = [...clientState.queries].sort(
      (a, b) => b.state.dataUpdatedAt - a.state.dataUpdatedAt,
    );
    const queries: SavedQuery[] = [];
    let room = MAX_SIZE;
    for (const query of newestFirst) {
      const size = write(query, room);
      if (size === null) continue;
      room -= size;
      queries.push({
        hash: query.queryHash,
        updatedAt: query.state.dataUpdatedAt,
        invalidated: query.state.isInvalidated,
        paged: query.queryType === 'infinite',
      });
    }
    const kept = new Set(queries.map(({ hash }) => hash));
    for (const hash of written.keys()) {
      if (kept.has(hash)) continue;
      cacheStorage.remove(partKey(key, hash));
      written.delete(hash);
    }
    cacheStorage.set(key, JSON.stringify({ timestamp, buster, queries } satisfies Index));
  }

  return {
    persistClient(client) {
      if (!next)
        setTimeout(() => {
          const latest = next;
          next = null;
          try {
            if (latest) save(latest);
          } catch {
            // A cache that can't be saved is fetched again.
          }
        }, SAVE_EVERY_MS);
      next = client;
    },

    restoreClient() {
      const index = readIndex(key);
      if (!index) return undefined;
      const queries = index.queries.flatMap((saved) => {
        const text = cacheStorage.getString(partKey(key, saved.hash));
        const data = Date.now() - saved.updatedAt > MAX_AGE_MS ? undefined : parse(text);
        if (text === undefined || data === undefined) {
          cacheStorage.remove(partKey(key, saved.hash));
          return [];
        }
        const query = restored(saved, data);
        written.set(saved.hash, { pieces: piecesOf(query) ?? [], size: text.length });
        return query;
      });
      const { timestamp, buster } = index;
      return { timestamp, buster, clientState: { mutations: [], queries } };
    },

    removeClient() {
      written.clear();
      removeSavedCache(key);
    },
  };
}
