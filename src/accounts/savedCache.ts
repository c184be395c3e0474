import type { PersistedClient, Persister } from '@tanstack/react-query-persist-client';
import { onAppState } from '@/platform/appState';
import { isLong, piecesOf, type Query, rest, restored, type SavedQuery, textOf } from './savedQueries';
import { cacheStorage, longLists } from './stores';

// A cache is saved query by query, each under a key of its own beside a short index. One text of everything
// would hold up the script for too long, and again with every row that changes.

const SAVE_EVERY_MS = 2000;
const MAX_AGE_MS = 7 * 24 * 60 * 60_000;
/** In characters, for each account. What was loaded longest ago is left out first. */
const MAX_SIZE = 2_000_000;
/** The same for long lists, which take no time at the start. */
const MAX_LONG_SIZE = 10_000_000;

type Index = { timestamp: number; buster: string; queries: SavedQuery[] };

function parse<T>(text: string | undefined): T | undefined {
  try {
    return text === undefined ? undefined : (JSON.parse(text) as T);
  } catch {
    return undefined;
  }
}

/** Waits so long, or until the app is left: Android may end it behind the others. */
function untilLeft(ms: number): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      stop();
      resolve();
    };
    const timer = setTimeout(end, ms);
    const stop = onAppState((state) => state === 'background' && end());
  });
}

class SavedCache implements Persister {
  /** What stands in the store, so that only changes are written. */
  #written = new Map<string, { pieces: readonly unknown[]; size: number; long: boolean }>();
  /** Long lists that no page has asked for since the start. */
  #unread = new Map<string, SavedQuery>();
  #next: PersistedClient | null = null;
  #saving = false;
  /** Grows when the cache is removed, which ends a save under way. */
  #removals = 0;

  constructor(readonly key: string) {}

  #partKey(hash: string): string {
    return `${this.key}/${hash}`;
  }

  /** An end in the middle of a save leaves texts that no index names. */
  #removeStrays(store = cacheStorage): void {
    const start = this.#partKey('');
    for (const key of store.getAllKeys())
      if (key.startsWith(start) && !this.#written.has(key.slice(start.length))) store.remove(key);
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
      await untilLeft(SAVE_EVERY_MS);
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
    let longRoom = MAX_LONG_SIZE;
    for (const query of newestFirst) {
      const long = isLong(query);
      if ((long ? longRoom : room) <= 0) continue;
      if (await this.#write(query, removals)) await rest();
      if (this.#removals !== removals) return;
      const size = this.#written.get(query.queryHash)?.size ?? 0;
      if (long) longRoom -= size;
      else room -= size;
      queries.push({
        hash: query.queryHash,
        updatedAt: query.state.dataUpdatedAt,
        invalidated: query.state.isInvalidated,
        paged: query.queryType === 'infinite',
        ...(long && { size }),
      });
    }
    for (const saved of this.#unread.values()) {
      if (longRoom > 0) queries.push(saved);
      longRoom -= saved.size ?? 0;
    }
    cacheStorage.set(this.key, JSON.stringify({ timestamp, buster, queries } satisfies Index));
    const kept = new Set(queries.map(({ hash }) => hash));
    for (const hash of [...this.#written.keys()]) if (!kept.has(hash)) this.#removePart(hash);
  }

  async #write(query: Query, removals: number): Promise<boolean> {
    const { queryHash } = query;
    const pieces = piecesOf(query);
    const known = this.#written.get(queryHash)?.pieces;
    if (known?.length === pieces.length && known.every((piece, i) => piece === pieces[i])) return false;
    const text = await textOf(query);
    if (this.#removals !== removals) return false;
    const long = isLong(query);
    if (this.#written.get(queryHash)?.long !== long) this.#removePart(queryHash);
    (long ? longLists() : cacheStorage).set(this.#partKey(queryHash), text);
    this.#written.set(queryHash, { pieces, size: text.length, long });
    return true;
  }

  #removePart(hash: string): void {
    const long = this.#written.get(hash)?.long;
    (long ? longLists() : cacheStorage).remove(this.#partKey(hash));
    this.#written.delete(hash);
    this.#unread.delete(hash);
  }

  restoreClient(): PersistedClient | undefined {
    const index = this.#readIndex();
    if (!index) return undefined;
    const queries = index.queries.flatMap((saved) => {
      const { hash, size } = saved;
      if (Date.now() - saved.updatedAt > MAX_AGE_MS) return [];
      if (size === undefined) return this.#read(saved) ?? [];
      this.#unread.set(hash, saved);
      this.#written.set(hash, { pieces: [], size, long: true });
      return [];
    });
    this.#removeStrays();
    const { timestamp, buster } = index;
    return { timestamp, buster, clientState: { mutations: [], queries } };
  }

  #read(saved: SavedQuery): Query | null {
    const { hash, size } = saved;
    const long = size !== undefined;
    const text = (long ? longLists() : cacheStorage).getString(this.#partKey(hash));
    const data = parse(text);
    if (text === undefined || data === undefined) {
      this.#removePart(hash);
      return null;
    }
    const query = restored(saved, data);
    this.#written.set(hash, { pieces: piecesOf(query), size: text.length, long });
    return query;
  }

  /** For a page that asks for a list of which nothing is in memory yet. What was changed since the start isn't in it. */
  readLong(hash: string): Query['state'] | null {
    const saved = this.#unread.get(hash);
    this.#unread.delete(hash);
    if (!saved) return null;
    this.#removeStrays(longLists());
    return this.#read({ ...saved, invalidated: true })?.state ?? null;
  }

  removeClient(): void {
    this.forget();
    cacheStorage.remove(this.key);
    this.#removeStrays();
    this.#removeStrays(longLists());
  }

  /** The store holds nothing of it any more. */
  forget(): void {
    this.#removals++;
    this.#next = null;
    this.#written.clear();
    this.#unread.clear();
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
  longLists().clearAll();
  for (const cache of caches.values()) cache.forget();
}
