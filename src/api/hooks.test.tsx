import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { cacheStorage } from '@/accounts/stores';
import { useOnlineStore } from '@/net/reachability';
import { films, wrapper } from '../../tests/unit/queries';
import { type Account, startServer } from '../../tests/unit/server';
import type { LibraryQuery } from './browse';
import { CACHE_BUSTER, clearQueryCache, persisterFor, queryClient, queryKeys } from './cache';
import { DataProvider } from './dataProvider';
import { useHasNoTitles } from './homeHooks';
import { useChildren, useFirstEntries, useItem, useLibrary } from './hooks';
import { nextPage } from './pages';
import { useBrowseRows } from './searchHooks';
import { setFavorite, setPlayed } from './userData';

const saved = vi.hoisted(() => ({
  item: null as BaseItemDto | null,
  children: null as BaseItemDto[] | null,
  titles: [] as BaseItemDto[],
}));
vi.mock('@/downloads/shelf', () => ({
  downloadedItem: () => saved.item,
  downloadedChildren: () => saved.children,
  downloadedTitles: () => saved.titles,
}));

let server: Awaited<ReturnType<typeof startServer>>;
let family: Account;
let admin: Account;
beforeAll(async () => {
  server = await startServer();
  family = await server.account('family');
  admin = await server.account('admin');
  const { api, ...session } = family;
  useSessionStore.getState().signIn(session);
});
beforeEach(() => {
  clearQueryCache();
  return server.forget();
});
afterEach(() => {
  Object.assign(saved, { item: null, children: null, titles: [] });
  useOnlineStore.setState({ reachable: true, checkedAt: Date.now() });
  return server.heal();
});
afterAll(() => server.close());

/** Everything a grid shows after it was scrolled to its end. */
async function scrollThrough(query: LibraryQuery): Promise<BaseItemDto[]> {
  const { result } = renderHook(() => useLibrary(query), { wrapper });
  await waitFor(() => expect(result.current.isSuccess).toBe(true));
  while (result.current.hasNextPage) await act(() => result.current.fetchNextPage());
  return result.current.data?.pages.flatMap(({ items }) => items) ?? [];
}

test('a shuffled library holds no film twice', async () => {
  const items = await scrollThrough({ ...films, includeItemTypes: ['Movie', 'Episode'] });
  expect((await server.requests(/Items$/)).length).toBeGreaterThan(2);
  expect(new Set(items.map(({ Id }) => Id)).size).toBe(items.length);
});

test('the first entries of a long playlist come before all of them', async () => {
  const Ids = (await scrollThrough({ ...films, includeItemTypes: ['Audio'], sortBy: 'SortName' }))
    .slice(0, 50)
    .map(({ Id }) => Id);
  const { Id } = await family.api.post<{ Id: string }>('/Playlists', {
    Name: 'Long',
    Ids,
    MediaType: 'Audio',
  });
  await server.forget();
  const openLong = () => openSaved(() => useFirstEntries({ Id, ChildCount: 2000 }, 'playlist', true));
  const isThere = ({ result }: ReturnType<typeof openLong>) =>
    waitFor(() => expect(result.current.map((item) => item.Id)).toEqual(Ids.slice(0, 30)));
  const long = openLong();
  await isThere(long);
  renderHook(() => useFirstEntries({ Id, ChildCount: 50 }, 'playlist', true), { wrapper });
  renderHook(() => useFirstEntries({ Id, ChildCount: 2000 }, 'playlist', false), { wrapper });
  expect(await server.requests(/Playlists/)).toHaveLength(1);

  // The next start has them, too.
  await endApp(long);
  await isThere(openLong());
});

test('a long list that is loaded anew asks the server once, not page by page', async () => {
  const query: LibraryQuery = { ...films, includeItemTypes: ['Audio'], sortBy: 'SortName' };
  const before = await scrollThrough(query);
  const pages = (await server.requests(/Items$/)).length;
  expect(pages).toBeGreaterThan(5);
  await server.forget();
  await queryClient.invalidateQueries({ refetchType: 'all' });
  expect((await server.requests(/Items$/)).length).toBe(Math.ceil(before.length / 600));
  expect(await scrollThrough(query)).toEqual(before);
  expect(await server.requests(/Items$/)).toHaveLength(Math.ceil(before.length / 600));
});

