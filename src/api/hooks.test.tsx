import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { QueryClientProvider } from '@tanstack/react-query';
import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { useOnlineStore } from '@/net/reachability';
import { type Account, startServer } from '../../tests/unit/server';
import type { LibraryQuery } from './browse';
import { clearQueryCache, queryClient } from './cache';
import { useBrowseRows, useChildren, useItem, useLibrary } from './hooks';
import { nextPage } from './pages';

const saved = vi.hoisted(() => ({
  item: null as BaseItemDto | null,
  children: null as BaseItemDto[] | null,
}));
vi.mock('@/downloads/port', () => ({
  downloadedItem: () => saved.item,
  downloadedChildren: () => saved.children,
}));

let server: Awaited<ReturnType<typeof startServer>>;
let family: Account;
beforeAll(async () => {
  server = await startServer();
  family = await server.account('family');
  const { api, ...session } = family;
  useSessionStore.getState().signIn(session);
});
beforeEach(() => {
  clearQueryCache();
  return server.forget();
});
afterEach(() => {
  Object.assign(saved, { item: null, children: null });
  useOnlineStore.setState({ reachable: true, checkedAt: Date.now() });
  return server.heal();
});
afterAll(() => server.close());

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
);

const films: LibraryQuery = {
  parentId: '',
  includeItemTypes: ['Movie'],
  sortBy: 'Random',
  sortOrder: 'Ascending',
  played: '',
  favorites: false,
  genres: [],
  years: [],
};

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
