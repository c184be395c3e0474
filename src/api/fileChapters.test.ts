import { expect, test } from 'vitest';
import type { ApiClient } from '@/accounts/client';
import { readChapters } from './fileChapters';

const number = (value: number) => [24, 16, 8, 0].map((bits) => (value >>> bits) & 255);
const letters = (text: string) => [...new TextEncoder().encode(text)];
const box = (type: string, ...parts: (number[] | number)[]): number[] => {
  const body = parts.flatMap((part) => (typeof part === 'number' ? number(part) : part));
  return [...number(body.length + 8), ...letters(type), ...body];
};
const NAMES = ['Öl', 'Salt', 'Wind'].map((name) => [0, letters(name).length, ...letters(name)]);

/** `places`: of the pieces in which the names lie. */
function bookFile(places: (from: number) => number[]): Uint8Array {
  const start = box('ftyp', letters('M4B '));
  const at = places(start.length + 8);
  const texts = box(
    'mdia',
    box('mdhd', 0, 0, 0, 1000, 0),
    box('hdlr', 0, 0, letters('text')),
    box(
      'minf',
      box(
        'stbl',
        box('stts', 0, 2, 2, 60_000, 1, 90_000),
        box('stsz', 0, 0, NAMES.length, ...NAMES.map(({ length }) => length)),
        box('stco', 0, at.length, ...at),
      ),
    ),
  );
  const sound = box('mdia', box('hdlr', 0, 0, letters('soun')), Array(9000).fill(1));
  const moov = box('moov', box('trak', sound), box('trak', texts), box('udta', box('meta', 0)));
  return new Uint8Array([...start, ...box('mdat', ...NAMES, Array(50_000).fill(2)), ...moov]);
}

test.each([
  ['with their names', (from: number) => [from], ['Öl', 'Salt', 'Wind']],
  ['without names that lie all over the file', (from: number) => [from, from + 9, from + 99], Array(3)],
])('chapters that a track of texts tells are read %s', async (_case, places, names) => {
  const file = bookFile(places);
  let read = 0;
  const get = async (_path: string, _query: object, { headers }: { headers: { Range: string } }) => {
    const [from = 0, last = 0] = headers.Range.slice('bytes='.length).split('-').map(Number);
    read += last + 1 - from;
    return file.slice(from, last + 1).buffer;
  };
  const starts = [0, 60, 120].map((seconds) => seconds * 10_000_000);
  expect(await readChapters({ get } as unknown as ApiClient, 'book')).toEqual(
    starts.map((StartPositionTicks, at) => ({ StartPositionTicks, Name: names[at] })),
  );
  expect(read).toBeLessThan(30_000);
});
