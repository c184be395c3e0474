import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import {
  filterSections,
  groupSearchResults,
  pushRecentSearch,
  type SearchFacts,
  type SearchFilter,
  searchBody,
} from './rules';

const item = (Id: string | undefined, Type?: string) => ({ Id, Type }) as BaseItemDto;

test('what was found stands by its kind, each thing once, and a filter shows its kinds alone', () => {
  const sections = groupSearchResults([
    item('bo', 'MusicArtist'),
    item('tide', 'Audio'),
    item('reef', 'Movie'),
    item('tide', 'Audio'),
    item('book', 'AudioBook'),
    item('all reefs', 'BoxSet'),
    item(undefined, 'Season'),
    item(undefined),
  ]);
  const shown = (filter: SearchFilter) =>
    filterSections(sections, filter).map(({ title, items }) => `${title} ${items.length}`);
  expect(shown('all')).toEqual(['Movies 1', 'Collections 1', 'Artists 1', 'Songs 2', 'Other 2']);
  expect(shown('movies')).toEqual(['Movies 1', 'Collections 1']);
  expect(shown('music')).toEqual(['Artists 1', 'Songs 2']);
  expect(shown('people')).toEqual([]);
});

const settled: SearchFacts = {
  active: true,
  localOnly: false,
  pending: false,
  placeholder: false,
  failed: false,
  hasData: true,
  sections: 0,
};

test.each<[string, Partial<SearchFacts>]>([
  ['idle', { active: false, sections: 2 }],
  ['loading', { pending: true, hasData: false }],
  ['loading', { placeholder: true }],
  ['results', { placeholder: true, sections: 2 }],
  ['results', { failed: true, sections: 2 }],
  ['error', { failed: true, hasData: false }],
  ['empty', { localOnly: true, pending: true, failed: true, hasData: false }],
  ['empty', {}],
])('%s: %o', (body, facts) => {
  expect(searchBody({ ...settled, ...facts })).toBe(body);
});

test('a recent search takes the place of what it goes on writing, never of a longer one', () => {
  expect(pushRecentSearch(['Bat', 'batman returns', 'reef'], ' batman ')).toEqual([
    'batman',
    'batman returns',
    'reef',
  ]);
  expect(pushRecentSearch(['a', 'b'], ' ')).toEqual(['a', 'b']);
  const ten = Array.from('klmnopqrst');
  expect(pushRecentSearch(ten, 'zoo')).toEqual(['zoo', ...ten.slice(0, 9)]);
});
