import { expect, test } from 'vitest';
import { firstSeason, playLabelOf } from './seasons';

test('specials come first only where there is nothing else', () => {
  const [specials, first] = [{ IndexNumber: 0 }, { IndexNumber: 1 }];
  expect(firstSeason([specials, first])).toBe(first);
  expect(firstSeason([specials])).toBe(specials);
});

test('the play button of a show names the episode', () => {
  const next = { ParentIndexNumber: 2, IndexNumber: 5 };
  expect(playLabelOf(next)).toBe('Play S2 · E5');
  expect(playLabelOf({ ...next, UserData: { Key: '', PlaybackPositionTicks: 1 } })).toBe('Resume S2 · E5');
  expect(playLabelOf({ ParentIndexNumber: 2020 })).toBe('Play');
  expect(playLabelOf(undefined)).toBe('Play');
});
