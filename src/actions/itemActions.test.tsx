import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { act, renderHook, waitFor } from '@testing-library/react';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { bookByFile } from '@/api/books';
import { getItem } from '@/api/browse';
import { clearQueryCache, queryClient, queryKeys } from '@/api/cache';
import { useItem, useLibrary } from '@/api/hooks';
import { fetchItems } from '@/api/lists';
import { createPlaylist } from '@/api/playlists';
import { flushWholeOutbox } from '@/api/sendOutbox';
import { positions } from '@/audio/places';
import { putRecords } from '@/downloads/store';
import { checkServer } from '@/net/reachability';
import { keepPlace, outboxStore } from '@/outbox/outbox';
import { showAlert } from '@/platform/alert';
import { player } from '@/playback/player';
import { useToastStore } from '@/ui/toast';
import { savedRecord } from '../../tests/unit/downloads';
import { films as allFilms, wrapper } from '../../tests/unit/queries';
import { router } from '../../tests/unit/router';
import { type Account, startServer } from '../../tests/unit/server';
import { useIsFavourite } from './favourites';
import { useItemActions } from './itemActions';

const page = vi.hoisted(() => ({ id: '' }));
vi.mock('expo-router', async () => ({
  ...(await import('../../tests/unit/router')),
  useNavigationContainerRef: () => ({
    isReady: () => false,
    addListener: () => () => {},
    getCurrentRoute: () => ({ params: page }),
  }),
}));
vi.mock('@/platform/alert', () => ({ showAlert: vi.fn() }));

let server: Awaited<ReturnType<typeof startServer>>;
let me: Account;
let films: BaseItemDto[];
beforeAll(async () => {
  server = await startServer();
  me = await server.account('admin');
  const { api, ...session } = me;
  useSessionStore.getState().signIn(session);
  films = await fetchItems(api, '/Items', {
    userId: me.userId,
    recursive: true,
    includeItemTypes: ['Movie'],
    isPlayed: false,
    isFavorite: false,
    fields: ['CanDelete'],
  });
});
beforeEach(() => {
  clearQueryCache();
  vi.clearAllMocks();
});
afterEach(() => server.heal());
afterAll(() => server.close());

const toastText = () => useToastStore.getState().current?.text;

function actionsOf(item: BaseItemDto) {
  const { result } = renderHook(
    () => ({ ...useItemActions(item), isFavourite: useIsFavourite(me.userId, item) }),
    { wrapper },
  );
  const run = (id: string) => {
    const action = result.current.actions.find((one) => one.id === `builtin.${id}`);
    if (!action) throw new Error(`${id} is not offered`);
    return result.current.run(action);
  };
  const offers = (id: string) => result.current.actions.some((one) => one.id === `builtin.${id}`);
  return { run, offers, isFavourite: () => result.current.isFavourite };
}

test('a favourite shows at once, and no longer when the server refuses it', async () => {
  const [film = {}] = films;
  const { run, isFavourite } = actionsOf(film);
  await server.fail({ path: '/UserFavoriteItems/', status: 500, times: 1, delayMs: 200 });
  const refused = run('favorite');
  await waitFor(() => expect(isFavourite()).toBe(true));
  await act(() => refused);
  expect([isFavourite(), toastText()]).toEqual([false, 'Server error']);
  await act(() => run('favorite'));
  expect([isFavourite(), toastText()]).toEqual([true, 'Added to favourites']);
  expect((await getItem(me.api, me.userId, film.Id ?? '')).UserData?.IsFavorite).toBe(true);
});

test('a heart that is taken back at once is off, also when the server hears of neither press', async () => {
  const { run, isFavourite } = actionsOf(films[5] ?? {});
  await server.fail({ path: '/UserFavoriteItems/', status: 500, delayMs: 200 });
  const liked = run('favorite');
  await waitFor(() => expect(isFavourite()).toBe(true));
  await act(() => Promise.all([liked, run('unfavorite')]));
  // Of a request that failed nobody knows whether it arrived.
  expect([isFavourite(), toastText()]).toEqual([false, 'Server error']);
});

test('a played mark shows in every list at once, and no longer when the server refuses it', async () => {
  const film = { ...films[1], UserData: { Key: '', Played: false, PlaybackPositionTicks: 5 } };
  const lists = {
    item: queryKeys.item(me, film.Id ?? ''),
    latest: queryKeys.latest(me, 'films'),
    music: queryKeys.music(me, 'films', 'all'),
  };
  queryClient.setQueryData(lists.item, film);
  queryClient.setQueryData(lists.latest, [films[2], film]);
  queryClient.setQueryData(lists.music, {
    pages: [{ items: [films[2]] }, { items: [film] }],
    pageParams: [],
  });
  const shown = () =>
    Object.values(lists).map((key) => {
      const text = JSON.stringify(queryClient.getQueryData(key));
      return [text.includes('"Played":true'), text.includes('"PlaybackPositionTicks":5')];
    });
  const before = shown();
  await server.fail({ path: '/UserPlayedItems/', status: 500, times: 1, delayMs: 50 });
  const refused = actionsOf(film).run('played');
  expect(shown()).toEqual(before.map(() => [true, false]));
  await refused;
  expect(shown()).toEqual(before);
});

