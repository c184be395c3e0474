import { expect, it, vi } from 'vitest';
import { afterSheets, createSheetTurns, sheetHeight, shouldDismiss } from './sheetRules';

it('lets those who wait through only when the last leaving sheet is gone', () => {
  const turns = createSheetTurns();
  const calls: string[] = [];
  turns.leaving(1);
  turns.leaving(2);
  turns.whenClear(() => calls.push('first'));
  turns.whenClear(() => calls.push('cancelled'))();
  turns.whenClear(() => calls.push('second'));
  turns.gone(3);
  turns.gone(1);
  expect(calls).toEqual([]);
  turns.gone(2);
  expect(calls).toEqual(['first', 'second']);
});

it('runs a follow-up after a sheet that closes in the same step', () => {
  vi.useFakeTimers();
  const turns = createSheetTurns();
  const next = vi.fn();
  afterSheets(next, turns);
  turns.leaving(1);
  vi.runAllTimers();
  expect(next).not.toHaveBeenCalled();
  turns.gone(1);
  expect(next).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

it.each([
  [81, 0, true],
  [80, 0, false],
  [13, 801, true],
  [12, 5000, false],
])('a drag of %s at %s/s closes: %s', (distance, speed, closes) => {
  expect(shouldDismiss(distance, speed)).toBe(closes);
});

it.each([
  [800, 24, '80%'],
  [499, 0, '95%'],
  [400, 24, '94%'],
  [300, 60, '80%'],
  [0, 0, '80%'],
])('a window %s high with an inset of %s', (height, inset, most) => {
  expect(sheetHeight(height, inset)).toBe(most);
});
