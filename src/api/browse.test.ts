import type {
  AccessSchedule,
  BaseItemDto,
  BaseItemKind,
  UserDto,
} from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { describeError } from '@/accounts/errors';
import { type Account, startServer } from '../../tests/unit/server';
import { getFilters, getItem, getLibraryPage, getViews, type LibraryQuery } from './browse';
import { getLatest, getMovieRecommendations, getNextUp, getVideoGenres } from './home';
import { getItemsByIds, orderByIds } from './lists';
import { nextPage } from './pages';
import {
  addToPlaylist,
  createPlaylist,
  getEditablePlaylists,
  getPlaylistEntries,
  getPlaylists,
  removeFromPlaylist,
} from './playlists';
import { search } from './search';
import { setPlayed } from './userData';

let server: Awaited<ReturnType<typeof startServer>>;
let family: Account;
let admin: Account;
beforeAll(async () => {
  server = await startServer();
  family = await server.account('family');
  admin = await server.account('admin');
});
beforeEach(() => server.forget());
afterAll(() => server.close());

const listOf = (
  types: BaseItemKind[],
  more: Partial<LibraryQuery> = {},
  limit = 60,
  of = family,
  start = 0,
) => {
  const query: LibraryQuery = {
    parentId: '',
    includeItemTypes: types,
    sortBy: 'SortName',
    sortOrder: 'Ascending',
    played: '',
    favorites: false,
    genres: [],
    years: [],
    ...more,
  };
  return getLibraryPage(of.api, of.userId, query, start, limit);
};
const names = (items: BaseItemDto[]) => items.map(({ Name }) => Name);
const lastQuery = async () => (await server.requests()).at(-1)?.query;

test('a library page is asked in the server’s words', async () => {
  const filters = { played: 'unplayed', favorites: true, genres: ['Drama', 'Comedy'], years: [2021] };
  await listOf(['Movie'], { sortBy: 'DateCreated', sortOrder: 'Descending', ...filters });
  expect(await lastQuery()).toMatchObject({
    sortBy: ['DateCreated', 'SortName'],
    sortOrder: 'Descending',
    filters: ['IsUnplayed', 'IsFavorite'],
    genres: ['Drama', 'Comedy'],
    years: '2021',
    startIndex: '0',
    limit: '60',
  });
  await listOf(['Movie']);
  const plain = await lastQuery();
  expect(plain).toMatchObject({ sortBy: 'SortName' });
  for (const absent of ['parentId', 'filters', 'genres', 'years']) expect(plain).not.toHaveProperty(absent);
});

test('photos that lie in no album follow the albums and videos', async () => {
  const { Id: parentId = '' } =
    (await getViews(family.api, family.userId)).find(({ Name }) => Name === 'Home Videos') ?? {};
  const pageFrom = (start: number) => listOf(['Video', 'PhotoAlbum'], { parentId }, 5, family, start);
  const first = await pageFrom(0);
  expect(names(first.items)).toContain('Summer at the Lake');
  expect(nextPage(first)).toBe(5);
  const last = await pageFrom(5);
  expect(names(last.items)).toEqual(['IMG_0419', 'IMG_0420']);
  expect(nextPage(last)).toBeUndefined();
});

test('shows can be listed by when they were last watched, and at random while unplayed', async () => {
  const [show] = (await listOf(['Series'], { played: 'unplayed' })).items.slice(-1);
  const [next] = await getNextUp(family.api, family.userId, show?.Id);
  await setPlayed(family.api, family.userId, next?.Id ?? '', true);
  await listOf(['Series'], { sortBy: 'DatePlayed', sortOrder: 'Descending' });
  expect(await lastQuery()).toMatchObject({ sortBy: ['SeriesDatePlayed', 'SortName'] });

  const orders = new Set<string>();
  for (let i = 0; i < 6; i++)
    orders.add(names((await listOf(['Series'], { sortBy: 'Random', played: 'unplayed' })).items).join());
  expect(orders.size).toBeGreaterThan(1);
});

