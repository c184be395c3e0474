import { expect, test } from 'vitest';
import { nowPlayingSizes } from './layout';

test.each([
  ['a phone', { width: 390, height: 844, insetTop: 47, insetBottom: 34 }, ['stack', 390, 350, 350]],
  ['a small phone', { width: 360, height: 640, insetTop: 24 }, ['stack', 360, 320, 216]],
  [
    'the same with an audiobook',
    { width: 360, height: 640, insetTop: 24, longForm: true },
    ['stack', 360, 320, 246],
  ],
  ['a low window', { width: 320, height: 480 }, ['stack', 320, 280, 140]],
  ['a tablet upright', { width: 800, height: 1280, insetTop: 24 }, ['stack', 800, 560, 560]],
  ['a tablet on its side', { width: 1280, height: 800, insetTop: 24 }, ['wide', 640, 520, 306]],
  [
    'a phone on its side',
    { width: 844, height: 390, insetBottom: 21, insetLeft: 47, insetRight: 47 },
    ['landscape', 353, 365, 353],
  ],
  ['a wide and low window', { width: 900, height: 499 }, ['landscape', 467, 361, 467]],
  ['a tiny window', { width: 400, height: 300 }, ['landscape', 120, 280, 120]],
])('%s', (_, window, expected) => {
  const { mode, columnWidth, contentWidth, artSize } = nowPlayingSizes({
    insetTop: 0,
    insetBottom: 0,
    longForm: false,
    ...window,
  });
  expect([mode, columnWidth, contentWidth, artSize]).toEqual(expected);
});
