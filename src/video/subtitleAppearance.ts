import type { TextStyle } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { isObject } from '@/basics/guards';
import { createSettings } from '@/settings/keep';

type Option<T extends string> = { value: T; label: string };

export const SUBTITLE_SIZE_OPTIONS = [
  { value: 'small', label: 'Small' },
  { value: 'medium', label: 'Medium' },
  { value: 'large', label: 'Large' },
  { value: 'xlarge', label: 'Extra large' },
] as const;
export const SUBTITLE_COLOR_OPTIONS = [
  { value: 'white', label: 'White' },
  { value: 'yellow', label: 'Yellow' },
] as const;
export const SUBTITLE_BACKGROUND_OPTIONS = [
  { value: 'none', label: 'None' },
  { value: 'outline', label: 'Outline and shadow' },
  { value: 'box', label: 'Translucent box' },
] as const;
export const SUBTITLE_POSITION_OPTIONS = [
  { value: 'normal', label: 'Normal' },
  { value: 'raised', label: 'Raised' },
] as const;

export type SubtitleAppearance = {
  size: (typeof SUBTITLE_SIZE_OPTIONS)[number]['value'];
  color: (typeof SUBTITLE_COLOR_OPTIONS)[number]['value'];
  background: (typeof SUBTITLE_BACKGROUND_OPTIONS)[number]['value'];
  position: (typeof SUBTITLE_POSITION_OPTIONS)[number]['value'];
};

export const DEFAULT_SUBTITLE_APPEARANCE: SubtitleAppearance = {
  size: 'medium',
  color: 'white',
  background: 'box',
  position: 'normal',
};

const KEY = 'settings.subtitles.v1';

const oneOf = <T extends string>(options: readonly Option<T>[], value: unknown, fallback: T): T =>
  options.find((option) => option.value === value)?.value ?? fallback;

export function normalizeSubtitleAppearance(value: unknown): SubtitleAppearance {
  const { size, color, background, position } = isObject(value) ? value : {};
  const usual = DEFAULT_SUBTITLE_APPEARANCE;
  return {
    size: oneOf(SUBTITLE_SIZE_OPTIONS, size, usual.size),
    color: oneOf(SUBTITLE_COLOR_OPTIONS, color, usual.color),
    background: oneOf(SUBTITLE_BACKGROUND_OPTIONS, background, usual.background),
    position: oneOf(SUBTITLE_POSITION_OPTIONS, position, usual.position),
  };
}

export const useSubtitleSettings = createSettings(KEY, (stored) => ({
  version: 1,
  ...normalizeSubtitleAppearance(stored),
}));

/** Changes only when one of its fields does. */
export const useSubtitleAppearance = (): SubtitleAppearance =>
  useSubtitleSettings(
    useShallow(({ size, color, background, position }) => ({ size, color, background, position })),
  );

// Drawing, in points at scale 1

const SIZE_SCALE = { small: 0.8, medium: 1, large: 1.25, xlarge: 1.5 };
const SUBTITLE_COLORS = {
  white: '#FFFFFF',
  yellow: '#FFD60A',
  box: 'rgba(0,0,0,0.55)',
  shadow: 'rgba(0,0,0,0.8)',
  outline: 'rgba(0,0,0,0.95)',
};
const SUBTITLE_BASE_METRICS = {
  fontSize: 20,
  lineHeight: 25,
  paddingHorizontal: 8,
  paddingVertical: 2,
  borderRadius: 6,
  lineGap: 4,
};
/** How much of the window "raised" lifts the text by. */
const RAISED_SHARE = 0.1;

export function subtitleTextStyle(
  { size, color, background }: SubtitleAppearance,
  typeScale = 1,
  scale = 1,
): TextStyle {
  const base = SUBTITLE_BASE_METRICS;
  const screen = typeScale * scale;
  const text = SIZE_SCALE[size] * screen;
  const style: TextStyle = {
    fontSize: Math.round(base.fontSize * text),
    lineHeight: Math.round(base.lineHeight * text),
    fontWeight: '600',
    color: SUBTITLE_COLORS[color],
    textAlign: 'center',
  };
  if (background === 'box')
    return {
      ...style,
      backgroundColor: SUBTITLE_COLORS.box,
      paddingHorizontal: Math.round(base.paddingHorizontal * screen),
      paddingVertical: Math.round(base.paddingVertical * screen),
      borderRadius: Math.round(base.borderRadius * screen),
      overflow: 'hidden',
      textShadowColor: SUBTITLE_COLORS.shadow,
      textShadowRadius: 3,
    };
  if (background === 'outline')
    return {
      ...style,
      textShadowColor: SUBTITLE_COLORS.outline,
      textShadowRadius: Math.max(2, Math.round(4 * Math.min(text, 2))),
      textShadowOffset: { width: 0, height: Math.max(1, Math.round(text)) },
    };
  return style;
}

export const subtitleLineGap = (scale = 1): number => Math.round(SUBTITLE_BASE_METRICS.lineGap * scale);

/** The distance of the text from the bottom of the window. */
export const subtitleBottom = (
  { position }: SubtitleAppearance,
  base: number,
  windowHeight: number,
): number => base + (position === 'raised' ? Math.round(windowHeight * RAISED_SHARE) : 0);
