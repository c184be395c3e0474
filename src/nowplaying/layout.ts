import { spacing } from '@/theme/tokens';

// Where the player's pieces stand on a phone or tablet, and how large they are.

/** Two columns from this width on. */
const WIDE = 900;
/** A window lower than this, and wider than high, is a phone on its side. */
const SHORT = 500;
/** The largest cover. It is asked for in this size, whatever shows, so that a turn loads none anew. */
export const ART_MAX = 560;
const CONTENT_MAX = 600;
const ART_MIN = { upright: 140, landscape: 120 };
const LANDSCAPE_CONTROLS = { min: 280, max: 440 };

type Window = {
  width: number;
  height: number;
  insetTop: number;
  insetBottom: number;
  insetLeft?: number;
  insetRight?: number;
  /** An audiobook or the like has a row less of controls. */
  longForm: boolean;
};

export type NowPlayingLayout = {
  mode: 'stack' | 'wide' | 'landscape';
  /** Of the column that holds the cover. */
  columnWidth: number;
  /** Of titles and controls. */
  contentWidth: number;
  artSize: number;
  /** Outer room and the gap between the columns, in landscape only. */
  pad: { top: number; bottom: number; left: number; right: number };
  gap: number;
};

const isLandscape = ({ width, height }: Window) => height < SHORT && width > height;

export const bottomPad = (insetBottom: number): number => Math.max(insetBottom, spacing.lg);

export function nowPlayingSizes(window: Window): NowPlayingLayout {
  if (isLandscape(window)) return landscapeSizes(window);
  const { width, height, insetTop, insetBottom, longForm } = window;
  const wide = width >= WIDE;
  const columnWidth = wide ? Math.floor(width / 2) : width;
  const contentWidth = Math.min(columnWidth, wide ? ART_MAX : CONTENT_MAX) - 2 * spacing.xl;
  const controls = (longForm ? 330 : 360) + (wide ? 110 : 40);
  const free = height - insetTop - insetBottom - controls;
  return {
    mode: wide ? 'wide' : 'stack',
    columnWidth,
    contentWidth,
    artSize: Math.max(ART_MIN.upright, Math.min(contentWidth, free, ART_MAX)),
    pad: { top: 0, bottom: 0, left: 0, right: 0 },
    gap: 0,
  };
}

function landscapeSizes(window: Window): NowPlayingLayout {
  const { width, height, insetTop, insetBottom, insetLeft = 0, insetRight = 0 } = window;
  const pad = {
    top: Math.max(insetTop, spacing.lg),
    bottom: Math.max(insetBottom, spacing.lg),
    left: Math.max(insetLeft, spacing.xl),
    right: Math.max(insetRight, spacing.xl),
  };
  const gap = spacing.xxxl;
  const { min, max } = LANDSCAPE_CONTROLS;
  const inner = width - pad.left - pad.right - gap;
  const artSize = Math.floor(
    Math.max(ART_MIN.landscape, Math.min(height - pad.top - pad.bottom, inner - min, ART_MAX)),
  );
  const contentWidth = Math.floor(Math.max(min, Math.min(max, inner - artSize)));
  return { mode: 'landscape', columnWidth: artSize, contentWidth, artSize, pad, gap };
}