test('a mark that is refused goes from what was loaded meanwhile, too', async () => {
  const [film = {}] = films;
  const { result } = renderHook(() => useItem(film.Id), { wrapper });
  await waitFor(() => expect(result.current.data).toBeDefined());
  await server.fail({ path: '/UserPlayedItems/', status: 500, times: 1, delayMs: 100 });
  const refused = actionsOf(film).run('played');
  await act(() => result.current.refetch());
  expect(result.current.data?.UserData?.Played).toBe(true);
  await act(() => refused);
  await waitFor(() => expect(result.current.data?.UserData?.Played).toBe(false));
});

test('a mark of a series of which only the answer was lost shows on its page', async () => {
  const query = { userId: me.userId, recursive: true, includeItemTypes: ['Series'], isPlayed: false };
  const [series = {}] = await fetchItems(me.api, '/Items', query);
  const { result } = renderHook(() => useItem(series.Id), { wrapper });
  await waitFor(() => expect(result.current.data).toBeDefined());
  const { run } = actionsOf(series);
  await server.fail({ path: '/UserPlayedItems/', bytes: 1, times: 1 });
  await act(() => run('played'));
  await waitFor(() => expect(result.current.data?.UserData?.Played).toBe(true));
});

test('without the server a press that fails takes nothing from the page of a show', async () => {
  const query = { userId: me.userId, recursive: true, isFavorite: false, isPlayed: false };
  const [series = {}] = await fetchItems(me.api, '/Items', { ...query, includeItemTypes: ['Series'] });
  const inside = { ...query, parentId: series.Id, includeItemTypes: ['Episode'] };
  putRecords((await fetchItems(me.api, '/Items', inside)).map((episode) => savedRecord(episode, me)));
  const { result } = renderHook(() => useItem(series.Id).data, { wrapper });
  await waitFor(() => expect(result.current?.Overview).toBeDefined());
  const { run } = actionsOf(series);
  await server.fail({ path: '.', drop: true });
  await checkServer();
  await act(() => run('favorite'));
  await act(() => run('played'));
  await act(checkServer);
  expect([toastText(), result.current?.Overview]).toEqual(['Cannot reach the server', expect.any(String)]);
  await server.heal();
  await checkServer();
});

test.each(['refetch', 'fetchNextPage'] as const)(
  'a mark stays in a long list that was being loaded as it was set: %s',
  async (load) => {
    const includeItemTypes = ['Movie' as const, 'Episode' as const];
    const query = { ...allFilms, includeItemTypes, sortBy: 'SortName' as const, played: 'all' };
    const { result } = renderHook(() => useLibrary(query), { wrapper });
    await waitFor(() => expect(result.current.data).toBeDefined());
    const title = result.current.data?.pages[0]?.items.find(({ UserData }) => !UserData?.Played) ?? {};
    await server.forget();
    await server.fail({ path: '^/Items$', speed: 400_000, times: 1 });
    const loaded = result.current[load]();
    await vi.waitFor(async () => expect(await server.requests(/^.Items$/)).toMatchObject([{ status: 200 }]));
    await actionsOf(title).run('played');
    const { data } = await loaded;
    expect(data?.pages[0]?.items.find(({ Id }) => Id === title.Id)?.UserData?.Played).toBe(true);
  },
);

test('a series that is marked as unplayed tells in its library how many episodes are new', async () => {
  const query = {
    ...allFilms,
    includeItemTypes: ['Series' as const],
    sortBy: 'SortName' as const,
    played: 'all',
  };
  const { result } = renderHook(() => useLibrary(query), { wrapper });
  const series = () => result.current.data?.pages[0]?.items[0] ?? {};
  await waitFor(() => expect(series().Id).toBeDefined());
  const { UserData } = series();
  await actionsOf({ ...series(), UserData: { ...UserData, Key: '', Played: false } }).run('played');
  await waitFor(() => expect(series().UserData).toMatchObject({ Played: true, UnplayedItemCount: 0 }));
  await actionsOf(series()).run('unplayed');
  await waitFor(() => expect(series().UserData?.UnplayedItemCount).toBeGreaterThan(0));
});

test('a mark outlives the app until the server has it; one that is refused gives way to the place before', async () => {
  const [, , , film = {}] = films;
  const entry = { serverId: me.serverId, userId: me.userId, itemId: film.Id ?? '' };
  const waiting = () => outboxStore.read().map(({ played, positionTicks }) => [played, positionTicks]);
  keepPlace({ ...entry, positionTicks: 500, at: 1 });
  await server.fail({ path: '/UserPlayedItems/', status: 500, times: 1 });
  const refused = actionsOf(film).run('played');
  expect(waiting()).toEqual([[true, 0]]);
  await refused;
  expect(waiting()).toEqual([[false, 500]]);
  await actionsOf(film).run('played');
  expect(waiting()).toEqual([]);
});

