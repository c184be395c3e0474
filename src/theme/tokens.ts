import type { TextStyle, ViewStyle } from 'react-native';
import { StyleSheet } from 'react-native';

export type Scheme = 'dark' | 'light';

export type ColorPalette = {
  bg: string;
  bgGrouped: string;
  surface: string;
  surface2: string;
  surface3: string;
  text: string;
  text2: string;
  text3: string;
  textOnMedia: string;
  textOnMediaSecondary: string;
  accent: string;
  accentPressed: string;
  onAccent: string;
  accentSoft: string;
  success: string;
  warning: string;
  danger: string;
  separator: string;
  controlBorder: string;
  focusRing: string;
  scrim: string;
  artScrimTop: string;
  artScrimBottom: string;
  progressTrack: string;
  glassFallback: string;
};

export const dark: ColorPalette = {
  bg: '#0B0B0E',
  bgGrouped: '#0B0B0E',
  surface: '#16161A',
  surface2: '#202026',
  surface3: '#2A2A31',
  text: '#F5F5F7',
  text2: '#A8A8B3',
  text3: '#96969F',
  textOnMedia: '#FFFFFF',
  textOnMediaSecondary: 'rgba(255,255,255,0.78)',
  accent: '#FF7A59',
  accentPressed: '#E8684A',
  onAccent: '#1A0B06',
  accentSoft: 'rgba(255,122,89,0.16)',
  success: '#3DD68C',
  warning: '#F2B54B',
  danger: '#FF6B6B',
  separator: 'rgba(255,255,255,0.09)',
  controlBorder: '#71717C',
  focusRing: '#FF7A59',
  scrim: 'rgba(0,0,0,0.56)',
  artScrimTop: 'rgba(0,0,0,0)',
  artScrimBottom: 'rgba(0,0,0,0.72)',
  progressTrack: 'rgba(255,255,255,0.28)',
  glassFallback: 'rgba(28,28,33,0.86)',
};

export const light: ColorPalette = {
  bg: '#FFFFFF',
  bgGrouped: '#F2F2F5',
  surface: '#FFFFFF',
  surface2: '#EBEBEF',
  surface3: '#E2E2E7',
  text: '#111114',
  text2: '#595963',
  text3: '#63636C',
  textOnMedia: '#FFFFFF',
  textOnMediaSecondary: 'rgba(255,255,255,0.82)',
  accent: '#B53A17',
  accentPressed: '#9C3113',
  onAccent: '#FFFFFF',
  accentSoft: 'rgba(181,58,23,0.10)',
  success: '#12703F',
  warning: '#855300',
  danger: '#BE2329',
  separator: 'rgba(17,17,20,0.12)',
  controlBorder: '#7E7E88',
  focusRing: '#B53A17',
  scrim: 'rgba(0,0,0,0.40)',
  artScrimTop: 'rgba(0,0,0,0)',
  artScrimBottom: 'rgba(0,0,0,0.68)',
  progressTrack: 'rgba(255,255,255,0.40)',
  glassFallback: 'rgba(250,250,252,0.88)',
};

/** Colours for drawing over pictures and video, the same in both schemes. */
export const mediaColors = {
  white: '#FFFFFF',
  black: '#000000',
  badgeFill: 'rgba(0,0,0,0.6)',
  pressOverlay: 'rgba(0,0,0,0.08)',
  hoverOverlay: 'rgba(255,255,255,0.08)',
  tvRowFocus: 'rgba(255,255,255,0.22)',
  tvButtonRest: 'rgba(255,255,255,0.16)',
  tvButtonClear: 'rgba(255,255,255,0)',
  tvButtonFocusText: '#0B0B0E',
  tvTrack: 'rgba(128,128,128,0.55)',
  tileHairlineDark: 'rgba(255,255,255,0.08)',
  tileHairlineLight: 'rgba(0,0,0,0.08)',
  heroTopScrim: 'rgba(0,0,0,0.35)',
  artGlyph: 'rgba(255,255,255,0.5)',
  artText: '#FFFFFF',
  transparent: 'transparent',
};

/** The caption under a focused TV tile. */
export const tvCaption = { focusFill: '#FFFFFF', focusText: '#343434', focusText2: '#62626B' };

export const spacing = {
  none: 0,
  xxs: 2,
  xs: 4,
  sm: 8,
  md: 12,
  lg: 16,
  xl: 20,
  xxl: 24,
  section: 28,
  xxxl: 32,
  huge: 48,
};

export const radius = { xs: 4, sm: 8, md: 10, lg: 14, xl: 20, xxl: 28, pill: 999 };

export const iconSize = { xs: 13, sm: 17, md: 22, lg: 28, xl: 36, xxl: 48 };

export type TypeToken = Required<
  Pick<TextStyle, 'fontSize' | 'lineHeight' | 'fontWeight' | 'letterSpacing'>
> & { fontSize: number; lineHeight: number; letterSpacing: number };

