import { PixelRatio, useWindowDimensions } from 'react-native';
import { useSafeFrame } from '@/platform/safeFrame';
import { isTV } from './flags';
import { tv, tvm, tvSafeInset, tvScale } from './tv';
import { type TvLook, tvLook } from './tvLook';

export type TileShape = 'poster' | 'thumb' | 'square' | 'circle';
export type Breakpoint = 'compact' | 'medium' | 'expanded' | 'wide';
export type Size = { width: number; height: number };

/** The width from which each breakpoint holds. */
export const breakpoints: Record<Breakpoint, number> = { compact: 0, medium: 600, expanded: 900, wide: 1280 };

/** Lower windows are those of phones on their side, where a page's first button must not lie below the edge. */
export const LOW_WINDOW = 500;

/** From this size of the system's letters on, titles take more lines and buttons stand one above the other. */
export const LARGE_TEXT = 1.5;

// Android starts the page anew when this changes.
const isTextLarge = () => PixelRatio.getFontScale() >= LARGE_TEXT;

/** How many lines a title may take that has a single one in letters of the usual size. */
export const titleLines = (): number => (isTextLarge() ? 2 : 1);

/** Under large letters upright tiles are wider, so that their titles can be read. */
const tileGrowth = (): number => (isTextLarge() ? 1.4 : 1);

/** Measures of phones and tablets. */
export const layout = {
  gutter: { compact: 16, medium: 24, expanded: 32, wide: 40 },
  tileGap: { compact: 12, medium: 16, expanded: 16, wide: 20 },
  sectionGap: 28,
  rowTileWidth: {
    compact: { poster: 116, thumb: 264, square: 148, circle: 88 },
    medium: { poster: 140, thumb: 300, square: 168, circle: 100 },
    expanded: { poster: 152, thumb: 320, square: 180, circle: 108 },
    wide: { poster: 168, thumb: 352, square: 196, circle: 116 },
  },
  /** A phone is to show wide pictures in one column, hence the large compact width of "thumb". */
  gridMinTile: {
    compact: { poster: 104, thumb: 300, square: 150, circle: 96 },
    medium: { poster: 132, thumb: 260, square: 160, circle: 112 },
    expanded: { poster: 140, thumb: 280, square: 172, circle: 120 },
    wide: { poster: 152, thumb: 300, square: 184, circle: 128 },
  },
  gridColumnLimits: { poster: [3, 10], thumb: [1, 5], square: [2, 8], circle: [3, 10] } as Record<
    TileShape,
    [fewest: number, most: number]
  >,
  minTouchTarget: 44,
};

export type LayoutMetrics = {
  tv: boolean;
  bp: Breakpoint;
  /** What a side bar or the TV rail leaves. */
  contentWidth: number;
  gutter: number;
  gap: number;
  sectionGap: number;
  rowTile: Record<TileShape, number>;
  /** The margin that a TV may cut off. */
  safe: { x: number; y: number };
};

export type GridMetrics = { columns: number; tileWidth: number; gap: number; gutter: number };

const SHAPES = ['poster', 'thumb', 'square', 'circle'] as const;

const tvTokens = (look: TvLook) => (look === 'modern' ? tvm.size : tv);

function wider({ thumb, ...upright }: Record<TileShape, number>): Record<TileShape, number> {
  const growth = tileGrowth();
  return {
    thumb,
    poster: Math.round(upright.poster * growth),
    square: Math.round(upright.square * growth),
    circle: Math.round(upright.circle * growth),
  };
}

export function breakpointFor(width: number): Breakpoint {
  if (width >= breakpoints.wide) return 'wide';
  if (width >= breakpoints.expanded) return 'expanded';
  return width >= breakpoints.medium ? 'medium' : 'compact';
}

export function layoutFor(
  width: number,
  { tv: onTv = isTV, look = tvLook, sidebar }: { tv?: boolean; look?: TvLook; sidebar?: number } = {},
): LayoutMetrics {
  if (onTv) return tvLayoutFor(width, look, sidebar);
  const contentWidth = Math.max(0, width - (sidebar ?? 0));
  const bp = breakpointFor(contentWidth);
  return {
    tv: false,
    bp,
    contentWidth,
    gutter: layout.gutter[bp],
    gap: layout.tileGap[bp],
    sectionGap: layout.sectionGap,
    rowTile: wider(layout.rowTileWidth[bp]),
    safe: { x: 0, y: 0 },
  };
}

function tvLayoutFor(width: number, look: TvLook, sidebar = tv.railWidth): LayoutMetrics {
  const scale = tvScale(width);
  const tokens = tvTokens(look);
  const rowTile = { ...tokens.rowTileWidth };
  for (const shape of SHAPES) rowTile[shape] = Math.round(rowTile[shape] * scale);
  return {
    tv: true,
    bp: 'wide',
    contentWidth: Math.max(0, width - sidebar * scale),
    gutter: Math.round(tokens.gutter * scale),
    gap: Math.round(tokens.tileGap * scale),
    sectionGap: Math.round(tokens.sectionGap * scale),
    rowTile,
    safe: tvSafeInset(width),
  };
}

function columnsFor(shape: TileShape, width: number, gutter: number, gap: number, minTile: number) {
  const available = width - 2 * gutter;
  const [few, most] = layout.gridColumnLimits[shape];
  const fewest = isTextLarge() ? Math.min(few, 2) : few;
  const columns = Math.min(most, Math.max(fewest, Math.floor((available + gap) / (minTile + gap))));
  return { columns, tileWidth: Math.floor((available - gap * (columns - 1)) / columns), gap, gutter };
}

/** How many tiles stand beside each other in a grid, and how wide they are. */
export function gridLayout(
  shape: TileShape,
  width: number,
  onTv = false,
  screenWidth = width,
  look: TvLook = tvLook,
): GridMetrics {
  if (!onTv) {
    const bp = breakpointFor(width);
    return columnsFor(
      shape,
      width,
      layout.gutter[bp],
      layout.tileGap[bp],
      wider(layout.gridMinTile[bp])[shape],
    );
  }
  const scale = tvScale(screenWidth);
  const { gutter, tileGap, gridMinTile } = tvTokens(look);
  return columnsFor(
    shape,
    width,
    Math.round(gutter * scale),
    Math.round(tileGap * scale),
    gridMinTile[shape] * scale,
  );
}

function pickFrame(frame: Size | null, window: Size): Size {
  const { width, height } = frame && frame.width > 0 && frame.height > 0 ? frame : window;
  return { width, height };
}

/** The window's size, which for a moment after a rotation still tells the old one: then the frame's. */
export function layoutSize(frame: Size | null, window: Size): Size {
  const turned =
    !!frame &&
    frame.width > 0 &&
    frame.height > 0 &&
    Math.abs(frame.width - window.height) <= 1 &&
    Math.abs(frame.height - window.width) <= 1 &&
    frame.width > frame.height !== window.width > window.height;
  const { width, height } = turned ? frame : window;
  return { width, height };
}

export function useWindowFrame(): Size {
  return pickFrame(useSafeFrame(), useWindowDimensions());
}

export function useLayoutSize(): Size & { fontScale: number } {
  const window = useWindowDimensions();
  return { ...layoutSize(useSafeFrame(), window), fontScale: window.fontScale };
}

/** The measures of the current window. */
export function useLayout(): LayoutMetrics & Size & { fontScale: number } {
  const size = useLayoutSize();
  return { ...layoutFor(size.width), ...size };
}
