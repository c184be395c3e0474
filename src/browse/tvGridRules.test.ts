import { expect, test } from 'vitest';
import { mountedRows, rowOffset } from './tvGridRules';

test.each([
  [0, 2858, { start: 0, end: 8 }],
  [100, 2858, { start: 96, end: 108 }],
  [2857, 2858, { start: 2853, end: 2858 }],
  // The list has become shorter than the place of the focus.
  [100, 2, { start: 0, end: 2 }],
  [0, 0, { start: 0, end: 0 }],
])('row %i of %i', (focused, rows, mounted) => {
  expect(mountedRows(focused, rows, 2.2)).toEqual(mounted);
});

test('the row with the focus is in the middle, but never past the ends', () => {
  const at = (row: number) => rowOffset({ row, rowsTop: 100, rowHeight: 400, viewport: 1000, content: 4200 });
  expect([0, 1, 5, 9].map(at)).toEqual([0, 200, 1800, 3200]);
  const first = (rowsTop: number, viewport: number) =>
    rowOffset({ row: 0, rowsTop, rowHeight: 400, viewport, content: 4200 });
  expect([first(100, 0), first(800, 0), first(800, 1000)]).toEqual([0, 0, 500]);
});
