import { Dimensions, type TextStyle } from 'react-native';
import { spacing, type TypeToken, typeToken } from './tokens';
import { isTvModern } from './tvLook';

/** The classic TV look, in units of a screen 1920 wide. */
export const tv = {
  baseWidth: 1920,
  safeX: 96,
  safeY: 54,
  railWidth: 128,
  railX: 32,
  menuWidth: 520,
  gutter: 56,
  tileGap: 24,
  billboardFactor: 0.44,
  sectionGap: 36,
  rowTileWidth: { poster: 200, thumb: 340, square: 230, circle: 170 },
  gridMinTile: { poster: 196, thumb: 340, square: 220, circle: 160 },
  typeScale: 1.8,
  focusScale: 1.06,
  focusRingWidth: 3,
  focusRingGap: 3,
  railItemHeight: 72,
  railIcon: 40,
};

/** The modern TV look, in the same units; durations in ms. */
export const tvm = {
  color: {
    plate: '#FFFFFF',
    plateText: '#0B0B0E',
    plateText2: 'rgba(11,11,14,0.62)',
    rowFocus: 'rgba(255,255,255,0.14)',
    ring: '#FFFFFF',
    onArt: 'rgba(255,255,255,0.86)',
    captionRest: 'rgba(245,245,247,0.82)',
  },
  motion: { focus: 180, blur: 140, menuOpen: 220, menuClose: 180, backdrop: 400, text: 240 },
  type: {
    hero: typeToken(76, 84, '800', -1),
    pageTitle: typeToken(56, 64, '700', -0.5),
    playerTitle: typeToken(44, 52, '700', -0.4),
    menu: typeToken(34, 40, '500', -0.3),
    rowTitle: typeToken(32, 40, '600', -0.3),
    action: typeToken(30, 36, '600', -0.3),
    toolbar: typeToken(26, 32, '600', 0),
    body: typeToken(28, 40, '400', 0),
    meta: typeToken(26, 34, '500', 0),
    tileTitle: typeToken(26, 32, '600', 0),
    tileMeta: typeToken(22, 28, '400', 0),
    eyebrow: typeToken(22, 28, '700', 2),
  },
  size: {
    rail: 128,
    railX: 34,
    railItem: 60,
    railItemGap: 16,
    railIcon: 34,
    /** It ends where a page's text and buttons begin. */
    railScrimWidth: 184,
    railMark: { width: 4, height: 28 },

    menuWidth: 460,
    menuScrimWidth: 1100,
    menuItemHeight: 68,
    menuItemGap: 8,

    gutter: 56,
    tileGap: 28,
    sectionGap: 44,
    rowTitleGap: 24,
    rowTileWidth: { poster: 216, thumb: 380, square: 240, circle: 176 },
    gridMinTile: { poster: 216, thumb: 380, square: 240, circle: 176 },
    episodeTile: 400,
    tileRadius: 16,

    focusScale: 1.08,
    ringWidth: 4,
    ringGap: 4,
    actionFocusScale: 1.04,

    plateRadius: 8,
    actionHeight: 68,
    actionPadX: 24,
    primaryPadX: 32,
    actionIcon: 28,
    actionGap: 8,

    toolbarItemHeight: 56,
    toolbarPadX: 20,
    toolbarGap: 8,
    underline: 4,
    underlineGap: 10,

    heroTextWidth: 880,
    billboardFactor: 0.52,
    billboardArtFactor: 0.75,
    listRowHeight: 88,
    listRowRadius: 16,
  },
};

export function tvScale(width: number): number {
  return Math.max(0.5, width / tv.baseWidth);
}

/** A TV's window keeps its size, so one scale serves the whole run. */
export const startScale = tvScale(Dimensions.get('window').width);

/** A length of the 1920-wide design, on this screen. */
export function u(n: number): number {
  return Math.round(n * startScale);
}

export function tvFont(token: TypeToken, { tabular = false } = {}): TextStyle {
  return {
    fontSize: u(token.fontSize),
    lineHeight: u(token.lineHeight),
    fontWeight: token.fontWeight,
    letterSpacing: token.letterSpacing * startScale,
    ...(tabular && { fontVariant: ['tabular-nums'] }),
  };
}

/** The margin that a TV may cut off the picture. */
export function tvSafeInset(width: number): { x: number; y: number } {
  const scale = tvScale(width);
  return { x: Math.round(tv.safeX * scale), y: Math.round(tv.safeY * scale) };
}

/** Room to leave around a tile for its growth and ring when it has the focus. */
export function tvFocusBleed(size: number): number {
  return isTvModern
    ? Math.ceil((size * (tvm.size.focusScale - 1)) / 2 + u(tvm.size.ringWidth) + u(tvm.size.ringGap) + 2)
    : Math.ceil((size * (tv.focusScale - 1)) / 2 + tv.focusRingWidth + tv.focusRingGap + 2);
}

/** A row begins a little before the page's margin, so that its first tile can grow uncut. */
export function tvRowInset(gutter: number): { marginLeft: number; marginRight: number; padX: number } {
  const padX = Math.min(spacing.md, gutter);
  return { marginLeft: gutter - padX, marginRight: gutter, padX };
}

/** Bottom padding with which the last row can still scroll up to the top of the screen. */
export function tvPageEndPadding(viewport: number, rowsHeight: number, lastRowTop: number): number {
  return Math.max(0, Math.round(viewport - (rowsHeight - lastRowTop)));
}