test('a show that was seen to its end and begun again goes on with the episode that was begun', async () => {
  const { api, userId } = family;
  const [show] = (await listOf(['Series'])).items;
  const Id = show?.Id ?? '';
  await setPlayed(api, userId, Id, true, 'Series');
  expect(await getNextUp(api, userId, Id)).toEqual([]);
  const [, , third] = (await listOf(['Episode'], { parentId: Id })).items;
  await api.post('/Sessions/Playing/Stopped', { ItemId: third?.Id, PositionTicks: 6e9 });
  expect(names(await getNextUp(api, userId, Id))).toEqual([third?.Name]);
});

test('other people’s private playlists take no place of one’s own', async () => {
  await createPlaylist(family.api, family.userId, 'Mine', [], 'Audio');
  for (let i = 0; i < 5; i++) await createPlaylist(admin.api, admin.userId, `Secret ${i}`, [], 'Audio');
  const newest = await getPlaylists(family.api, family.userId, 'Audio');
  expect(names(newest)[0]).toBe('Mine');
  const page = await listOf(['Playlist'], { sortBy: 'DateCreated', sortOrder: 'Descending' }, 3);
  expect(names(page.items)).toContain('Mine');
  expect(page.total).toBe(page.items.length);
});

test('songs may only go into playlists that one may change', async () => {
  const { api, userId } = family;
  expect(names(await getPlaylists(api, userId))).toContain('Long Drive');
  const open = names(await getEditablePlaylists(api, userId));
  expect(open).toContain('Film Night');
  expect(open).not.toContain('Long Drive');
});

test('a playlist takes more songs at once than an address has room for, and gives them back', async () => {
  const { api, userId } = family;
  const songs = (await listOf(['Audio'], {}, 300)).items.map(({ Id = '' }) => Id);
  expect(songs).toHaveLength(300);
  const id = await createPlaylist(api, userId, 'Long', [], 'Audio');
  await addToPlaylist(api, userId, id, songs);
  const entries = (await getPlaylistEntries(api, userId, id)).map((entry) => entry.PlaylistItemId ?? '');
  expect(entries).toEqual(songs);
  expect((await getItemsByIds(api, userId, songs)).map(({ Id }) => Id)).toEqual(songs);
  await removeFromPlaylist(api, id, entries);
  expect(await getPlaylistEntries(api, userId, id)).toEqual([]);
});

test('items stand as they were asked for, whatever the server makes of it', () => {
  const ordered = orderByIds([{ Id: 'b-1' }, { Id: 'a1' }], ['A1', 'gone', 'b1', 'a-1']);
  expect(ordered.map(({ Id }) => Id)).toEqual(['a1', 'b-1', 'a1']);
});

test('each “because you watched” has films like that one', async () => {
  const categories = await getMovieRecommendations(family.api, family.userId);
  expect(categories.length).toBeGreaterThan(1);
  const asked = (await server.requests(/Similar$/)).map(({ path }) => path.split('/')[2]);
  // Asked at once, they arrive in any order.
  expect(asked.sort()).toEqual(categories.map(({ CategoryId }) => CategoryId).sort());
  expect(new Set(categories.map(({ Items }) => names(Items ?? []).join())).size).toBe(categories.length);

  await server.fail({ path: `${asked[0]}/Similar`, status: 500, times: 1 });
  expect(await getMovieRecommendations(family.api, family.userId)).toHaveLength(categories.length - 1);
  await server.fail({ path: `${asked[0]}/Similar`, cut: true, times: 1 });
  await expect(getMovieRecommendations(family.api, family.userId)).rejects.toThrow();
});

