import { beforeEach, expect, test } from 'vitest';
import { pickGroup, tabGroupFor } from './groups';
import { forgetSeeds, itemHref, itemSeed, seedItem } from './openItem';
import { rewriteTabPath, tabRootHref } from './tabRoots';

const ITEMS = ['(home)', '(library)', '(music)'] as const;

test.each([
  ['(library)', ['(tabs)', '(music)'], '(library)'],
  ['(ext)', ['(tabs)', '(ext)'], undefined],
  [null, ['(tabs)', '(music)', 'item'], '(music)'],
])('a link from %s with the route %j opens in %s', (own, segments, group) => {
  expect(pickGroup(own, segments, ITEMS)).toBe(group);
});

test('a replaced tab has its first screen in its host', () => {
  expect(tabRootHref('music', null)).toBe('/(tabs)/(music)/music');
  expect(tabRootHref('music', '(music)')).toBe('/(tabs)/(library)/more/music');
  expect(tabRootHref('library', '(library)')).toBe('/(tabs)/(home)/more/library');
  expect(tabRootHref('search', '(music)')).toBe('/(tabs)/(search)/search');
  expect(tabGroupFor('(music)', '(music)')).toBe('(library)');
  expect(tabGroupFor('(music)', '(library)')).toBe('(music)');
});

test.each([
  ['(music)', '/music', '/more/music'],
  ['(music)', '/(tabs)/(music)/music/?a=1#b', '/more/music?a=1#b'],
  ['(music)', 'quorvane://music', '/more/music'],
  ['(music)', 'HTTPS://example.org/music#top', '/more/music#top'],
  ['(music)', '/(tabs)/(music)/item/7?name=x', '/(tabs)/(library)/item/7?name=x'],
  ['(library)', '/(tabs)/(library)/item/7', '/(tabs)/(home)/item/7'],
  ['(saved)', 'quorvane://downloads/', '/more/downloads'],
  ['(music)', '/search', '/search'],
  ['(music)', '/item/7', '/item/7'],
  ['(music)', 'https://example.org?music', 'https://example.org?music'],
  ['(music)', 'not a link', 'not a link'],
  [null, '/music', '/music'],
] as const)('with %s replaced, %s leads to %s', (replaced, path, expected) => {
  expect(rewriteTabPath(path, replaced)).toBe(expected);
});

test.each([
  [
    { Id: '1', Type: 'CollectionFolder', CollectionType: 'books', Name: 'B' },
    'music',
    { id: '1', name: 'B', kind: 'books' },
  ],
  [{ Id: '1', Type: 'UserView', CollectionType: 'tvshows' }, 'library', { id: '1', name: '' }],
  [{ Id: '1', Type: 'Genre', Name: 'G' }, 'genre', { id: '1', name: 'G', kind: 'video' }],
  [{ Id: '1', Type: 'MusicGenre', Name: 'G' }, 'genre', { id: '1', name: 'G', libraryId: '' }],
  [{ Id: '1', Type: 'Movie', Name: 'M' }, 'item', { id: '1', type: 'Movie', name: 'M' }],
] as const)('%j opens its own kind of page', (item, page, params) => {
  expect(itemHref('(search)', item)).toEqual({ pathname: `/(tabs)/(search)/${page}/[id]`, params });
  expect(itemHref('(search)', { ...item, Id: undefined })).toBeNull();
});

beforeEach(forgetSeeds);
test('50 items are remembered; the one seeded longest ago goes first', () => {
  for (let i = 0; i < 50; i++) seedItem({ Id: `${i}` });
  seedItem({ Id: '0', Name: 'again' });
  seedItem({ Id: '50' });
  expect(itemSeed('0')?.Name).toBe('again');
  expect(itemSeed('1')).toBeUndefined();
  expect(itemSeed('2')).toBeDefined();
});