export const typeToken = (
  fontSize: number,
  lineHeight: number,
  fontWeight: TypeToken['fontWeight'],
  letterSpacing: number,
): TypeToken => ({ fontSize, lineHeight, fontWeight, letterSpacing });

export const type = {
  display: typeToken(34, 41, '800', 0.4),
  largeTitle: typeToken(34, 41, '700', 0.4),
  title1: typeToken(28, 34, '700', 0.38),
  title2: typeToken(22, 28, '700', -0.26),
  title3: typeToken(20, 25, '600', -0.45),
  headline: typeToken(17, 22, '600', -0.43),
  body: typeToken(17, 22, '400', -0.43),
  callout: typeToken(16, 21, '400', -0.31),
  subheadline: typeToken(15, 20, '400', -0.23),
  tileTitle: typeToken(14, 18, '600', -0.15),
  footnote: typeToken(13, 18, '400', -0.08),
  caption1: typeToken(12, 16, '400', 0),
  caption2: typeToken(11, 13, '500', 0.06),
  mono: typeToken(13, 18, '500', 0),
};

/** Arabic letters reach further up and down than Latin ones. */
export const arabicLineHeightFactor = 1.18;

export type ElevationLevel = 'flat' | 'raised' | 'floating' | 'overlay';

const shadow = (
  shadowColor: string,
  shadowOpacity: number,
  shadowRadius: number,
  height: number,
  elevation: number,
): ViewStyle => ({
  shadowColor,
  shadowOpacity,
  shadowRadius,
  shadowOffset: { width: 0, height },
  elevation,
});

export const elevation: Record<ElevationLevel, Record<Scheme, ViewStyle>> = {
  flat: { dark: shadow('#000000', 0, 0, 0, 0), light: shadow('#000000', 0, 0, 0, 0) },
  raised: { dark: shadow('#000000', 0.45, 12, 6, 4), light: shadow('#14141A', 0.14, 12, 6, 4) },
  floating: { dark: shadow('#000000', 0.5, 20, 10, 8), light: shadow('#14141A', 0.18, 20, 10, 8) },
  overlay: { dark: shadow('#000000', 0.6, 32, 16, 16), light: shadow('#14141A', 0.22, 32, 16, 16) },
};

type Curve = readonly [x1: number, y1: number, x2: number, y2: number];

/** Durations in ms; springs by damping, stiffness and mass. */
export const motion = {
  duration: { instant: 0, press: 90, fast: 160, base: 240, slow: 340, skeletonCycle: 1400, toast: 3200 },
  easing: {
    standard: [0.2, 0, 0, 1] as Curve,
    enter: [0, 0, 0, 1] as Curve,
    exit: [0.3, 0, 1, 1] as Curve,
    linear: [0, 0, 1, 1] as Curve,
  },
  spring: {
    snappy: { damping: 30, stiffness: 420, mass: 1 },
    smooth: { damping: 28, stiffness: 260, mass: 1 },
    sheet: { damping: 32, stiffness: 300, mass: 1 },
    gentleBounce: { damping: 16, stiffness: 220, mass: 1 },
  },
  press: { tileScale: 0.97, buttonScale: 0.92, rowOpacity: 0.6, hoverOverlay: 0.08, hoverScale: 1.03 },
  stagger: { each: 30, maxItems: 6 },
  reducedMotion: { fade: 150 },
};

export const sizes = {
  buttonHeight: 50,
  buttonSmall: 32,
  chipHeight: 32,
  iconButton: 44,
  iconButtonDense: 36,
  fieldHeight: 50,

  avatarSmall: 32,
  avatarLarge: 52,
  badge: 22,
  badgeInset: 6,

  progress: 4,
  progressInset: 10,
  resumeBar: 3,
  tileTitleGap: 6,
  tileMetaGap: 2,
  sectionHeaderGap: 10,
  hairline: StyleSheet.hairlineWidth,

  settingsRow: 44,
  settingsAccountRow: 60,
  settingsIcon: 29,
  settingsIconRadius: 7,
  rowMin: 44,
  rowMedia: 60,
  trackNumber: 28,
  trackArt: 44,

  episodeThumb: 150,
  albumArt: 236,
  personArt: 160,
  logoMark: 72,
  logoMaxWidth: 280,
  logoMaxHeight: 100,

  heroHeightFactor: 0.56,
  heroMaxHeight: 520,
  heroWideMaxHeight: 420,

  stateIcon: 48,
  stateMessageMaxWidth: 300,
  toastMaxWidth: 360,
  toastMinHeight: 44,
  skeletonBar: 12,
  skeletonDelay: 150,

  formMaxWidth: 440,
  sheetMaxWidth: 520,
  settingsMaxWidth: 680,
  readableWidth: 640,

  pagerStripHeight: 38,
  pagerGap: 22,
  pagerIndicator: 3,

  searchDebounce: 250,
};
