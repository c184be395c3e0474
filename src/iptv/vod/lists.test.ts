import { expect, test } from 'vitest';
import {
  continueWatching,
  EMPTY_VOD_LISTS,
  isFinished,
  MAX_POSITIONS,
  migrateVodLists,
  resumeAt,
  seriesTarget,
  toggleVodFavourite,
  withPosition,
} from './lists';
import type { VodLists, VodPosition, VodSeason } from './records';

const film = (position: number, duration = 7200, id = 'f') => ({
  kind: 'film' as const,
  id,
  position,
  duration,
  title: id,
});
const episode = (id: string, position: number, seriesId = 's') => ({
  ...film(position, 3000, id),
  kind: 'episode' as const,
  seriesId,
});
const stateOf = (lists: VodLists) =>
  Object.values(lists.positions).map(({ position, finished }) => [position, finished]);

test('a title goes on where it was left, from half a minute on and until nearly its end', () => {
  expect(
    [
      [1080, 1200],
      [1079, 1200],
      [6624, 7200],
      [331, 360],
      [332, 360],
      [9999, 0],
    ].map(([at = 0, of = 0]) => isFinished(at, of)),
  ).toEqual([true, false, true, false, true, false]);
  let lists = EMPTY_VOD_LISTS;
  expect(withPosition(lists, film(25), 1)).toBe(lists);
  const steps: [ReturnType<typeof film>, boolean, unknown][] = [
    [film(3000), false, [[3000, false]]],
    [film(12), false, []],
    [film(6700), false, [[0, true]]],
    [film(10), false, [[0, true]]],
    [film(40), false, [[40, false]]],
    [film(50, 0), true, [[0, true]]],
  ];
  steps.forEach(([entry, ended, state], at) => {
    lists = withPosition(lists, entry, at, ended);
    expect(stateOf(lists)).toEqual(state);
  });
  lists = withPosition(lists, film(100), 9);
  expect(withPosition(lists, film(100.5), 10)).toBe(lists);
  for (let n = 0; n < MAX_POSITIONS; n++) lists = withPosition(lists, film(100, 7200, `f${n}`), 10 + n);
  expect([Object.keys(lists.positions).length, resumeAt(lists, 'film', 'f')]).toEqual([MAX_POSITIONS, 0]);
});

const seasons: VodSeason[] = [1, 2, 0].map((number) => ({
  number,
  name: '',
  episodes: [1, 2].map((n) => ({ id: `${number}${n}`, season: number, number: n, title: '' })),
}));
const watched = (...entries: [string, number][]) =>
  entries.reduce(
    (lists, [id, position], at) => withPosition(lists, episode(id, position), at),
    EMPTY_VOD_LISTS,
  );

test.each([
  ['nothing', watched(), 'Play S1 E1', 0],
  ['half an episode', watched(['11', 3000], ['21', 600]), 'Resume S2 E1', 600],
  ['a whole one, the next begun before', watched(['21', 600], ['12', 3000]), 'Play S2 E1', 600],
  ['the last one', watched(['02', 3000]), 'Play S1 E1', 0],
])('the button of a series after %s', (_, lists, label, start) => {
  expect(seriesTarget(seasons, lists)).toMatchObject({ label, start });
});

test('what was begun is listed once for each series', () => {
  const lists = [
    episode('1', 50),
    episode('2', 60),
    episode('3', 2990),
    film(70),
    episode('4', 80, 't'),
  ].reduce((all, entry, at) => withPosition(all, entry, at), EMPTY_VOD_LISTS);
  const ids = (kind?: VodPosition['kind']) => continueWatching(lists, kind).map(({ id }) => id);
  expect([ids(), ids('film')]).toEqual([['4', 'f', '2'], ['f']]);
});

test('stored lists lose what is damaged', () => {
  const one = { kind: 'film', id: 'a', name: 'A' };
  const read = migrateVodLists({
    favourites: [one, one, { ...one, id: 'b', name: '' }],
    positions: { x: { ...one, position: -5, finished: 'true' }, y: { ...one, id: 'b', position: '5' } },
  });
  expect(read.favourites).toEqual([{ ...one, at: 0 }]);
  expect({ ...read.positions }).toEqual({
    'film:a': { kind: 'film', id: 'a', position: 0, duration: 0, title: '', finished: false, at: 0 },
  });
  const toggled = toggleVodFavourite(read, { kind: 'series', id: 'a', name: 'A' }, 5);
  expect(toggled.favourites.map(({ kind }) => kind)).toEqual(['series', 'film']);
  expect(toggleVodFavourite(toggled, { kind: 'film', id: 'a', name: 'A' }, 5).favourites).toHaveLength(1);
});
