import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { renderHook, waitFor } from '@testing-library/react';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { useOnlineStore } from '@/net/reachability';
import { films, wrapper } from '../../tests/unit/queries';
import { type Account, startServer } from '../../tests/unit/server';
import { refetchFailed, refetchFailedInTime } from './askAgain';
import { getEpisodes, getSeasons } from './browse';
import { clearQueryCache, queryClient } from './cache';
import { useEpisodes, useLibrary, useViews } from './hooks';

const saved = vi.hoisted(() => ({ children: null as BaseItemDto[] | null }));
vi.mock('@/downloads/shelf', () => ({
  downloadedItem: () => null,
  downloadedChildren: () => saved.children,
  downloadedTitles: () => [],
}));

let server: Awaited<ReturnType<typeof startServer>>;
let family: Account;
beforeAll(async () => {
  server = await startServer();
  family = await server.account('family');
  const { api, ...session } = family;
  useSessionStore.getState().signIn(session);
});
beforeEach(clearQueryCache);
afterEach(() => server.heal());
afterAll(() => server.close());

const reachable = (is: boolean) => useOnlineStore.setState({ reachable: is, checkedAt: Date.now() });

test('a list that broke off goes on where it did', async () => {
  const { result } = renderHook(
    () => {
      const { data, isError, fetchNextPage } = useLibrary(films);
      return { data, isError, fetchNextPage };
    },
    { wrapper },
  );
  await waitFor(() => expect(result.current.data?.pages).toHaveLength(1));
  const first = result.current.data?.pages[0];
  await server.fail({ path: '/Items$', status: 404 });
  void result.current.fetchNextPage();
  await waitFor(() => expect(result.current.isError).toBe(true));
  await server.heal();
  refetchFailed();
  await waitFor(() => expect(result.current.data?.pages).toHaveLength(2));
  expect(result.current.data?.pages[0]).toBe(first);
});

test('what fails while the server is there is asked for now and then, and stays on the screen meanwhile', async () => {
  reachable(true);
  await server.fail({ path: 'UserViews', status: 500 });
  const shown = new Set<string>();
  const { result } = renderHook(
    () => {
      const { status, data } = useViews();
      shown.add(status);
      return { status, data };
    },
    { wrapper },
  );
  await waitFor(() => expect(result.current.status).toBe('error'));
  shown.clear();
  await server.heal();
  refetchFailedInTime();
  expect(queryClient.isFetching()).toBe(0);
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 6000);
  refetchFailedInTime();
  vi.restoreAllMocks();
  await waitFor(() => expect(result.current.data?.length).toBeGreaterThan(3));
  expect([...shown]).toEqual(['error', 'success']);
});

test('what always fails, or always takes too long, is asked for ever more seldom', () => {
  const query = queryClient.getQueryCache().build(queryClient, { queryKey: ['rows'] });
  const isAskedFor = (errorUpdateCount: number, afterMs: number, status?: number) => {
    const error = Object.assign(new Error(), { status });
    const failure = { status: 'error' as const, error, errorUpdatedAt: Date.now() - afterMs };
    query.setState({ ...failure, errorUpdateCount, isInvalidated: false });
    refetchFailedInTime();
    return query.state.isInvalidated;
  };
  expect([isAskedFor(1, 5000), isAskedFor(12, 60_000), isAskedFor(12, 300_000)]).toEqual([true, false, true]);
  // A new sign-in may have brought another key since.
  expect([isAskedFor(1, 5000, 401), isAskedFor(1, 5000, 404)]).toEqual([true, false]);
});

test('the episodes saved on the device make way for all of them', async () => {
  const { api, userId } = family;
  const shows = await api.get<{ Items: BaseItemDto[] }>('/Items', {
    userId,
    recursive: true,
    includeItemTypes: ['Series'],
  });
  const series = shows.Items[0]?.Id ?? '';
  const season = (await getSeasons(api, userId, series))[0]?.Id ?? '';
  const all = await getEpisodes(api, userId, series, season);
  saved.children = all.slice(0, 1);
  reachable(false);
  const { result } = renderHook(() => useEpisodes(series, season), { wrapper });
  await waitFor(() => expect(result.current.data).toHaveLength(1));
  reachable(true);
  refetchFailed();
  await waitFor(() => expect(result.current.data).toHaveLength(all.length));
});
