import { act, renderHook, waitFor } from '@testing-library/react';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ApiAccess, useSessionStore } from '@/accounts/session';
import { getItem, getViews } from '@/api/browse';
import { clearQueryCache, queryClient, queryKeys } from '@/api/cache';
import { useLibrary } from '@/api/hooks';
import { fetchItems } from '@/api/lists';
import { useMusicShelf, useMusicTab } from '@/api/musicHooks';
import { setFavorite } from '@/api/userData';
import { useToastStore } from '@/ui/toast';
import { films, wrapper } from '../../tests/unit/queries';
import { type Account, startServer } from '../../tests/unit/server';
import { useIsFavourite } from './favourites';
import { like, useLike } from './like';

let server: Awaited<ReturnType<typeof startServer>>;
let me: Account;
let account: ApiAccess;
let songId = '';
beforeAll(async () => {
  server = await startServer();
  me = await server.account('admin');
  const { api, ...session } = me;
  useSessionStore.getState().signIn(session);
  account = {
    api: me.api,
    session: me,
    userId: me.userId,
    scope: me,
    server: { baseUrl: me.serverUrl, ...me },
  };
  const [song] = await fetchItems(me.api, '/Items', {
    userId: me.userId,
    recursive: true,
    includeItemTypes: ['Audio'],
    isFavorite: false,
  });
  songId = song?.Id ?? '';
});
beforeEach(clearQueryCache);
afterEach(() => server.heal());
afterAll(() => server.close());

const saved = async () => (await getItem(me.api, me.userId, songId)).UserData?.IsFavorite;
const shown = () => renderHook(() => useIsFavourite(me.userId, { Id: songId })).result.current;
const asked = async () => (await server.requests(/UserFavoriteItems/)).map(({ method }) => method);

test('of quick presses the server hears what is left of them', async () => {
  await server.fail({ path: 'UserFavoriteItems', delayMs: 100, times: 1 });
  const first = like(account, songId, true);
  void like(account, songId, false);
  void like(account, songId, true);
  expect(shown()).toBe(true);
  await first;
  expect(await saved()).toBe(true);
  expect(await asked()).toEqual(['POST']);
});

test('what the server refuses is taken back, unless it was taken back already', async () => {
  await server.fail({ path: 'UserFavoriteItems', status: 500, times: 1 });
  await like(account, songId, false);
  expect(shown()).toBe(true);
  expect(useToastStore.getState().current?.text).toBe('Server error');

  useToastStore.getState().hide();
  await server.fail({ path: 'UserFavoriteItems', status: 500, delayMs: 100, times: 1 });
  const first = like(account, songId, false);
  void like(account, songId, true);
  await first;
  expect(shown()).toBe(true);
  expect(useToastStore.getState().current).toBe(null);
  expect(await saved()).toBe(true);
});

test('what is taken back is undone on the server, too, when only its answer was lost', async () => {
  await server.fail({ path: 'UserFavoriteItems', bytes: 1, delayMs: 50, times: 1 });
  const first = like(account, songId, false);
  void like(account, songId, true);
  await first;
  expect([shown(), await saved()]).toEqual([true, true]);
});

test('an open page shows what the server has: after a lost answer, and after a press on another device', async () => {
  const { result } = renderHook(() => useLike({ Id: songId }), { wrapper });
  await waitFor(() => expect(result.current.liked).toBe(true));
  await server.fail({ path: 'UserFavoriteItems', bytes: 1, times: 1 });
  await act(() => like(account, songId, false));
  expect(await saved()).toBe(false);
  await waitFor(() => expect(result.current.liked).toBe(false));

  await setFavorite(me.api, me.userId, songId, true);
  await act(() => queryClient.refetchQueries({ queryKey: queryKeys.item(me, songId) }));
  expect(result.current.liked).toBe(true);
});

test('a page that was asked for before the press, and comes after it, leaves the heart as it is', async () => {
  await like(account, songId, false);
  await server.forget();
  await server.fail({ path: `/Items/${songId}$`, speed: 5000, times: 1 });
  const { result } = renderHook(() => useLike({ Id: songId }), { wrapper });
  await vi.waitFor(async () => expect(await server.requests(/Items/)).toHaveLength(1));
  await act(() => like(account, songId, true));
  await waitFor(() => expect(queryClient.isFetching()).toBe(0));
  expect(result.current.liked).toBe(true);
});

function useLists(musicId: string) {
  const byName = { ...films, sortBy: 'SortName' as const };
  return {
    Movie: { all: useLibrary(byName), favourites: useLibrary({ ...byName, favorites: true }) },
    Audio: { all: useMusicTab(musicId, 'songs'), favourites: useMusicTab(musicId, 'liked') },
    MusicAlbum: {
      all: useMusicShelf(musicId, 'newReleases'),
      favourites: useMusicShelf(musicId, 'favouriteAlbums'),
    },
  };
}

test.each(['Movie', 'Audio', 'MusicAlbum'] as const)(
  'a heart that is pressed in a player reaches the open list of favourites, and no other need load anew: %s',
  async (type) => {
    const query = { userId: me.userId, recursive: true, includeItemTypes: [type], isFavorite: false };
    const [item = {}] = await fetchItems(me.api, '/Items', query);
    const music = (await getViews(me.api, me.userId)).find(
      ({ CollectionType }) => CollectionType === 'music',
    );
    const { result } = renderHook(() => useLists(music?.Id ?? '')[type], { wrapper });
    const { result: player } = renderHook(() => useLike(item), { wrapper });
    await waitFor(() => expect(queryClient.isFetching()).toBe(0));
    const { dataUpdatedAt } = result.current.all;
    player.current.toggle();
    await waitFor(() => expect(JSON.stringify(result.current.favourites.data)).toContain(item.Id));
    expect(result.current.all).toMatchObject({ dataUpdatedAt, isStale: false });
  },
);
