import { QueryClient, QueryObserver } from '@tanstack/react-query';
import { persistQueryClientRestore, persistQueryClientSave } from '@tanstack/react-query-persist-client';
import { AxiosError, type InternalAxiosRequestConfig } from 'axios';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { cacheStorage, storage } from '@/accounts/stores';
import { useOnlineStore } from '@/net/reachability';
import type { LibraryQuery } from './browse';
import {
  applyLiteQueryCache,
  CACHE_BUSTER,
  CACHE_MAX_AGE,
  clearQueryCache,
  dropOtherScopes,
  inScope,
  LITE_GC_TIME,
  persisterFor,
  queryClient,
  queryKeys,
  shouldPersistQuery,
} from './cache';

const anna = { serverId: 'den', userId: 'anna' };
const ben = { serverId: 'den', userId: 'ben' };
const DAY = 24 * 60 * 60_000;

beforeEach(() => {
  vi.useFakeTimers();
  clearQueryCache();
});
afterEach(() => vi.useRealTimers());

/** What the root of the app does: everything that holds data, of this account. */
const save = (scope = anna, buster = CACHE_BUSTER) =>
  persistQueryClientSave({
    queryClient,
    persister: persisterFor(scope),
    buster,
    dehydrateOptions: {
      shouldDehydrateQuery: (query) =>
        query.state.data !== undefined && inScope(query.queryKey, scope) && shouldPersistQuery(query),
    },
  });

async function restart(scope = anna) {
  const client = new QueryClient();
  const persister = persisterFor(scope);
  await persistQueryClientRestore({
    queryClient: client,
    persister,
    buster: CACHE_BUSTER,
    maxAge: CACHE_MAX_AGE,
  });
  return client;
}

const keysOf = (client: QueryClient) =>
  client
    .getQueryCache()
    .getAll()
    .map(({ queryKey }) => queryKey.slice(3));

test('the order in which filters were chosen makes no other list', () => {
  const query = {
    parentId: 'films',
    sortBy: 'SortName',
    sortOrder: 'Ascending',
    played: '',
    favorites: false,
  };
  const library = (genres: string[], years: number[]) =>
    queryKeys.library(anna, { ...query, includeItemTypes: ['Movie'], genres, years } as LibraryQuery);
  expect(library(['Drama', 'Crime'], [2020, 999])).toEqual(library(['Crime', 'Drama'], [999, 2020]));
});

test('an account finds its lists again after a restart, and never those of another', async () => {
  queryClient.setQueryData(queryKeys.views(anna), ['Films']);
  queryClient.setQueryData(queryKeys.views(ben), ['Private']);
  queryClient.setQueryData(queryKeys.search(anna, 'harbour'), ['Harbour Lights']);
  await save();
  await vi.advanceTimersByTimeAsync(2100);
  const anew = await restart();
  expect(keysOf(anew)).toEqual([['views']]);
  expect(anew.getQueryData(queryKeys.views(anna))).toEqual(['Films']);
  expect(keysOf(await restart(ben))).toEqual([]);

  dropOtherScopes(ben);
  expect(keysOf(queryClient)).toEqual([['views']]);
  dropOtherScopes(null);
  expect(keysOf(queryClient)).toEqual([]);
});

test('what was done right before the app is left is saved, and looked at anew all the same', async () => {
  const see = (visibilityState: string) => {
    Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  };
  const queryKey = queryKeys.views(anna);
  for (const list of [queryKey, queryKeys.me(anna)]) queryClient.setQueryData(list, ['Films']);
  await save();
  see('hidden');
  // Timers stand still by now.
  for (let turn = 0; turn < 20; turn++) await Promise.resolve();
  see('visible');
  const anew = await restart();
  expect(keysOf(anew)).toHaveLength(2);
  expect(anew.getQueryCache().find({ queryKey })?.isStaleByTime(60_000)).toBe(true);
});

test('a request that failed leaves its access token out of what is saved', async () => {
  const queryKey = queryKeys.views(anna);
  queryClient.setQueryData(queryKey, ['Films']);
  const config = { headers: { Authorization: 'Token="secret"' } } as unknown as InternalAxiosRequestConfig;
  const queryFn = () => Promise.reject(new AxiosError('down', 'ERR_NETWORK', config));
  await queryClient.fetchQuery({ queryKey, queryFn, staleTime: 0, retry: false }).catch(() => {});
  const set = vi.spyOn(cacheStorage, 'set');
  await save();
  await vi.advanceTimersByTimeAsync(2100);
  expect(set.mock.calls.length).toBeGreaterThan(1);
  expect(JSON.stringify(set.mock.calls)).not.toContain('secret');
  expect((await restart()).getQueryState(queryKey)).toMatchObject({ status: 'success', data: ['Films'] });
  set.mockRestore();
});