test.each([null, {}, [], 'x', { Items: 5 }, { Items: [null] }])('%j is nobody’s answer', async (json) => {
  await server.fail({ path: '/Items', json });
  const asked = [
    listOf(['Movie']),
    getFilters(family.api, family.userId, '', ['Movie']),
    getItem(family.api, family.userId, 'a'),
  ];
  const outcomes = await Promise.all(asked.map((it) => it.then(() => 'believed', describeError)));
  await server.heal();
  expect(outcomes).toEqual(asked.map(() => expect.objectContaining({ kind: 'unreadable' })));
});

test('the newest titles are no others than those that were saved, unless something is new', async () => {
  for (const { Id = '' } of await getViews(family.api, family.userId)) {
    const latest = await getLatest(family.api, family.userId, Id);
    expect(JSON.parse(JSON.stringify(latest))).toStrictEqual(latest);
  }
});

test('a genre doesn’t claim the whole library', async () => {
  const genres = await getVideoGenres(family.api, family.userId);
  expect(genres.length).toBeGreaterThan(5);
  for (const genre of genres) {
    expect(genre).not.toHaveProperty('MovieCount');
    expect(genre).not.toHaveProperty('SeriesCount');
    expect(genre.ChildCount).toBeGreaterThan(0);
  }
});

test('an id from outside stays one segment of the path', async () => {
  for (const id of ['a/../../Users', '..', 'x?userId=1'])
    await expect(getItem(family.api, family.userId, id)).rejects.toThrow();
  const paths = (await server.requests()).map(({ path }) => path);
  expect(paths).toEqual(['/Items/a%2F..%2F..%2FUsers', '/Items/-', '/Items/x%3FuserId%3D1']);
});

test.each([
  ['salt sail silence', 'Salt, Sail, Silence'],
  ['FINE THANKS', 'Fine, Thanks'],
  ['reel 4 harbour', 'Reel 4: The Harbour'],
])('"%s" finds a title although signs are missing', async (text, title) => {
  expect(names(await search(admin.api, admin.userId, text))).toContain(title);
});

test.each([
  ['øst for', 'Øst for solen'],
  ['clément', 'Clément Dufourneau'],
])('"%s" finds "%s"', async (text, name) => {
  await createPlaylist(admin.api, admin.userId, 'Øst for solen', [], 'Video');
  expect(names(await search(admin.api, admin.userId, text))).toEqual([name]);
});

test('a search for one kind finds it behind sixty others', async () => {
  const shows = await search(admin.api, admin.userId, 'the', undefined, undefined, ['Series']);
  expect(names(shows)).toContain('The Tidewardens');
});

test('a search finds artists, titles and people, and with a genre only its films and shows', async () => {
  const found = await search(family.api, family.userId, 'the');
  const groups = found.map(({ Type }) => (Type === 'MusicArtist' ? 0 : Type === 'Person' ? 2 : 1));
  expect(groups).toEqual([...groups].sort());
  expect(new Set(groups).size).toBe(3);

  const dramas = await search(family.api, family.userId, '', undefined, 'Drama');
  expect(dramas.length).toBeGreaterThan(3);
  const ratings = dramas.map(({ CommunityRating }) => CommunityRating ?? 0);
  expect(ratings).toEqual([...ratings].sort((a, b) => b - a));
  expect(new Set(dramas.map(({ Type }) => Type))).toEqual(new Set(['Movie', 'Series']));
});

test('outside of the allowed hours the account is refused, not the item', async () => {
  const { api, userId } = family;
  const { Policy } = await admin.api.get<UserDto>(`/Users/${userId}`);
  const allow = (AccessSchedules: AccessSchedule[]) =>
    admin.api.post(`/Users/${userId}/Policy`, { ...Policy, AccessSchedules });
  await allow([{ DayOfWeek: 'Everyday', StartHour: 24, EndHour: 24 }]);
  const refusal = describeError(await getViews(api, userId).catch((failure) => failure));
  expect(refusal).toMatchObject({ kind: 'forbidden', message: expect.stringContaining('at this time') });
  await allow([]);
});
