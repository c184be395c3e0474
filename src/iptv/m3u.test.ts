import { expect, test } from 'vitest';
import { hashId, M3uParser } from './m3u';

const parse = (text: string, piece = text.length, most?: number) => {
  const parser = new M3uParser(most);
  for (let at = 0; at < text.length; at += piece) parser.push(text.slice(at, at + piece));
  return parser.end();
};
/** What one entry becomes. */
const entry = (text: string) => parse(text).channels[0];

test('ids hang on the name and the guide id, and stay the same in every download', () => {
  expect(hashId('abc')).toBe('7aigaz');
  const same = '#EXTINF:-1,abc\nhttp://a/1\n'.repeat(3);
  expect(parse(same).channels.map(({ id }) => id)).toEqual(['1nfmvyt', '1nfmvyt-1', '1nfmvyt-2']);
});

const URL = 'http://a/live/News%20One.ts?token=1#x';
test.each([
  [
    'commas in quotes and in titles',
    `#EXTINF:-1 tvg-name="a, b",News, sport\n${URL}`,
    { name: 'News, sport' },
  ],
  ['a quote that never closes', `#EXTINF:-1 group-title="a,News\n${URL}`, { name: 'News' }],
  ['a name in the attributes only', `#extinf:-1 TVG-NAME='News',\n${URL}`, { name: 'News' }],
  ['an address alone', URL, { name: 'News One.ts', group: '', url: URL }],
  ['a group before its entry', `#EXTGRP:Old\n#EXTINF:-1,A\n${URL}`, { group: 'Old' }],
  ['a group behind its entry', `#EXTINF:-1,A\n#EXTGRP: Old \n${URL}`, { group: 'Old' }],
  ['two groups', `#EXTGRP:Old\n#EXTINF:-1 group-title="New",A\n${URL}`, { group: 'New' }],
  ['a name for requests', `#EXTVLCOPT:http-user-agent = "Box 1"\n${URL}`, { userAgent: 'Box 1' }],
  ['two entries in a row', `#EXTINF:-1,A\n#EXTINF:-1,B\n${URL}`, { name: 'B' }],
  ['a number with more', `#EXTINF:-1 tvg-chno="12a" timeshift=2,A\n${URL}`, { number: 12, archiveDays: 2 }],
  ['an empty number', `#EXTINF:-1 tvg-chno="" channel-number="5",A\n${URL}`, { number: undefined }],
  ['a name from the depths', `#EXTINF:-1 __proto__="x",constructor\n${URL}`, { name: 'constructor' }],
])('%s', (_, text, channel) => {
  expect(entry(`${text}\n`)).toMatchObject(channel);
});

test('it makes no difference how a text is cut up, nor how its lines end', () => {
  const text = `\ufeff#EXTM3U url-tvg="http://a/1, http://a/2" x-tvg-url='http://a/2'\r\n#EXTINF:-1 tvg-id="é",Ä\r\n${URL}\r\nhttp://a/last`;
  const whole = parse(text);
  expect(whole).toMatchObject({ guideUrls: ['http://a/1', 'http://a/2'], looksLikeM3u: true });
  expect(whole.channels.map(({ name }) => name)).toEqual(['Ä', 'last']);
  expect(parse(text, 1)).toEqual(whole);
  expect(parse(text, 1, 1).channels).toHaveLength(1);
  expect(parse('http://a/1').looksLikeM3u).toBe(false);
});

test('a line without an end is given up, and what comes behind it is read', () => {
  const endless = '="'.repeat(2_000_000);
  const { channels } = parse(`#EXTINF:-1 ${endless}\n#EXTINF:-1,News\n${URL}\n${endless}`, 65_536);
  expect(channels.map(({ name }) => name)).toEqual(['News']);
});

test('a list that broke off is told from one that ends with a heading', () => {
  const isWhole = (end: string) => parse(`#EXTINF:-1,News\n${URL}\n${end}`).isWhole;
  expect(['', '#EXTINF:-1,Spo', '#EXTINF:-1,-- The end --\n'].map(isWhole)).toEqual([true, false, true]);
});
