import { PixelRatio, type TextStyle } from 'react-native';
import { isTV } from './flags';
import { arabicLineHeightFactor, type ColorPalette, type TypeToken } from './tokens';
import { startScale, tv } from './tv';

/** Text and what stands beside it grow by this factor on a TV. */
export const TYPE_SCALE = isTV ? tv.typeScale * startScale : 1;

/** How far the largest titles, and those in bars, grow with the system's letters: their words must still fit in a line. */
export const TITLE_GROWTH = 1.3;

export function scaled(n: number): number {
  return Math.round(n * TYPE_SCALE);
}

/** For rows whose height a list must know beforehand: `texts` of it grow with the system's letters. */
export function heightWithText(height: number, texts: number): number {
  return Math.round(height + texts * Math.max(0, PixelRatio.getFontScale() - 1));
}

export function font(token: TypeToken, { tabular = false } = {}): TextStyle {
  return {
    fontSize: scaled(token.fontSize),
    lineHeight: scaled(token.lineHeight),
    fontWeight: token.fontWeight,
    letterSpacing: token.letterSpacing,
    ...(tabular && { fontVariant: ['tabular-nums'] }),
  };
}

/** A "#RRGGBB" colour with an alpha; any other colour as it is. */
export function withAlpha(color: string, alpha: number): string {
  if (!/^#[\da-f]{6}$/i.test(color)) return color;
  const rgb = Number.parseInt(color.slice(1), 16);
  return `rgba(${rgb >> 16},${(rgb >> 8) & 255},${rgb & 255},${alpha})`;
}

/** Stops of a gradient in which content fades into the screen's background. */
export function fadeTo({ bg }: ColorPalette): [string, string, string] {
  const clear = withAlpha(bg, 0);
  return [clear, clear, bg];
}

const RTL = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/;
const FIRST_LETTER = /[A-Za-z\u00C0-\u024F\u0370-\u03FF\u0400-\u04FF\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFF]/;
const ARABIC = /[\u0600-\u06FF\u0750-\u077F\u08A0-\u08FF\uFB50-\uFDFF\uFE70-\uFEFF]/;

/** The direction of the first letter; digits and punctuation have none. */
export function textDirection(text: string): 'rtl' | 'ltr' {
  const letter = FIRST_LETTER.exec(text)?.[0];
  return letter && RTL.test(letter) ? 'rtl' : 'ltr';
}

export function hasArabic(text: string): boolean {
  return ARABIC.test(text);
}

/** What a title in another script needs on top of its style. */
export function scriptStyle(
  text: string | null | undefined,
  style: TextStyle,
  alignByDirection = false,
): TextStyle | null {
  if (!text) return null;
  const direction = textDirection(text);
  const arabic = hasArabic(text);
  if (direction === 'ltr' && !arabic) return null;
  const extra: TextStyle = { writingDirection: direction };
  if (style.textAlign !== 'center') {
    extra.textAlign = alignByDirection && direction === 'rtl' ? 'right' : 'left';
  }
  if (arabic) {
    extra.letterSpacing = 0;
    if (style.lineHeight) extra.lineHeight = Math.round(style.lineHeight * arabicLineHeightFactor);
  }
  return extra;
}
