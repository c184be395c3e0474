import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import {
  dayKey,
  isShortPick,
  pickDailyGenres,
  seededRandom,
  seededShuffle,
  spotlightItems,
} from './dailyPicks';

// Other devices of the user must come to the same picks, so these values can never change.
test('chance is the same on every device', () => {
  expect(seededRandom(440920331)()).toBe(0.5166419988963753);
  expect(seededShuffle(['A', 'B', 'C', 'D', 'E'], 'abc')).toEqual(['D', 'B', 'A', 'E', 'C']);
});

test('a day is the local one', () => {
  expect(dayKey(new Date(2025, 2, 5, 0, 30))).toBe('2025-03-05');
});

const MINUTE = 600_000_000;
test.each<[string, BaseItemDto, boolean]>([
  ['10 minutes', { RunTimeTicks: 10 * MINUTE }, true],
  ['100 minutes', { RunTimeTicks: 100 * MINUTE }, true],
  ['a second less than 10 minutes', { RunTimeTicks: 10 * MINUTE - 1 }, false],
  ['a second more than 100 minutes', { RunTimeTicks: 100 * MINUTE + 1 }, false],
  ['seen', { RunTimeTicks: 90 * MINUTE, UserData: { Played: true } as never }, false],
  ['begun', { RunTimeTicks: 90 * MINUTE, UserData: { PlaybackPositionTicks: 5 } as never }, false],
])('short on time: %s', (_what, item, fits) => {
  expect(isShortPick({ Id: 'film', ...item })).toBe(fits);
});

test("the genre of the day doesn't hang on the server's order, and is never a tiny one", () => {
  const genres = ['a', 'b', 'c', 'd'].map((Id) => ({ Id, Name: Id, MovieCount: Id === 'b' ? 1 : 9 }));
  const days = Array.from({ length: 30 }, (_, day) => `${day}:user`);
  const picks = days.map((day) => pickDailyGenres(genres, day)[0]?.Id);
  expect(days.map((day) => pickDailyGenres([...genres].reverse(), day)[0]?.Id)).toEqual(picks);
  expect(new Set(picks)).toEqual(new Set(['a', 'c', 'd']));
  expect(pickDailyGenres([], 'today')).toEqual([]);
});

test('what was seen comes last', () => {
  const items = ['seen', 'new', 'newer'].map((Id) => ({ Id, UserData: { Played: Id === 'seen' } as never }));
  expect(spotlightItems(items, 2).map(({ Id }) => Id)).toEqual(['new', 'newer']);
});
