import { expect, test } from 'vitest';
import { createDoublePress, tvKeyFromEvent } from './keys';
import { focusScrollOffset, keyboardOverlap, rowScrollOffset } from './scrollRules';
import { mountedCut, restingWindow, rowsToMount, rowTraps, shelfWindow } from './shelfRules';

test.each([
  ['left', 1, { key: 'left', phase: 'press' }],
  ['left', undefined, { key: 'left', phase: 'press' }],
  ['longLeft', 0, { key: 'left', phase: 'holdStart' }],
  ['longLeft', 1, { key: 'left', phase: 'holdEnd' }],
  ['next', 1, { key: 'channelUp', phase: 'press' }],
  ['longPlay', 0, null],
  ['constructor', 1, null],
])('remote event %s with action %s', (eventType, eventKeyAction, key) => {
  expect(tvKeyFromEvent({ eventType, eventKeyAction })).toEqual(key);
});

test('a double press is two presses of one key within 400 ms', () => {
  const { press } = createDoublePress();
  expect([press('left', 1000), press('left', 1400), press('left', 1500)]).toEqual([false, true, false]);
  expect(press('right', 1600)).toBe(false);
  expect(press('right', 2001)).toBe(false);
  expect(press('right', 1900)).toBe(false);
});

test.each([
  ['in view', { offset: 500, top: 900, bottom: 1000 }, 500],
  ['above', { offset: 1500, top: 1400, bottom: 1500 }, 1250],
  ['below', { offset: 0, top: 1200, bottom: 1300 }, 450],
  ['taller than the band', { offset: 0, top: 1200, bottom: 2000 }, 1050],
  ['up to the first screen', { offset: 900, top: 600, bottom: 700 }, 0],
  ['down to the last', { offset: 1500, top: 2400, bottom: 2500 }, 2000],
])('a page scrolls for a control %s', (_name, control, offset) => {
  expect(focusScrollOffset({ ...control, viewport: 1000, content: 3000, margin: 150 })).toBe(offset);
});

test('a row comes to the top of its page', () => {
  const page = { viewport: 1000, content: 3000, margin: 40 };
  expect(rowScrollOffset({ ...page, top: 280 })).toBe(0);
  expect(rowScrollOffset({ ...page, top: 1000 })).toBe(960);
  expect(rowScrollOffset({ ...page, top: 2900 })).toBe(2000);
});

test('how much the keyboard covers', () => {
  const page = { pageTop: 100, pageHeight: 900 };
  expect(keyboardOverlap({ ...page, keyboardTop: 600 })).toBe(400);
  expect(keyboardOverlap({ ...page, keyboardTop: 1100 })).toBe(0);
  expect(keyboardOverlap({ ...page, keyboardTop: 0 })).toBe(900);
  expect(keyboardOverlap({ ...page, keyboardTop: null })).toBe(0);
});

test('a shelf mounts the tiles around its focus, and keeps them while that is enough', () => {
  const walk = (focuses: number[], count = 40) => {
    let range = shelfWindow(null, 0, count, 4.5);
    return focuses.map((focus) => {
      range = shelfWindow(range, focus, count, 4.5);
      return [range.start, range.end];
    });
  };
  expect(walk([0, 5, 6, 12, 11, 5])).toEqual([
    [0, 13],
    [0, 13],
    [1, 19],
    [7, 25],
    [1, 19],
    [0, 13],
  ]);
  expect(walk([3], 0)).toEqual([[0, 0]]);
  const kept = { start: 0, end: 13 };
  expect(shelfWindow(kept, 3, 40, 4.5)).toBe(kept);
  expect(shelfWindow(kept, 3, 10, 4.5)).toEqual({ start: 0, end: 10 });
  expect(restingWindow(10, 40, 4.5)).toEqual({ start: 9, end: 16 });
  expect(restingWindow(39, 40, 4.5)).toEqual({ start: 34, end: 40 });
  expect(restingWindow(2, 3, 4.5)).toEqual({ start: 0, end: 3 });
});

test('left and right leave a shelf only at its ends', () => {
  expect([-1, 0, 5, 9].map((focus) => Object.values(rowTraps(focus, 10)))).toEqual([
    [false, false],
    [false, true],
    [true, true],
    [true, false],
  ]);
});

test('a page mounts more rows as the focus comes near its end', () => {
  const page = { mounted: 4, total: 9, contentHeight: 3000, listHeight: 1000 };
  expect(rowsToMount({ ...page, rowTop: 900 })).toBe(4);
  expect(rowsToMount({ ...page, rowTop: 1100 })).toBe(6);
  expect(rowsToMount({ ...page, rowTop: 1100, total: 5 })).toBe(5);
  expect(rowsToMount({ ...page, rowTop: 1100, listHeight: 0 })).toBe(4);
  expect(mountedCut(['new', 'a', 'b', 'c'], new Set(['a', 'b']), 2)).toBe(3);
  expect(mountedCut(['a'], new Set(), 4)).toBe(1);
});
