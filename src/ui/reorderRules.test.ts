import { expect, test } from 'vitest';
import { drawnRows, dropTarget, reorderMoves, rowShift } from './reorderRules';

test.each([
  [0, 5, ['Move down', 'Move to the bottom']],
  [2, 5, ['Move up', 'Move down', 'Move to the top', 'Move to the bottom']],
  [1, 3, ['Move up', 'Move down']],
  [4, 5, ['Move up', 'Move to the top']],
  [0, 1, []],
  [5, 5, []],
])('row %i of %i can go to places of its own', (position, count, labels) => {
  const moves = reorderMoves(position, count);
  expect(moves.map(({ label }) => label)).toEqual(labels);
  expect(new Set(moves.map(({ to }) => to)).size).toBe(moves.length);
});

test.each([
  [2, 1.4, 3],
  [2, 1.5, 4],
  [2, -0.5, 2],
  [4, 3, 4],
  [1, -9, 0],
])('row %i dragged by %f rows lands at %i', (active, rows, target) => {
  expect(dropTarget(active, rows * 64, 64, 5)).toBe(target);
});

test('the rows between make way', () => {
  const shifts = (active: number, target: number) =>
    [0, 1, 2, 3, 4].map((row) => rowShift(row, active, target));
  expect(shifts(1, 3)).toEqual([0, 0, -1, -1, 0]);
  expect(shifts(3, 1)).toEqual([0, 1, 1, 0, 0]);
  expect(shifts(-1, -1)).toEqual([0, 0, 0, 0, 0]);
});

test('the rows in the window are always drawn, and few others', () => {
  const [height, row] = [900, 64];
  for (let top = 1000; top > -128_000; top -= 50) {
    const { from, to } = drawnRows(top, height, row);
    expect(from * row + top).toBeLessThanOrEqual(Math.max(0, top));
    expect(to * row + top).toBeGreaterThanOrEqual(height);
    expect(to - from).toBeLessThan(46);
  }
});
