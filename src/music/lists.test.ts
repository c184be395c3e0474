import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { wholeBooks } from '@/api/books';
import { getMusicPage } from '@/api/music';
import { type Account, startServer } from '../../tests/unit/server';
import { readOptions, sortedBy } from './options';

let server: Awaited<ReturnType<typeof startServer>>;
let user: Account;
beforeAll(async () => {
  server = await startServer();
  user = await server.account('family');
});
afterAll(() => server.close());

test('a book of twelve files stands once among the others, under its own name', async () => {
  const { Items } = await user.api.get<{ Items: BaseItemDto[] }>('/UserViews', { userId: user.userId });
  const library = Items.find(({ CollectionType }) => CollectionType === 'books')?.Id ?? '';
  const { items, total } = await getMusicPage(user.api, user.userId, library, 'audiobooks', 0, 60);
  expect(total).toBe(24);
  const books = wholeBooks(items);
  expect(books.map(({ Name }) => Name)).toEqual([
    'A Brief Guide to Getting Lost',
    'Fog over the Allotments',
    'How to Argue with a River',
    'Rain on the Allotments',
    'Salt, Sail, Silence',
    'Seventeen Lamps',
    'The Cartographer’s Winter',
    'The Umbrella Conspiracy',
  ]);
});

test('a list opens as it was left, with its own order where nothing sound was stored', () => {
  const left = { sortBy: 'PlayCount', sortOrder: 'Ascending', favorites: true };
  expect(readOptions('liked', left)).toEqual(left);
  expect(readOptions('liked', { sortBy: 7, sortOrder: 'up', favorites: true })).toEqual({
    sortBy: 'DateCreated',
    sortOrder: 'Descending',
    favorites: true,
  });
  expect(readOptions('albums', null)).toEqual({ ...sortedBy('SortName'), favorites: false });
});
