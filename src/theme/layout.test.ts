import { expect, test } from 'vitest';
import { gridLayout, layoutFor, layoutSize } from './layout';
import { tvPageEndPadding, tvRowInset, tvSafeInset } from './tv';

test.each([
  [390, { bp: 'compact', gutter: 16, gap: 12, rowTile: { poster: 116 } }],
  [599, { bp: 'compact' }],
  [600, { bp: 'medium' }],
  [1279, { bp: 'expanded' }],
  [1280, { bp: 'wide', gutter: 40 }],
])('a window %i wide', (width, metrics) => {
  expect(layoutFor(width, { tv: false })).toMatchObject(metrics);
});

test('a side bar takes its width from the content', () => {
  expect(layoutFor(1024, { tv: false, sidebar: 280 })).toMatchObject({ contentWidth: 744, bp: 'medium' });
});

test.each([
  ['classic', { contentWidth: 1792, gutter: 56, gap: 24, sectionGap: 36, rowTile: { poster: 200 } }],
  ['modern', { contentWidth: 1792, gutter: 56, gap: 28, sectionGap: 44, rowTile: { poster: 216 } }],
] as const)('a TV in the %s look', (look, metrics) => {
  expect(layoutFor(1920, { tv: true, look })).toMatchObject({ ...metrics, safe: { x: 96, y: 54 } });
});

test.each([
  ['poster', 390, false, { columns: 3, tileWidth: 111 }],
  ['thumb', 390, false, { columns: 1, tileWidth: 358 }],
  ['poster', 200, false, { columns: 3 }],
  ['poster', 4000, false, { columns: 10 }],
  ['poster', 1792, true, { columns: 7, tileWidth: 219, gap: 24 }],
] as const)('a grid of %s tiles, %i wide, TV: %s', (shape, width, tv, grid) => {
  expect(gridLayout(shape, width, tv, tv ? 1920 : width, 'classic')).toMatchObject(grid);
});

test('lengths of a TV page', () => {
  expect(tvSafeInset(800)).toEqual({ x: 48, y: 27 });
  expect(tvRowInset(56)).toEqual({ marginLeft: 44, marginRight: 56, padX: 12 });
  expect(tvRowInset(8)).toEqual({ marginLeft: 0, marginRight: 8, padX: 8 });
  expect(tvPageEndPadding(1080, 3000, 2700)).toBe(780);
  expect(tvPageEndPadding(1080, 3000, 1000)).toBe(0);
});

test('right after a rotation the window still tells its old size', () => {
  const window = { width: 800, height: 400 };
  expect(layoutSize({ width: 400, height: 800 }, window)).toEqual({ width: 400, height: 800 });
  expect(layoutSize({ width: 390, height: 800 }, window)).toEqual(window);
  expect(layoutSize(null, window)).toEqual(window);
});
