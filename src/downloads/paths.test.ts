import { expect, test } from 'vitest';
import { collectionFolder, folderOf, isDeletable } from './paths';

test('an id that could name another folder gets none', () => {
  const ids = ['0f1e', '..', '', 'a/b', 'a\\b', '.', 'collections', 'ext-1', 'a.b'];
  expect(ids.map(folderOf)).toEqual(['downloads/0f1e', ...Array(8).fill(null)]);
  expect(['0f1e', '..', 'a/../..'].map(collectionFolder)).toEqual(['downloads/collections/0f1e', null, null]);
});

test.each([
  ['downloads/0f1e', true],
  ['downloads/ext-1', true],
  ['downloads/collections/0f1e', true],
  ['downloads', false],
  ['downloads/', false],
  ['downloads/collections', false],
  ['downloads/collections/', false],
  ['downloads/..', false],
  ['iptv/lists', false],
  ['', false],
])('may the folder "%s" go with all that is in it? %s', (dir, may) => {
  expect(isDeletable(dir)).toBe(may);
});