test('only what changed is written again, and a damaged text costs one list', async () => {
  const [views, latest] = [queryKeys.views(anna), queryKeys.latest(anna, 'films')];
  queryClient.setQueryData(views, ['Films']);
  queryClient.setQueryData(latest, ['Harbour Lights']);
  await save();
  await vi.advanceTimersByTimeAsync(2100);
  const set = vi.spyOn(cacheStorage, 'set');
  queryClient.setQueryData(latest, ['Night Ferry']);
  await save();
  await vi.advanceTimersByTimeAsync(2100);
  const texts = set.mock.calls.map(([, text]) => text);
  set.mockRestore();
  expect(texts).toEqual(['["Night Ferry"]', expect.stringContaining('"timestamp"')]);

  cacheStorage.set(
    `rq.den.anna/${queryClient.getQueryCache().find({ queryKey: views })?.queryHash}`,
    '["Fil',
  );
  expect(keysOf(await restart())).toEqual([['latest', 'films']]);
});

test('what is saved has a limit: the top of long lists, and what was loaded last', async () => {
  const page = (startIndex: number) => ({ items: ['x'.repeat(60_000)], total: 900, startIndex });
  const pages = Array.from({ length: 20 }, (_, i) => page(i));
  for (let i = 0; i < 40; i++) {
    vi.advanceTimersByTime(1000);
    const key = queryKeys.latest(anna, String(i));
    const data = { pages, pageParams: pages.map(({ startIndex }) => startIndex) };
    await queryClient.fetchInfiniteQuery({
      queryKey: key,
      queryFn: () => pages[0],
      initialPageParam: 0,
      getNextPageParam: () => undefined,
    });
    queryClient.setQueryData(key, data);
  }
  await save();
  await vi.advanceTimersByTimeAsync(3000);
  const anew = await restart();
  const found = anew.getQueryCache().getAll();
  expect(found[0]?.queryKey[4]).toBe('39');
  expect(found.length).toBeLessThan(20);
  expect(found[0]?.state.data).toMatchObject({ pages: pages.slice(0, 5), pageParams: [0, 1, 2, 3, 4] });
});

test('a long list is whole after a restart, and takes no time before its page asks for it', async () => {
  const songs = Array.from({ length: 1234 }, (_, at) => ({ Id: `${at}`, Name: 'Song, "live"' }));
  const [long, views] = [queryKeys.children(anna, 'all', 'playlist'), queryKeys.views(anna)];
  queryClient.setQueryData(long, songs);
  queryClient.setQueryData(views, ['Films']);
  await save();
  await vi.advanceTimersByTimeAsync(3000);
  for (const start of [1, 2]) {
    queryClient.clear();
    const get = vi.spyOn(cacheStorage, 'getString');
    expect(keysOf(await restart())).toEqual([['views']]);
    expect(get.mock.calls.filter(([key]) => key.includes('playlist'))).toEqual([]);
    get.mockRestore();
    // Meanwhile other lists are saved.
    queryClient.setQueryData(views, [`Films ${start}`]);
    await save();
    await vi.advanceTimersByTimeAsync(3000);
  }
  const { data, isStale } = new QueryObserver(queryClient, { queryKey: long }).getCurrentResult();
  expect(data).toEqual(songs);
  expect(isStale).toBe(true);
  await save();
  await vi.advanceTimersByTimeAsync(3000);
  await restart();
  queryClient.clear();
  expect(new QueryObserver(queryClient, { queryKey: long }).getCurrentResult().data).toEqual(songs);
});

test('an old cache, another version and a removed account give nothing', async () => {
  queryClient.setQueryData(queryKeys.views(anna), ['Films']);
  await save(anna, 'v0');
  await vi.advanceTimersByTimeAsync(2100);
  expect(keysOf(await restart())).toEqual([]);

  await save();
  await vi.advanceTimersByTimeAsync(2100);
  expect(keysOf(await restart())).toEqual([['views']]);
  vi.setSystemTime(Date.now() + 8 * DAY);
  expect(keysOf(await restart())).toEqual([]);

  storage.set('settings.skip', 'kept');
  await save();
  persisterFor(anna).removeClient();
  await vi.advanceTimersByTimeAsync(5000);
  expect(keysOf(await restart())).toEqual([]);
  expect(storage.getString('settings.skip')).toBe('kept');
});