test('of two marks the later one counts, also when the first was lost on its way', async () => {
  const [film = {}] = films;
  await server.fail({ path: '/UserPlayedItems/', drop: true, times: 1, delayMs: 50 });
  const marked = { ...film, UserData: { Key: '', Played: true } };
  await Promise.all([actionsOf(film).run('played'), actionsOf(marked).run('unplayed')]);
  await flushWholeOutbox();
  expect((await getItem(me.api, me.userId, film.Id ?? '')).UserData?.Played).toBe(false);
});

test('a mark of an episode that was lost on its way gives way to a later one of the whole series', async () => {
  const query = { userId: me.userId, recursive: true, includeItemTypes: ['Episode'], isPlayed: false };
  const [episode = {}] = await fetchItems(me.api, '/Items', query);
  await server.fail({ path: '/UserPlayedItems/', drop: true, times: 1 });
  await actionsOf(episode).run('played');
  const series = { Id: episode.SeriesId ?? '', Type: 'Series' as const, UserData: { Key: '', Played: true } };
  await actionsOf(series).run('unplayed');
  await flushWholeOutbox();
  expect((await getItem(me.api, me.userId, episode.Id ?? '')).UserData?.Played).toBe(false);
});

test('a book that shares its folder with another is marked as a whole, and alone', async () => {
  const files = await fetchItems(me.api, '/Items', {
    userId: me.userId,
    recursive: true,
    includeItemTypes: ['AudioBook'],
    artists: ['Wilma Sedge'],
    fields: ['ParentId'],
  });
  const fog = files.filter(({ Album }) => /^Fog/.test(Album ?? ''));
  positions.save(fog[0]?.Id ?? '', 600, 2700);
  await actionsOf(bookByFile(fog)).run('played');
  expect(positions.get(fog[0]?.Id ?? '')).toBeNull();
  const played = await Promise.all(files.map(({ Id = '' }) => getItem(me.api, me.userId, Id)));
  expect(played.map(({ UserData }) => UserData?.Played)).toEqual(files.map((file) => fog.includes(file)));
});

test('a whole book that is marked begins anew, in whichever of its files this device had left it', async () => {
  const query = { userId: me.userId, recursive: true, searchTerm: 'Part 4', fields: ['ParentId'] };
  const [part = {}] = await fetchItems(me.api, '/Items', { ...query, includeItemTypes: ['AudioBook'] });
  positions.save(part.Id ?? '', 900, 4000);
  await actionsOf({ Id: part.ParentId ?? '', Type: 'AudioBook', IsFolder: true }).run('played');
  expect(positions.get(part.Id ?? '')).toBeNull();
});

test('deleting asks first, and leaves only the page of the item itself', async () => {
  const [, , film = {}, other = {}] = films;
  router.canGoBack.mockReturnValue(true);
  const answer = (label: string) =>
    vi
      .mocked(showAlert)
      .mockImplementationOnce((_title, _message, buttons) =>
        buttons?.find(({ text }) => text === label)?.onPress?.(),
      );
  answer('Cancel');
  await actionsOf(film).run('deleteItem');
  expect(vi.mocked(showAlert).mock.calls[0]?.slice(0, 2)).toEqual([
    `Delete ${film.Name} from the server?`,
    "The files are deleted from the server's disk for every user. You cannot undo this.",
  ]);
  page.id = other.Id ?? '';
  answer('Delete');
  await actionsOf(film).run('deleteItem');
  expect(toastText()).toBe(`Deleted ${film.Name}`);
  expect(router.back).not.toHaveBeenCalled();
  answer('Delete');
  await actionsOf(other).run('deleteItem');
  expect(router.back).toHaveBeenCalledOnce();
});

test("another person's playlist is renamed by those who may edit it", async () => {
  const family = await server.account('family');
  const shared = async (Users: object[]) => {
    const { Id } = await family.api.post<{ Id: string }>('/Playlists', { Name: 'Theirs', Ids: [], Users });
    return actionsOf({ Id, Type: 'Playlist', CanDelete: true });
  };
  const open = await shared([]);
  const ours = await shared([{ UserId: me.userId, CanEdit: true }]);
  await waitFor(() => expect(open.offers('renamePlaylist')).toBe(false));
  expect(ours.offers('renamePlaylist')).toBe(true);
});

test('a playlist of videos plays its entries', async () => {
  const play = vi.spyOn(player, 'play').mockReturnValue();
  const ids = films.slice(4, 7).flatMap(({ Id }) => Id ?? []);
  const playlist = async (itemIds: string[]) => ({
    Id: await createPlaylist(me.api, me.userId, 'Night', itemIds, 'Video'),
    Type: 'Playlist' as const,
    MediaType: 'Video' as const,
  });
  await actionsOf(await playlist(ids)).run('play');
  const [request] = play.mock.calls[0] ?? [];
  expect([request?.item, ...(request?.queue ?? [])].map((item) => item?.Id)).toEqual(ids);
  await actionsOf(await playlist([])).run('play');
  expect(toastText()).toBe('This playlist is empty');
  expect(play).toHaveBeenCalledOnce();
});
