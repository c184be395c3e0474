import { expect, test } from 'vitest';
import { cleanCueText, cuesAt, parseVtt } from './webvtt';

test('a server file: header, settings, tags, entities and styles', () => {
  const file = `\uFEFFWEBVTT\r
Region: id:subtitle width:80%\r
\r
7\r
00:01:02.500 --> 00:01:04.000 region:subtitle line:90%\r
<i>{\\an8}Hello</i> &amp;amp; bye\r
second line\r
\r
00:00:01,000 --> 00:00:01,000\r
no time\r
\r
1:02.5 --> 1:03.5\r
earlier in the file's order\r
\r
0:01.5 --> 0:09.000\r
{\\pos(400,570)}{\\p1}m 0 0 l 100 0`;
  expect(parseVtt(file)).toEqual([
    { start: 62.5, end: 64, text: 'Hello &amp; bye\nsecond line' },
    { start: 62.5, end: 63.5, text: "earlier in the file's order" },
  ]);
  expect(parseVtt('nothing here')).toEqual([]);
});

test('a brace that begins no style stays, and a sign that begins no tag', () => {
  expect(cleanCueText('{sighs} &lt;3 <b></b>')).toBe('{sighs} <3');
  expect(cleanCueText('<c.loud>1 < 2</c> <00:01.500>> 0')).toBe('1 < 2 > 0');
});

test('shows what runs, at most eight at once, in the order of their starts', () => {
  const cues = Array.from({ length: 9 }, (_, i) => ({ start: i, end: 20 - i, text: `${i}` }));
  expect(cuesAt(cues, 10)).toEqual(['1', '2', '3', '4', '5', '6', '7', '8']);
  expect(cuesAt(cues, 13)).toEqual(['1', '2', '3', '4', '5', '6']);
  expect(cuesAt(cues, 0)).toEqual(['0']);
  expect(cuesAt(cues, -1)).toEqual([]);
  expect(cuesAt([], 5)).toEqual([]);
});

test('a long film costs next to nothing, nor does an odd cue', () => {
  const file = Array.from({ length: 10_000 }, (_, i) => {
    const at = new Date(i * 1500).toISOString().slice(11, 23);
    return `${at} --> 99:00:00.000\n<i>Line</i> ${i}\n`;
  }).join('\n');
  const before = process.cpuUsage();
  const cues = parseVtt(file);
  for (let i = 0; i < 10_000; i++) cuesAt(cues, i * 1.5);
  expect(cues).toHaveLength(10_000);
  for (const odd of ['<', '{\\'])
    expect(cleanCueText(odd.repeat(200_000))).toHaveLength(odd.length * 200_000);
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(1000);
});