test('in lite mode unused data leaves the memory after minutes, in use or restored before or not', async () => {
  const count = () => keysOf(queryClient).length;
  const [seen, unseen] = [queryKeys.views(anna), queryKeys.me(anna)];
  queryClient.setQueryData(seen, ['Films']);
  queryClient.setQueryData(unseen, 'Anna');
  const leave = new QueryObserver(queryClient, { queryKey: seen, staleTime: DAY }).subscribe(() => {});

  applyLiteQueryCache(true);
  expect(count()).toBe(2);
  await vi.advanceTimersByTimeAsync(LITE_GC_TIME + 1000);
  expect(keysOf(queryClient)).toEqual([['views']]);
  leave();
  await vi.advanceTimersByTimeAsync(LITE_GC_TIME + 1000);
  expect(count()).toBe(0);

  queryClient.setQueryData(unseen, 'Anna');
  applyLiteQueryCache(false);
  await vi.advanceTimersByTimeAsync(6 * DAY);
  expect(count()).toBe(1);
  applyLiteQueryCache(true);
  expect(count()).toBe(0);
  applyLiteQueryCache(false);
});

test('nothing is asked again because the window or the network came back', async () => {
  const queryFn = vi.fn(async () => 'Anna');
  const stop = new QueryObserver(queryClient, {
    ...queryClient.defaultQueryOptions({ queryKey: queryKeys.me(anna), queryFn }),
    staleTime: 0,
  }).subscribe(() => {});
  await vi.advanceTimersByTimeAsync(10);
  for (const name of ['offline', 'online', 'focus', 'visibilitychange'])
    window.dispatchEvent(new Event(name));
  await vi.advanceTimersByTimeAsync(10);
  expect(queryFn).toHaveBeenCalledTimes(1);
  stop();
});

test.each([
  ['what the account may not see', { status: 401 }, true, 1],
  ['what is forbidden', { status: 403 }, true, 1],
  ['what is gone', { status: 404 }, true, 1],
  ['an error of the server', { status: 500 }, true, 3],
  ['a server that hangs', { code: 'ECONNABORTED' }, true, 1],
  ['a server that is known to be away', { code: 'ERR_NETWORK' }, false, 1],
])('%s is asked for in one go: %o, reachable %s, %i times', async (_, failure, reachable, times) => {
  useOnlineStore.setState({ reachable });
  const queryFn = vi.fn(() => Promise.reject(failure));
  const observer = new QueryObserver(
    queryClient,
    queryClient.defaultQueryOptions({ queryKey: queryKeys.me(anna), queryFn }),
  );
  const stop = observer.subscribe(() => {});
  await vi.advanceTimersByTimeAsync(60_000);
  expect(queryFn).toHaveBeenCalledTimes(times);
  stop();
});

test('"Clear cache" loads what is on the screen anew, and leaves it tied to the cache', async () => {
  const queryKey = queryKeys.views(anna);
  let films = 0;
  const observer = new QueryObserver(queryClient, { queryKey, queryFn: async () => ++films });
  const stop = observer.subscribe(() => {});
  queryClient.setQueryData(queryKeys.views(ben), ['Private']);
  await vi.advanceTimersByTimeAsync(10);
  clearQueryCache();
  await vi.advanceTimersByTimeAsync(10);
  expect(observer.getCurrentResult().data).toBe(2);
  queryClient.setQueryData(queryKey, 7);
  expect(observer.getCurrentResult().data).toBe(7);
  expect(queryClient.getQueryData(queryKeys.views(ben))).toBeUndefined();
  stop();
});

test('an evening of looking at titles leaves the rows of Home in what is saved', async () => {
  queryClient.setQueryData(queryKeys.views(anna), ['Films']);
  await vi.advanceTimersByTimeAsync(1000);
  for (let at = 0; at < 30; at++)
    queryClient.setQueryData(queryKeys.item(anna, `${at}`), { Overview: 'a'.repeat(100_000) });
  await save();
  await vi.advanceTimersByTimeAsync(4000);
  expect((await restart()).getQueryData(queryKeys.views(anna))).toEqual(['Films']);
});

test('what was loaded while the clock was ahead is loaded again', async () => {
  queryClient.setQueryData(queryKeys.views(anna), ['Films']);
  await save();
  await vi.advanceTimersByTimeAsync(2100);
  vi.setSystemTime(Date.now() - DAY);
  expect((await restart()).getQueryState(queryKeys.views(anna))?.isInvalidated).toBe(true);
});

test('a removed account leaves no text behind, even if the app ended in the middle of a save', () => {
  const part = `rq.den.anna/${JSON.stringify(queryKeys.views(anna))}`;
  cacheStorage.set(part, '["Films"]');
  persisterFor(anna).removeClient();
  expect(cacheStorage.getString(part)).toBeUndefined();
});
