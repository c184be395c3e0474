import { expect, test } from 'vitest';
import { chapterAt, chapterMarks, chaptersOf } from './chapters';
import { pickTrickplay, trickplayTile } from './trickplay';

const size = (Width: number, Interval = 10_000) => ({
  Width,
  Height: (Width * 9) / 16,
  TileWidth: 10,
  TileHeight: 10,
  ThumbnailCount: 500,
  Interval,
});

test('the size nearest to the wanted one; of two the narrower', () => {
  const map = { other: { 240: size(240), 400: size(400), 320: size(320, 0) } };
  expect(pickTrickplay(map, 'missing')?.width).toBe(240);
  expect(pickTrickplay(map, 'missing', 380)?.width).toBe(400);
  expect(pickTrickplay({ other: { 320: size(320, 0) } }, 'other')).toBeNull();
  expect(pickTrickplay(null, 'other')).toBeNull();
});

test('the place of a thumbnail', () => {
  const info = { width: 320, height: 180, tileWidth: 10, tileHeight: 10, count: 500, interval: 10_000 };
  expect(trickplayTile(info, 1234)).toEqual({ sheet: 1, x: 960, y: 360 });
  expect(trickplayTile(info, 99_999)).toEqual({ sheet: 4, x: 2880, y: 1620 });
  expect(trickplayTile(info, -5)).toEqual({ sheet: 0, x: 0, y: 0 });
});

test('chapters', () => {
  const at = (seconds: number, Name?: string) => ({ Name, StartPositionTicks: seconds * 1e7 });
  const chapters = chaptersOf([at(-5), at(50, 'Two'), at(10), at(900)], 100);
  expect(chapters).toEqual([
    { name: 'Chapter 3', start: 10 },
    { name: 'Two', start: 50 },
  ]);
  expect([9, 10, 60].map((position) => chapterAt(chapters, position)?.name)).toEqual([
    undefined,
    'Chapter 3',
    'Two',
  ]);
  expect(chapterMarks([...chapters, { name: '', start: 0.2 }], 100)).toEqual([0.1, 0.5]);
});
