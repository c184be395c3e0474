import { expect, test } from 'vitest';
import { swipeEnd, swipeOffset } from './swipeRules';

const both = { leading: true, trailing: true };
const leading = { leading: true, trailing: false };

test.each([
  [110, 0, both, 'leading'],
  [109, 899, both, null],
  [20, 900, both, 'leading'],
  [11, 2000, both, null],
  [150, -901, both, null],
  [150, -900, both, 'leading'],
  [-110, 0, both, 'trailing'],
  [-150, 901, both, null],
  [-150, 0, leading, null],
] as const)('%s px at %s px/s', (dx, velocity, sides, side) => {
  expect(swipeEnd(dx, velocity, sides)).toBe(side);
});

test('the row slows down past the point where it fires, and stays where it has no action', () => {
  expect([90, 150, -150].map((dx) => swipeOffset(dx, both))).toEqual([90, 130, -130]);
  expect(swipeOffset(100_000, both)).toBeLessThan(150);
  expect(swipeOffset(-60, leading)).toBe(0);
});
