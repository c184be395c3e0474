import { expect, test } from 'vitest';
import { activeLine, fromLyricDto, mayHaveLyrics, parseLrc } from './lyrics';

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

test.each([
  [
    '[ar:Someone]\r\nAn intro\r\n[00:12.34][01:02.5]Chorus',
    [
      ['Chorus', 12.34],
      ['Chorus', 62.5],
    ],
  ],
  [
    '[offset:+500]\n[00:00.2]Early\n[00:10:500]Late',
    [
      ['Early', 0],
      ['Late', 10],
    ],
  ],
  [
    '\nPlain words\n\nand more\n',
    [
      ['Plain words', null],
      ['', null],
      ['and more', null],
    ],
  ],
])('LRC %#', (text, lines) => {
  expect(parseLrc(text)?.lines.map(({ text, start }) => [text, start])).toEqual(lines);
});

test('the line that is sung', () => {
  const lyrics = parseLrc('[00:05]a\n[00:12]b\n[00:12]c\n[00:20]d');
  expect([0, 4.96, 11.9, 11.96, 15, 99].map((at) => activeLine(lyrics, at))).toEqual([-1, 0, 0, 2, 2, 3]);
  expect(activeLine(parseLrc('plain'), 3)).toBe(-1);
});

test('only a song that says so has none', () => {
  expect([{}, { HasLyrics: false }].map(mayHaveLyrics)).toEqual([true, false]);
  expect(mayHaveLyrics({ HasLyrics: false, MediaSources: [{ MediaStreams: [{ Type: 'Lyric' }] }] })).toBe(
    true,
  );
});