test('no title is missed when others leave the list while it is looked through', async () => {
  const query: LibraryQuery = {
    ...films,
    includeItemTypes: ['Episode'],
    sortBy: 'SortName',
    played: 'unplayed',
  };
  const { result } = renderHook(() => useLibrary(query), { wrapper });
  await waitFor(() => expect(result.current.isSuccess).toBe(true));
  const [first, , , last] = result.current.data?.pages[0]?.items ?? [];
  for (const item of [first, last]) await setPlayed(family.api, family.userId, item?.Id ?? '', true);
  while (result.current.hasNextPage) await act(() => result.current.fetchNextPage());
  const shown = result.current.data?.pages.flatMap(({ items }) => items.map(({ Id }) => Id));
  clearQueryCache();
  for (const { Id } of await scrollThrough(query)) expect(shown).toContain(Id);
});

test('a mixed library lists no finished show as unplayed', async () => {
  const mixed: LibraryQuery = {
    ...films,
    includeItemTypes: ['Movie', 'Series'],
    sortBy: 'SortName',
    played: 'unplayed',
  };
  const shows = (await scrollThrough(mixed)).filter(({ Type }) => Type === 'Series');
  expect(shows.length).toBeGreaterThan(2);
  expect(shows.filter(({ UserData }) => UserData?.Played)).toEqual([]);
  const all = await scrollThrough({ ...mixed, played: '' });
  expect(all.filter(({ Type }) => Type === 'Series').length).toBeGreaterThan(shows.length);
});

test.each([
  ['ends with the last full page', 60, 60, 120, undefined],
  ['goes on', 60, 0, 61, 60],
  ['ends with an empty page', 0, 60, 200, undefined],
])('paging %s', (_, count, startIndex, total, next) => {
  expect(nextPage({ items: Array(count).fill({}), startIndex, total })).toBe(next);
});

test('a page begins with its tile’s item, if it is the same one', async () => {
  const { result } = renderHook(() => [useItem('a', { Id: 'a' }), useItem('b', { Id: 'a' })], { wrapper });
  expect(result.current.map(({ data }) => data)).toEqual([{ Id: 'a' }, undefined]);
});

test('offline, a downloaded film opens without a request and its album’s songs are listed', async () => {
  useOnlineStore.setState({ reachable: false, checkedAt: Date.now() });
  Object.assign(saved, { item: { Id: 'film' }, children: [{ Id: 'song' }] });
  const { result } = renderHook(() => [useItem('film').data, useChildren('album', 'tracks').data], {
    wrapper,
  });
  await waitFor(() => expect(result.current).toEqual([{ Id: 'film' }, [{ Id: 'song' }]]));
  expect(await server.requests()).toEqual([]);

  const top = renderHook(() => useChildren('artist', 'artistSongs'), { wrapper });
  await waitFor(() => expect(top.result.current.isFetched).toBe(true));
  expect(top.result.current.data).not.toEqual([{ Id: 'song' }]);
});

test('offline, the favourites of a library are those of the saved titles that have a heart', async () => {
  useOnlineStore.setState({ reachable: false, checkedAt: Date.now() });
  const liked = { Id: 'liked', UserData: { IsFavorite: true } } as BaseItemDto;
  saved.titles = [{ Id: 'other' }, liked];
  const { result } = renderHook(() => useLibrary({ ...films, favorites: true }).data, { wrapper });
  await waitFor(() => expect(result.current?.pages[0]?.items).toEqual([liked]));
});

test('offline, a show of which only episodes were saved keeps the heart and the texts that the server told last', async () => {
  const [{ Id = '' } = {}] = await scrollThrough({ ...films, includeItemTypes: ['Series'] });
  await setFavorite(family.api, family.userId, Id, true);
  const { result } = renderHook(() => useItem(Id), { wrapper });
  await waitFor(() => expect(result.current.isSuccess).toBe(true));
  useOnlineStore.setState({ reachable: false, checkedAt: Date.now() });
  saved.item = { Id, Name: 'From the device' };
  void result.current.refetch();
  await waitFor(() =>
    expect(result.current.data).toMatchObject({
      ...saved.item,
      Overview: expect.any(String),
      UserData: { IsFavorite: true },
    }),
  );
});

