import type { LayoutMetrics, Size } from '@/theme/layout';
import { scaled } from '@/theme/text';
import { sizes, spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';

export type PlainShape = 'poster' | 'thumb' | 'square';

/** Width to height. */
export const SHAPE_ASPECT: Record<PlainShape, number> = { poster: 2 / 3, thumb: 16 / 9, square: 1 };
const WIDEST_ART: Record<PlainShape, number> = { poster: 260, square: 300, thumb: 360 };

type Pictures = { shape?: PlainShape; poster?: string | null; backdrop?: string | null };

/** Which pictures a page shows, and how large. */
export function plainLayout(
  {
    tv,
    contentWidth,
    height,
    gutter,
  }: Pick<LayoutMetrics & Size, 'tv' | 'contentWidth' | 'height' | 'gutter'>,
  { shape = 'poster', poster, backdrop }: Pictures,
) {
  const wide = tv || contentWidth >= 900;
  const pageWidth = tv ? contentWidth : Math.min(contentWidth, 1280);
  const heroHeight = Math.round(Math.min(height * (wide ? 0.55 : 0.42), contentWidth * 0.6));
  const picture = shape === 'poster' ? poster : poster || backdrop;
  const showsHero = shape === 'poster' || (wide && backdrop !== picture);
  const hero = showsHero && backdrop ? backdrop : null;

  const columnWidth = Math.round((pageWidth - 2 * gutter) * 0.32);
  const narrowWidth = {
    poster: Math.min(contentWidth * 0.42, scaled(180)),
    square: Math.min(contentWidth * 0.6, scaled(260)),
    thumb: Math.min(contentWidth - 2 * gutter, sizes.readableWidth),
  };
  const tvHeight = tv ? height * 0.45 * SHAPE_ASPECT[shape] : Number.POSITIVE_INFINITY;
  // A TV's own pixels are two of its design.
  const pixel = tv ? u(2) : 1;
  const wideWidth = Math.min(columnWidth, WIDEST_ART[shape] * pixel, tvHeight);
  const overlap = wide ? heroHeight / 2 : scaled(90);
  const gap = wide ? (tv ? spacing.xxl : spacing.huge) : spacing.lg;
  return {
    wide,
    pageWidth,
    picture,
    hero,
    heroHeight,
    columnWidth,
    buttonsWidth: Math.min(columnWidth, 280 * pixel),
    artWidth: Math.round(wide ? wideWidth : narrowWidth[shape]),
    marginTop: hero ? -overlap : gap,
  };
}
