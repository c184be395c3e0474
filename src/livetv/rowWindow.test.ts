import { expect, test } from 'vitest';
import { mountedRows, rowsInSight } from './rowWindow';

const ROW = 100;

test('a screen of rows above and below those in sight is there, never beyond the ends', () => {
  const at = (offset: number, count = 200_000) => mountedRows({ top: 50, offset, height: 800 }, ROW, count);
  expect(at(0)).toEqual({ from: 0, to: 16 });
  expect(at(5050)).toEqual({ from: 40, to: 72 });
  expect(at(19_999_250)).toEqual({ from: 199_984, to: 200_000 });
  expect(at(5050, 3)).toEqual({ from: 3, to: 3 });
  expect(at(0, 0)).toEqual({ from: 0, to: 0 });
});

test('a row is in sight from a third of it on', () => {
  const at = (offset: number) => rowsInSight({ top: 0, offset, height: 300 }, ROW, 1000);
  expect(at(0)).toEqual({ from: 0, to: 3 });
  expect(at(25)).toEqual({ from: 0, to: 3 });
  expect(at(50)).toEqual({ from: 0, to: 4 });
  expect(at(75)).toEqual({ from: 1, to: 4 });
});
