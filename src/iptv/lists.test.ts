import { expect, test } from 'vitest';
import { browseEntries, defaultGroup, mergedDefaultGroup } from './browseColumn';
import {
  ALL_GROUP,
  addRecent,
  buildGroups,
  channelsInGroup,
  FAVOURITES_GROUP,
  MAX_FAVOURITES,
  MAX_RECENTS,
  snapOf,
  toggleFavourite,
  withSnaps,
} from './lists';
import {
  mergedFavourites,
  mergedRecents,
  moveInOrder,
  NOT_LOADED,
  resolveActive,
  splitProviderChannelKey,
  uniqueProviderName,
} from './merged';
import { ALL_PROVIDERS, type ChannelLists, EMPTY_LISTS, type IptvChannel } from './records';

const channel = (id: string, group = ''): IptvChannel => ({ id, name: `Channel ${id}`, group });
const favourites = (...ids: string[]) =>
  ids.reduceRight((lists, id) => toggleFavourite(lists, id, snapOf(channel(id))), EMPTY_LISTS);

test('favourites and recents keep a copy of their channels, and of no others', () => {
  const ids = Array.from({ length: MAX_FAVOURITES }, (_, n) => `f${n}`);
  const full: ChannelLists = { ...EMPTY_LISTS, favourites: ids, snaps: { f1999: channel('f1999') } };
  const pushed = toggleFavourite(full, 'new', channel('new'));
  expect([pushed.favourites.length, pushed.favourites[0]]).toEqual([MAX_FAVOURITES, 'new']);
  expect(Object.keys(pushed.snaps)).toEqual(['new']);

  const watched = addRecent(favourites('a'), 'a', 1, channel('a'));
  expect(Object.keys(toggleFavourite(watched, 'a').snaps)).toEqual(['a']);
  let lists = watched;
  for (let n = 0; n < MAX_RECENTS; n++) lists = addRecent(lists, `r${n}`, n + 2);
  expect(lists.recents).toHaveLength(MAX_RECENTS);
  expect(addRecent(lists, 'r3', 99).recents.slice(0, 2)).toEqual([
    { id: 'r3', at: 99 },
    { id: `r${MAX_RECENTS - 1}`, at: MAX_RECENTS + 1 },
  ]);

  const known = favourites('a', 'constructor');
  expect(withSnaps(known, [channel('a'), channel('b')])).toBe(known);
  expect(withSnaps(known, [channel('a', 'New')]).snaps.a?.group).toBe('New');
});

test('groups stand in the order of the list, behind the three that are always there', () => {
  const channels = [channel('1', 'A'), channel('2'), channel('3', 'A'), channel('4', '__proto__')];
  const lists = favourites('3', 'gone', '1');
  const groups = buildGroups(channels, lists);
  expect(groups.map(({ key, label, count }) => `${key} ${label} ${count}`)).toEqual([
    'fav Favourites 2',
    'recent Recently watched 0',
    'all All channels 4',
    'g:A A 2',
    'g: Other 1',
    'g:__proto__ __proto__ 1',
  ]);
  expect(channelsInGroup(channels, lists, FAVOURITES_GROUP).map(({ id }) => id)).toEqual(['3', '1']);
  // While a saved list is being read, what it may still bring shows as it was.
  expect(channelsInGroup([], lists, FAVOURITES_GROUP, false).map(({ id }) => id)).toEqual(['3', 'gone', '1']);
  expect(buildGroups(channels, lists, 9).map(({ count }) => count)).toEqual([3, 0, 9]);
  expect(channelsInGroup(channels, lists, 'g:').map(({ id }) => id)).toEqual(['2']);
  expect(defaultGroup(groups)).toBe(FAVOURITES_GROUP);

  const column = browseEntries(buildGroups(channels, EMPTY_LISTS), [{ key: 'films', label: 'Films' }]);
  expect(column.map(({ key }) => key)).toEqual([
    'search',
    ALL_GROUP,
    'fav',
    'section:films',
    'heading:groups',
    'g:A',
    'g:',
    'g:__proto__',
    'providers',
  ]);
  expect([
    mergedDefaultGroup(0, 3, ''),
    mergedDefaultGroup(0, 0, ''),
    mergedDefaultGroup(2, 3, 'recent'),
  ]).toEqual(['recent', 'fav', 'recent']);
});

test('favourites of several providers show before their lists are loaded', () => {
  const lists = new Map([
    ['p', addRecent(favourites('1', '2'), '1', 5)],
    ['q', addRecent(favourites('1'), '1', 5, channel('1'))],
  ]);
  const listsOf = (id: string) => lists.get(id) ?? EMPTY_LISTS;
  // The list of p is there, and holds the second channel no more.
  const loaded = (id: string, one: string) =>
    id === 'q' ? NOT_LOADED : one === '1' ? channel('1', 'fresh') : undefined;
  const keys = (found: { key: string }[]) => found.map(({ key }) => key);
  expect(keys(mergedFavourites(['p', 'q'], listsOf, loaded))).toEqual(['p|1', 'q|1']);
  expect(keys(mergedRecents(['q', 'p'], listsOf, loaded))).toEqual(['q|1', 'p|1']);
  expect(['p|a|b', '|a', 'p|', 'p'].map(splitProviderChannelKey)).toEqual([
    { providerId: 'p', channelId: 'a|b' },
    null,
    null,
    null,
  ]);
});

test('providers have names of their own, an order and one that shows', () => {
  expect(uniqueProviderName(' News ', ['news', 'News 2'])).toBe('News 3');
  const order = ['a', 'b', 'c'];
  expect(moveInOrder(order, 'a', -1)).toBe(order);
  expect(moveInOrder(order, 'b', -1)).toEqual(['b', 'a', 'c']);
  expect([
    resolveActive(ALL_PROVIDERS, 'gone', ['a']),
    resolveActive(ALL_PROVIDERS, 'b', order),
    resolveActive(null, 'b', order),
    resolveActive('x', null, []),
  ]).toEqual(['a', ALL_PROVIDERS, 'b', null]);
});