/** As the root of the app mounts it. */
function openSaved<Result>(look: () => Result) {
  const { session } = useSessionStore.getState();
  const scope = session && { serverId: session.serverId, userId: session.userId };
  return renderHook(look, {
    wrapper: ({ children }: { children: ReactNode }) => <DataProvider scope={scope}>{children}</DataProvider>,
  });
}

/** Once it has saved what it shows. The server goes, too. */
async function endApp({ unmount }: { unmount(): void }): Promise<void> {
  const save = vi.spyOn(cacheStorage, 'set').mockClear();
  await waitFor(() => expect(save).toHaveBeenCalled());
  await new Promise((resolve) => setTimeout(resolve, 50));
  unmount();
  queryClient.clear();
  await server.fail({ path: '.', drop: true });
}

const openLibrary = () => openSaved(() => useLibrary(films));

test('a library opens from the saved cache with the server stopped, and only for its user', async () => {
  const first = openLibrary();
  await waitFor(() => expect(first.result.current.data?.pages[0]?.items.length).toBeGreaterThan(20));
  const before = first.result.current.data;
  await endApp(first);

  const again = openLibrary();
  expect(again.result.current.data).toEqual(before);
  again.unmount();

  const { api, ...session } = admin;
  useSessionStore.getState().signIn(session);
  const stranger = openLibrary();
  await waitFor(() => expect(stranger.result.current.failureCount).toBe(1));
  expect(stranger.result.current.data).toBeUndefined();
});

test('what is to be saved is not gathered at each answer', async () => {
  useSessionStore.getState().signIn(family);
  openLibrary();
  const gather = vi.spyOn(queryClient.getQueryCache(), 'getAll');
  queryClient.setQueryData(queryKeys.item(family, 'a'), { Id: 'a' });
  await Promise.resolve();
  expect(gather).not.toHaveBeenCalled();
  gather.mockRestore();
});

test('a saved cache that is broken is forgotten, and the app starts all the same', () => {
  const { key } = persisterFor(family);
  const queries = [{ hash: 'cut off', updatedAt: Date.now(), invalidated: false, paged: false }];
  cacheStorage.set(key, JSON.stringify({ timestamp: Date.now(), buster: CACHE_BUSTER, queries }));
  cacheStorage.set(`${key}/cut off`, '[]');
  useSessionStore.getState().signIn(family);
  expect(openLibrary().result.current.isPending).toBe(true);
  expect(cacheStorage.getString(key)).toBeUndefined();
});

test('a browse row that fails leaves the others', async () => {
  const query = {
    types: ['Movie' as const],
    sortBy: ['SortName' as const],
    sortOrder: ['Ascending' as const],
  };
  const rows = ['a', 'b', 'none'].map((key, i) => ({ key, title: key, query: { ...query, limit: i + 1 } }));
  rows[2] = { key: 'none', title: 'none', query: { ...query, types: ['MusicVideo' as never], limit: 3 } };
  await server.fail({ path: '/Items$', status: 404, times: 1 });
  const { result } = renderHook(() => useBrowseRows('all', rows), { wrapper });
  await waitFor(() => expect(result.current.data).toHaveLength(1));

  await server.fail({ path: '/Items$', status: 404 });
  const failing = renderHook(() => useBrowseRows('again', rows), { wrapper });
  await waitFor(() => expect(failing.result.current.isError).toBe(true));
});

test('a server without new titles has none only when it says so', async () => {
  await server.fail({ path: '/Latest$', json: [] });
  await server.fail({ path: '/Items$', json: { Items: [] }, times: 1 });
  const { result } = renderHook(() => useHasNoTitles(['films']), { wrapper });
  await waitFor(() => expect(result.current).toBe(true));
  await queryClient.invalidateQueries();
  await waitFor(() => expect(result.current).toBe(false));
});
