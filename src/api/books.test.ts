import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Account, startServer } from '../../tests/unit/server';
import { wholeBooks } from './books';
import { getChildren, getItem, getViews } from './browse';
import { getLatest, getResume } from './home';
import { fetchItems } from './lists';
import { getMusicPage } from './music';
import { search } from './search';
import { getAudioTracks } from './songs';
import { setPlayed } from './userData';

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
let library: string;
beforeAll(async () => {
  server = await startServer();
  user = await server.account('family');
  const views = await getViews(user.api, user.userId);
  library = views.find(({ CollectionType }) => CollectionType === 'books')?.Id ?? '';
});
afterAll(() => server.close());

const filesOf = (searchTerm: string) =>
  fetchItems(user.api, '/Items', {
    userId: user.userId,
    includeItemTypes: ['AudioBook'],
    recursive: true,
    searchTerm,
    fields: ['ParentId'],
  });

test('a book of several files is one thing wherever it shows', async () => {
  const { api, userId } = user;
  const [part] = await filesOf('Part 3');
  await api.post('/Sessions/Playing/Stopped', { ItemId: part?.Id, PositionTicks: 9e9 });
  const lists: BaseItemDto[][] = [
    wholeBooks((await getMusicPage(api, userId, library, 'audiobooks', 0, 60)).items),
    await getLatest(api, userId, library),
    await getChildren(api, userId, part?.AlbumArtists?.[0]?.Id ?? '', 'artistSongs'),
    await getResume(api, userId, 'Audio'),
    await search(api, userId, 'seventeen lamps'),
    [await getItem(api, userId, part?.ParentId ?? '')],
  ];
  for (const list of lists)
    expect(list.filter(({ Album, Name }) => [Album, Name].includes('Seventeen Lamps'))).toEqual([
      expect.objectContaining({
        Id: part?.ParentId,
        Type: 'AudioBook',
        IsFolder: true,
        AlbumArtist: part?.AlbumArtist,
      }),
    ]);
  const book = lists[5]?.[0] as BaseItemDto;
  expect(book.UserData?.PlayedPercentage).toBeGreaterThan(0);
  expect(await getAudioTracks(api, userId, book)).toHaveLength(12);
  await setPlayed(api, userId, book.Id ?? '', true, book.Type);
  const files = (await filesOf('Part')).filter(({ ParentId }) => ParentId === book.Id);
  expect(files.every(({ UserData }) => UserData?.Played)).toBe(true);
});

test('a book whose discs lie in folders of their own is one thing, too', async () => {
  const { api, userId } = user;
  const { items } = await getMusicPage(api, userId, library, 'audiobooks', 0, 60);
  const listed = wholeBooks(items).filter(({ Album, Name }) => /River/.test(`${Album} ${Name}`));
  expect(listed).toEqual([expect.objectContaining({ Type: 'AudioBook', IsFolder: true })]);
  const last = items.findLast(({ Album }) => /River/.test(Album ?? ''));
  const book = await getItem(api, userId, last?.ParentId ?? '');
  expect(book.Id).toBe(listed[0]?.Id);
  expect((await search(api, userId, 'argue with')).map(({ Id }) => Id)).toEqual([book.Id]);
  const files = await getChildren(api, userId, book.Id ?? '', 'tracks');
  expect(files.map(({ Name }) => Name)).toEqual(['Track 1', 'Track 2', 'Track 3', 'Track 4']);
});

test('a book in one file has the chapters that stand in it, and little of it is read for them', async () => {
  const [book] = await filesOf('Salt, Sail, Silence');
  await server.forget();
  const { Chapters } = await getItem(user.api, user.userId, book?.Id ?? '');
  expect(Chapters?.slice(0, 2)).toEqual([
    { Name: 'Chapter 1', StartPositionTicks: 0 },
    { Name: 'Chapter 2', StartPositionTicks: expect.any(Number) },
  ]);
  expect((await server.requests(/Audio/)).length).toBeLessThan(5);
});

test('of several books in one folder each is one thing, with its own files', async () => {
  const { api, userId } = user;
  const listed = wholeBooks((await getMusicPage(api, userId, library, 'audiobooks', 0, 60)).items);
  const books = listed.filter(({ Name }) => /Allotments/.test(Name ?? ''));
  expect(books.map(({ Name, PartCount }) => [Name, PartCount])).toEqual([
    ['Fog over the Allotments', 2],
    ['Rain on the Allotments', 2],
  ]);
  for (const book of books) {
    const files = await getAudioTracks(api, userId, book);
    expect(files.map(({ Name, Album }) => [Name, Album])).toEqual(
      ['Part 1', 'Part 2'].map((name) => [name, book.Name]),
    );
  }
});
