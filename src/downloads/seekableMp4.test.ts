import { expect, test } from 'vitest';
import type { OpenFile } from '@/platform/files';
import { boxesIn, find, viewOf } from './mp4Boxes';
import { makeSeekable } from './seekableMp4';

const words = (...values: number[]) => {
  const data = new DataView(new ArrayBuffer(values.length * 4));
  for (const [place, value] of values.entries()) data.setUint32(place * 4, value);
  return [...new Uint8Array(data.buffer)];
};
const box = (type: string, ...parts: number[][]): number[] => {
  const content = parts.flat();
  return [...words(content.length + 8), ...new TextEncoder().encode(type), ...content];
};

const track = (id: number, scale: number) =>
  box(
    'trak',
    box('tkhd', words(0, 0, 0, id, 0, 0)),
    box(
      'mdia',
      box('mdhd', words(0, 0, 0, scale, 0)),
      box('minf', box('stbl', box('stsd', words(0, 0)), box('stts', words(0, 0)))),
    ),
  );
const HEAD = [
  ...box('ftyp', words(0)),
  ...box(
    'moov',
    box('mvhd', words(0, 0, 0, 1000, 0)),
    track(1, 24),
    track(2, 100),
    // Pictures need others unless they say otherwise; all sounds are 2 bytes long and last 50.
    box('mvex', box('trex', words(0, 1, 1, 1, 0, 0x10000)), box('trex', words(0, 2, 1, 50, 2, 0))),
  ),
];

/** Two pictures, the first one whole and shown one later than decoded, and one sound. */
function fragment(startsAt: number, pictures: [number[], number[]], sound: number[]): number[] {
  const moof = (size: number) => {
    const media = size + 8;
    const runs = pictures.flatMap((bytes, place) => [bytes.length, place ? 0 : 1]);
    return box(
      'moof',
      box(
        'traf',
        box('tfhd', words(0x20000, 1)),
        box('tfdt', words(0, startsAt)),
        box('trun', words(0xa05, 2, media, 0, ...runs)),
      ),
      box('traf', box('tfhd', words(0x20000, 2)), box('trun', words(1, 1, media + pictures.flat().length))),
    );
  };
  return [...moof(moof(0).length), ...box('mdat', pictures.flat(), sound)];
}

function fileOf(bytes: number[]): OpenFile & { bytes: number[] } {
  return {
    bytes,
    size: bytes.length,
    read: async (at, length) => Uint8Array.from(bytes.slice(at, at + length)),
    write: async (at, fresh) => void bytes.splice(at, fresh.length, ...fresh),
    close: async () => undefined,
  };
}

/** The samples as a player finds them by the file's list. */
function samplesOf(bytes: number[]) {
  const data = viewOf(Uint8Array.from(bytes));
  // Behind the first box lies the media, whose length is a long one, and behind that the list.
  const media = data.getUint32(0);
  const [list] = boxesIn(data, media + data.getUint32(media + 12), data.byteLength);
  if (list?.type !== 'moov') throw new Error('The file has no list.');
  return boxesIn(data, list.body, list.end)
    .filter(({ type }) => type === 'trak')
    .map((trak) => {
      const rows = (type: string, from = 8) => {
        const table = find(data, trak, 'mdia', 'minf', 'stbl', type);
        if (!table) return [];
        return Array.from({ length: (table.end - table.body - from) / 4 }, (_, place) =>
          data.getUint32(table.body + from + place * 4),
        );
      };
      const sizes = rows('stsz', 12);
      const groups = rows('stsc');
      const samples: number[][] = [];
      for (const [chunk, place] of rows('stco').entries()) {
        let at = place;
        const group = groups.findLastIndex((first, column) => column % 3 === 0 && first <= chunk + 1);
        for (let left = groups[group + 1] ?? 0; left > 0; left--) {
          const size = sizes[samples.length] ?? 0;
          samples.push(bytes.slice(at, at + size));
          at += size;
        }
      }
      return { samples, durations: rows('stts'), delays: rows('ctts'), keys: rows('stss') };
    });
}

const FILM = [
  ...HEAD,
  ...fragment(0, [[1, 2, 3], [4]], [5, 6]),
  // The server left out 22 pictures before this one.
  ...fragment(
    24,
    [
      [7, 8],
      [9, 10, 11],
    ],
    [12, 13],
  ),
];

test('a converted film gets a list of its samples, and stays where it is', async () => {
  const file = fileOf([...FILM]);
  expect(await makeSeekable(file)).toBeCloseTo(26 / 24);
  expect(samplesOf(file.bytes)).toEqual([
    {
      samples: [[1, 2, 3], [4], [7, 8], [9, 10, 11]],
      durations: [1, 1, 1, 23, 2, 1],
      delays: [1, 1, 1, 0, 1, 1, 1, 0],
      keys: [1, 3],
    },
    {
      samples: [
        [5, 6],
        [12, 13],
      ],
      durations: [2, 50],
      delays: [],
      keys: [],
    },
  ]);
  expect(await makeSeekable(fileOf(file.bytes))).toBeNull();
});

test('it is made anew when not all of it was kept; a fragment that was cut off is left out', async () => {
  const whole = fileOf([...FILM]);
  await makeSeekable(whole);
  const full = fileOf([...FILM]);
  const { write } = full;
  full.write = (at, bytes) => write(at, bytes.slice(0, 40));
  await expect(makeSeekable(full)).rejects.toThrow('No space');
  expect(full.bytes.slice(0, FILM.length)).toEqual(FILM);
  await makeSeekable(fileOf(full.bytes));
  expect(full.bytes).toEqual(whole.bytes);

  const cut = fileOf(FILM.slice(0, -1));
  expect(await makeSeekable(cut)).toBeCloseTo(0.5);
  expect(samplesOf(cut.bytes)[0]?.samples).toEqual([[1, 2, 3], [4]]);
});
