import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Account, startServer } from '../../tests/unit/server';
import { getLaterBookParts } from './books';
import { getChildren, getItem } from './browse';
import { fetchItems } from './lists';
import { getMusicPage, getMusicShelf, musicSort } from './music';
import { getOnDemandHome, parseOnDemandHome, parseOnDemandRadio } from './onDemand';
import { getAudioTracks, getInstantMix, getLyrics } from './songs';
import { setFavorite } from './userData';

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
beforeAll(async () => {
  server = await startServer();
  user = await server.account('family');
});
afterAll(() => server.close());

const find = async (type: string, more: object = {}) => {
  const query = { includeItemTypes: [type], recursive: true, userId: user.userId, ...more };
  const [item] = await fetchItems(user.api, '/Items', query);
  return item as BaseItemDto;
};

test.each([
  ['songs', 'SortName', 'Ascending', ['Name'], ['Ascending']],
  [
    'songs',
    'Artist',
    'Descending',
    ['Artist', 'Album', 'SortName'],
    ['Descending', 'Ascending', 'Ascending'],
  ],
  ['liked', 'DateCreated', 'Descending', ['DateCreated', 'Name'], ['Descending', 'Ascending']],
  ['albums', 'SortName', 'Descending', ['SortName'], ['Descending']],
  ['audiobooks', 'SortName', 'Descending', ['Album', 'SortName'], ['Descending', 'Ascending']],
  ['albums', 'Random', 'Ascending', ['Random', 'SortName'], ['Ascending', 'Ascending']],
] as const)('%s by %s', (tab, sortBy, order, fields, orders) => {
  expect(musicSort(tab, sortBy, order)).toEqual({ sortBy: fields, sortOrder: orders });
});

test('every kind of page of a music library has its items', async () => {
  const [library] = (await fetchItems(user.api, '/UserViews', { userId: user.userId })).filter(
    ({ CollectionType }) => CollectionType === 'music',
  );
  const tabs = {
    albums: 'MusicAlbum',
    artists: 'MusicArtist',
    songs: 'Audio',
    playlists: 'Playlist',
  } as const;
  for (const [tab, type] of Object.entries(tabs)) {
    const { items, total } = await getMusicPage(
      user.api,
      user.userId,
      library?.Id ?? '',
      tab as 'albums',
      0,
      5,
    );
    expect(new Set(items.map(({ Type }) => Type))).toEqual(new Set([type]));
    expect(total).toBeGreaterThanOrEqual(items.length);
  }
  const liked = await getMusicPage(user.api, user.userId, library?.Id ?? '', 'liked', 0, 5);
  expect(liked.items.every(({ UserData }) => UserData?.IsFavorite)).toBe(true);
});

test('an album plays in its order, a song itself, a mix begins with its song', async () => {
  const album = await find('MusicAlbum');
  const tracks = await getAudioTracks(user.api, user.userId, album);
  expect(tracks.length).toBeGreaterThan(3);
  expect(tracks.map(({ IndexNumber }) => IndexNumber)).toEqual(tracks.map((_, i) => i + 1));
  const song = tracks[0] as BaseItemDto;
  await server.forget();
  expect(await getAudioTracks(user.api, user.userId, song)).toEqual([song]);
  expect(await server.requests()).toEqual([]);
  expect((await getInstantMix(user.api, user.userId, song))[0]?.Id).toBe(song.Id);
});

test('a song without lyrics has none; a failure stays one', async () => {
  await server.fail({ path: 'Lyrics', status: 404, times: 1 });
  expect(await getLyrics(user.api, 'song')).toBeNull();
  await server.fail({ path: 'Lyrics', status: 500, times: 1 });
  await expect(getLyrics(user.api, 'song')).rejects.toThrow();
});

const song = (Id: unknown, more: object = {}) => ({ Id, Name: 'Tide', Type: 'Audio', ...more });
const section = (Id: string, Items: unknown[], Title = 'New') => ({ Id, Title, Items });

test('of a plugin’s answer only whole sections and songs are kept', () => {
  const body = {
    Sections: [
      section('a', [song('1'), song('1'), song('2', { Name: ' ' }), 'x', song('3')]),
      section('a', [song('4')]),
      section('empty', [song(5)]),
      section('untitled', [song('6')], ' '),
      null,
      ...Array.from({ length: 20 }, (_, i) => section(`more ${i}`, [song('7')])),
    ],
  };
  const home = parseOnDemandHome(body, 2);
  expect(home?.version).toBe(1);
  expect(home?.sections).toHaveLength(12);
  expect(home?.sections[0]?.items.map(({ Id }) => Id)).toEqual(['1', '3']);
  for (const wrong of [null, [], {}, { Sections: {} }, { ...body, Version: 0 }, { ...body, Version: '1' }])
    expect(parseOnDemandHome(wrong)).toBeNull();

  const radio = { Version: 2, Items: [song('1'), song('2', { Type: 'MusicAlbum' }), song('3')] };
  expect(parseOnDemandRadio(radio, 1)?.map(({ Id }) => Id)).toEqual(['1']);
  expect(parseOnDemandRadio({ Items: [] })).toEqual([]);
});

test('a server without the plugin gives nothing', async () => {
  expect(await getOnDemandHome(user.api, 20)).toBeNull();
});

test('a liked artist keeps the heart, whatever the lists of the server say', async () => {
  const [library] = (await fetchItems(user.api, '/UserViews', { userId: user.userId })).filter(
    ({ CollectionType }) => CollectionType === 'music',
  );
  const [artist] = await getMusicShelf(user.api, user.userId, library?.Id ?? '', 'favouriteArtists');
  expect(artist?.UserData?.IsFavorite).toBe(true);
  expect((await getItem(user.api, user.userId, artist?.Id ?? '')).UserData?.IsFavorite).toBe(true);
  await setFavorite(user.api, user.userId, artist?.Id ?? '', false);
  expect((await getItem(user.api, user.userId, artist?.Id ?? '')).UserData?.IsFavorite).toBe(false);
});

test('a shuffled genre is more than its first albums, and a book all its files', async () => {
  const genre = await find('MusicGenre');
  const file = await find('AudioBook', { searchTerm: 'Part 10', fields: ['ParentId'] });
  await server.forget();
  await getAudioTracks(user.api, user.userId, { ...genre, ParentId: file.ParentId }, { shuffle: true });
  expect((await server.requests(/Items/))[0]?.query).toMatchObject({
    sortBy: 'Random',
    parentId: file.ParentId,
  });
  const later = await getLaterBookParts(user.api, user.userId, file);
  expect(later.map(({ Name }) => Name)).toEqual(['Part 11', 'Part 12']);
  // In a folder for each disc.
  const track = await find('AudioBook', { searchTerm: 'Track 2', fields: ['ParentId'] });
  const onDisc2 = await getLaterBookParts(user.api, user.userId, track);
  expect(onDisc2.map(({ Name }) => Name)).toEqual(['Track 3', 'Track 4']);
});

test('an author’s books are found as an artist’s songs are', async () => {
  const author = await find('MusicArtist', { searchTerm: 'Elin Marrowby' });
  const files = await getAudioTracks(user.api, user.userId, author);
  const top = await getChildren(user.api, user.userId, author.Id ?? '', 'artistSongs');
  for (const list of [files, top])
    expect(list.map(({ Album }) => Album).sort()).toEqual([
      'Salt, Sail, Silence',
      'The Cartographer’s Winter',
    ]);
});
