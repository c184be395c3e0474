import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { clearQueryCache, queryClient, queryKeys } from '@/api/cache';
import { fetchItems } from '@/api/lists';
import { createPlaylist, getPlaylistEntries } from '@/api/playlists';
import { useToastStore } from '@/ui/toast';
import { type Account, startServer } from '../../tests/unit/server';
import { addItems, moveItem, remove, removeItems, rename } from './operations';
import { recentPlaylistIds } from './recent';

vi.mock('expo-router', () => import('../../tests/unit/router'));

let server: Awaited<ReturnType<typeof startServer>>;
let me: Account;
let songs: BaseItemDto[];
beforeAll(async () => {
  server = await startServer();
  me = await server.account('admin');
  const { api, ...session } = me;
  useSessionStore.getState().signIn(session);
  songs = await fetchItems(api, '/Items', {
    userId: me.userId,
    recursive: true,
    includeItemTypes: ['Audio'],
    limit: 450,
  });
});
beforeEach(clearQueryCache);
afterEach(() => server.heal());
afterAll(() => server.close());

const idsOf = (items: readonly BaseItemDto[]) => items.flatMap(({ Id }) => Id ?? []);
const toastText = () => useToastStore.getState().current?.text;

/** A playlist whose entries a page shows. */
async function openPlaylist(count: number) {
  const Id = await createPlaylist(me.api, me.userId, 'Drive', idsOf(songs.slice(0, count)), 'Audio');
  const onServer = () => getPlaylistEntries(me.api, me.userId, Id);
  const key = queryKeys.children(me, Id, 'playlist');
  queryClient.setQueryData(key, await onServer());
  const shown = () => idsOf(queryClient.getQueryData<BaseItemDto[]>(key) ?? []);
  return { playlist: { Id, Name: 'Drive' }, Id, key, shown, onServer: async () => idsOf(await onServer()) };
}

test('a queue of hundreds goes in, in its order', async () => {
  const { playlist, onServer } = await openPlaylist(0);
  const queue = [...songs].reverse();
  expect(await addItems(playlist, queue)).toBe(true);
  expect(await onServer()).toEqual(idsOf(queue));
  expect(toastText()).toBe('Added to Drive');
  expect(recentPlaylistIds()[0]).toBe(playlist.Id);
  expect(await addItems(playlist, [{ Name: 'without an id' }])).toBe(false);
});

test('songs that are added one after the other keep that order', async () => {
  const { playlist, onServer } = await openPlaylist(0);
  await server.fail({ method: 'POST', path: 'Items$', delayMs: 200, times: 1 });
  await Promise.all([addItems(playlist, songs.slice(3, 4)), addItems(playlist, songs.slice(0, 2))]);
  expect(await onServer()).toEqual(idsOf([3, 0, 1].map((at) => songs[at] ?? {})));
});

test('moves show at once and reach the server in their order', async () => {
  const { Id, shown, onServer } = await openPlaylist(4);
  const [a, b, c, d] = shown();
  const moves = [moveItem(Id, 0, 3), moveItem(Id, 0, 2)];
  await vi.waitFor(() => expect(shown()).toEqual([c, d, b, a]));
  await Promise.all(moves);
  expect(await onServer()).toEqual([c, d, b, a]);
});

test('what the server refuses is undone, and said', async () => {
  const { playlist, Id, key, shown } = await openPlaylist(3);
  const before = shown();
  await server.fail({ path: `/Playlists/${Id}`, status: 403 });
  await moveItem(Id, 0, 2);
  expect(shown()).toEqual(before);
  expect(toastText()).toBe('No access');
  // A row that was swiped away comes back on "false".
  expect(await removeItems(Id, queryClient.getQueryData<BaseItemDto[]>(key)?.slice(0, 1) ?? [])).toBe(false);
  expect(shown()).toEqual(before);
  expect(await removeItems(Id, [{ Id: 'song' }])).toBe(false);

  const itemKey = queryKeys.item(me, Id);
  queryClient.setQueryData(itemKey, playlist);
  const renaming = rename(playlist, 'Long  drive');
  expect(queryClient.getQueryData(itemKey)).toMatchObject({ Name: 'Long drive' });
  expect(await renaming).toBe(false);
  expect(queryClient.getQueryData(itemKey)).toMatchObject({ Name: 'Drive' });
});

test('a name that stays the same is no request', async () => {
  await server.forget();
  expect(await rename({ Id: 'list', Name: 'Drive' }, ' Drive ')).toBe(true);
  expect(await rename({ Id: 'list', Name: 'Drive' }, ' ')).toBe(true);
  expect(await server.requests()).toEqual([]);
});

test('a deleted playlist is no longer among those used last', async () => {
  const { playlist, Id } = await openPlaylist(1);
  await addItems(playlist, songs.slice(1, 2));
  await server.fail({ method: 'DELETE', path: `/Items/${Id}`, status: 500, times: 1 });
  expect(await remove(playlist)).toBe(false);
  expect(recentPlaylistIds()).toContain(Id);
  expect(await remove(playlist)).toBe(true);
  expect(recentPlaylistIds()).not.toContain(Id);
});
