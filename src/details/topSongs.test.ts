import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { mergeTopSongs } from './topSongs';

const song = (Id: string, Name = Id, artist = 'Ann'): BaseItemDto => ({ Id, Name, Artists: [artist] });
const ids = (songs: BaseItemDto[]) => songs.map(({ Id }) => Id);

test('a song of the library takes the place of the same one in the catalog', () => {
  const catalog = [song('c1', 'One ☁', 'ANN'), song('c2', 'Two ☁'), { Name: 'No id' }, song('c3', 'one')];
  const library = [song('l2', 'Three'), song('l1', 'one'), song('l3', 'Two', 'Bob')];
  expect(ids(mergeTopSongs(catalog, library))).toEqual(['l1', 'c2', 'l2', 'l3']);
  expect(ids(mergeTopSongs(catalog, library, 2))).toEqual(['l1', 'c2']);
});

test('without a catalog the library stays as it is, up to the maximum', () => {
  const library = [song('a', 'Same'), song('b', 'Same'), song('c')];
  expect(ids(mergeTopSongs(null, library))).toEqual(['a', 'b', 'c']);
  expect(ids(mergeTopSongs([], library, 2))).toEqual(['a', 'b']);
});
