import { expect, test } from 'vitest';
import {
  buildSearchIndexInSteps,
  type ChannelSearchIndex,
  EMPTY_RECENT_SEARCHES,
  rememberSearch,
  searchChannels,
} from './search';

const names = 'CAFÉ;NEWS-24 HD;World News;Renewsed;One 1;News 24;قناة'.split(';');
const channels = [
  ...names.map((name, at) => ({ id: `n${at}`, name, group: '' })),
  ...[100, 12, 5.1, 1, 10].map((number) => ({ id: `c${number}`, name: 'Numbered', group: '', number })),
];
const index = (await buildSearchIndexInSteps(channels, async () => {})) as ChannelSearchIndex;
const find = (query: string, limit?: number) => searchChannels(index, query, limit).map(({ id }) => id);

test.each([
  ['cafe', ['n0']],
  ['news 24', ['n1', 'n5']],
  ['news', ['n1', 'n5', 'n2', 'n3']],
  ['قناة', ['n6']],
  ['1', ['c1', 'c10', 'c12', 'c100', 'n4']],
  ['5', ['c5.1']],
  ['51', []],
  [' -!… ', []],
])('%s', (query, found) => {
  expect(find(query)).toEqual(found);
});

test('an index that nobody needs any more is not finished', async () => {
  let pauses = 0;
  const build = (stale: () => boolean) => buildSearchIndexInSteps(channels, async () => pauses++, stale, 5);
  expect(await build(() => false)).toEqual(index);
  expect(await build(() => pauses > 2)).toBeNull();
  expect(pauses).toBe(3);
});

test('what was searched for is remembered once', () => {
  let searches = EMPTY_RECENT_SEARCHES;
  for (const query of [
    ' Late   news ',
    'x',
    '7',
    'LATE NEWS',
    ...'abcdefgh'.split('').map((one) => one + one),
  ])
    searches = rememberSearch(searches, query);
  expect(searches.queries).toEqual(['hh', 'gg', 'ff', 'ee', 'dd', 'cc', 'bb', 'aa']);
  expect(rememberSearch(searches, ' hh ')).toBe(searches);
  expect(rememberSearch(rememberSearch(EMPTY_RECENT_SEARCHES, 'late news'), 'Late News').queries).toEqual([
    'Late News',
  ]);
});
