import { expect, test } from 'vitest';
import { mayHaveLyrics } from '@/api/songs';
import { activeLine, fromLyricDto } from './lyrics';

const S = 1e7;

test("the server's lyrics keep their words' places when lines are trimmed", () => {
  const line = {
    Text: '  Hello world ',
    Start: 12 * S,
    Cues: [
      { Start: 13 * S, End: 12 * S, Position: 8, EndPosition: 13 },
      { Start: 12 * S, End: 12.5 * S, Position: 2, EndPosition: 7 },
      { Start: 12 * S, Position: 5, EndPosition: 5 },
    ],
  };
  expect(fromLyricDto({ Lyrics: [{ Text: ' ', Start: 0 }, { Text: 'Later', Start: 20 * S }, line] })).toEqual(
    {
      synced: true,
      lines: [
        {
          text: 'Hello world',
          start: 12,
          cues: [
            { from: 0, to: 5, start: 12, end: 12.5 },
            { from: 6, to: 11, start: 13, end: null },
          ],
        },
        { text: 'Later', start: 20 },
      ],
    },
  );
  expect(fromLyricDto({ Lyrics: [line, { Text: 'No time' }] })).toEqual({
    synced: false,
    lines: [
      { text: 'Hello world', start: null },
      { text: 'No time', start: null },
    ],
  });
  expect(fromLyricDto({ Lyrics: [{ Text: '' }] })).toBeNull();
});

test('the line that is sung', () => {
  const lines = [5, 12, 12, 20].map((start) => ({ text: 'la', start }));
  const places = [0, 4.96, 11.9, 11.96, 15, 99];
  expect(places.map((at) => activeLine({ synced: true, lines }, at))).toEqual([-1, 0, 0, 2, 2, 3]);
  expect(activeLine({ synced: false, lines: [{ text: 'la', start: null }] }, 3)).toBe(-1);
});

test('only a song that says so has none', () => {
  expect([{}, { HasLyrics: false }].map(mayHaveLyrics)).toEqual([true, false]);
  expect(mayHaveLyrics({ HasLyrics: false, MediaSources: [{ MediaStreams: [{ Type: 'Lyric' }] }] })).toBe(
    true,
  );
});
