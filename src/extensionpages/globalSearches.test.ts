import { expect, test } from 'vitest';
import type { InstalledExtension } from '@/extensions/records';
import { globalSearches, globalSearchQuery } from './globalSearches';

const section = (layout: string, shape: string) => ({ id: layout, title: '', layout, shape, feed: 'x' });
const installed = (id: string, pages: object[], enabled = true) =>
  ({ enabled, manifest: { id, name: id, contributes: { pages } } }) as unknown as InstalledExtension;

test('the searches that are open to all, each once, four in all', () => {
  const films = {
    title: 'Films',
    search: { feed: 'a', global: true },
    sections: [section('row', 'square')],
    tabs: [
      { search: { feed: 'b', global: true, title: ' ' }, sections: [section('grid', 'square')] },
      { sections: [section('grid', 'poster')] },
      { search: { feed: 'c' }, sections: [] },
    ],
  };
  const same = { title: 'Same', search: { feed: 'a', global: true }, sections: [] };
  const many = ['1', '2', '3'].map((feed) => ({ title: feed, search: { feed, global: true }, sections: [] }));
  const found = globalSearches([
    installed('off', many, false),
    installed('x', [films, same]),
    installed('y', many),
  ]);
  expect(found.map(({ key, title, shape }) => [key, title, shape])).toEqual([
    ['x:a', 'Films', 'poster'],
    ['x:b', 'Films', 'square'],
    ['y:1', '1', 'thumb'],
    ['y:2', '2', 'thumb'],
  ]);
});

test.each([
  [{}, 'kelp'],
  [{ text: ' k ' }, ''],
  [{ text: 'x'.repeat(250) }, 'x'.repeat(200)],
  [{ offline: true }, ''],
  [{ genre: 'Drama' }, ''],
  [{ filter: 'music' }, ''],
  [{ filter: 'movies' }, 'kelp'],
])('what extensions are asked for %j', (wish, query) => {
  expect(globalSearchQuery({ text: ' kelp', filter: 'all', genre: null, offline: false, ...wish })).toBe(
    query,
  );
});
