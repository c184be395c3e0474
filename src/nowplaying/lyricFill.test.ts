import { expect, test } from 'vitest';
import type { LyricLine } from '@/audio/lyrics';
import { fillDirection, fillWords, wordProgress } from './lyricFill';

const line = (start: number, text = '', cues?: LyricLine['cues']): LyricLine => ({ start, text, cues });
const cue = (from: number, to: number, start: number, end: number | null = null) => ({
  from,
  to,
  start,
  end,
});

test.each<[string, LyricLine[], number[]]>([
  ['words share a line by their letters', [line(10, 'tides seven'), line(20)], [10, 10.75, 10.75, 11.5]],
  ['the next line cuts it short', [line(10, 'tides seven'), line(10.8)], [10, 10.4, 10.4, 10.8]],
  ['a short line takes its time', [line(5, 'oh'), line(30)], [5, 6.2]],
  ['a line at the same time is no next one', [line(5, 'oh'), line(5), line(5.6)], [5, 5.6]],
  ['a pause is a note', [line(5), line(30)], [5, 6.2]],
  [
    'words have their own times; one ends where another begins',
    [line(3, 'oh my', [cue(0, 2, 3), cue(3, 5, 3.5, 4)])],
    [3, 3.5, 3.5, 4],
  ],
  [
    'a last word without an end lasts as long as its letters',
    [line(6.5, 'rain', [cue(0, 4, 7)]), line(20)],
    [7, 7.6],
  ],
  ['but not into the next line', [line(6.5, 'rain', [cue(0, 4, 7)]), line(7.2)], [7, 7.2]],
  ['nor does it end before it begins', [line(6.5, 'rain', [cue(0, 4, 7)]), line(6.9)], [7, 7]],
  [
    'a word without a time is lit with the one before it',
    [line(1, 'so it goes', [cue(0, 2, 1, 2), cue(6, 10, 3, 4)])],
    [1, 2, 2, 2, 3, 4],
  ],
])('%s', (_, lines, times) => {
  const words = fillWords(lines, 0);
  const found = words.flatMap(({ start, end }) => [start, end]);
  expect(found).toHaveLength(times.length);
  for (const [at, time] of times.entries()) expect(found[at]).toBeCloseTo(time);
});

test('a word fills evenly, and one without length at once', () => {
  expect([1, 2, 3, 4, 5].map((time) => wordProgress(2, 4, time))).toEqual([0, 0, 0.5, 1, 1]);
  expect(wordProgress(2, 2, 2)).toBe(1);
});

test('only Arabic letters fill from the right', () => {
  expect(['كتاب', 'ספר', 'book'].map(fillDirection)).toEqual(['rtl', 'ltr', 'ltr']);
});
