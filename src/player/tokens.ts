import { isTV } from '@/theme/flags';
import { dark, radius } from '@/theme/tokens';
import { startScale } from '@/theme/tv';

/** The players lie over pictures: their palette is the dark one, whatever the theme. */
export const c = dark;

const clear = 'rgba(0,0,0,0)';

/** A length of the players outside the modern TV look. A TV's window counts as 960 points wide. */
export const pt = (n: number): number => (isTV ? Math.round(n * 2 * startScale) : n);

/** Phones, tablets and the classic TV look. */
export const player = {
  closeSize: pt(44),
  pillButton: pt(44),
  skipSize: pt(64),
  playSize: pt(84),
  centerGap: pt(56),
  track: pt(6),
  trackActive: pt(10),
  thumb: pt(16),
  chapterGap: pt(2),
  preview: { width: pt(160), radius: pt(radius.md), border: pt(1.5) },
  autoHideMs: 3000,
  scrubberHitHeight: pt(44),
  skipPill: 'rgba(255,255,255,0.9)',
  skipPillText: '#111114',
  trackColor: 'rgba(255,255,255,0.28)',
  bufferedColor: 'rgba(255,255,255,0.45)',
  playedColor: '#FFFFFF',
  chapterMarkColor: 'rgba(0,0,0,0.65)',
  topScrim: ['rgba(0,0,0,0.55)', clear],
  bottomScrim: [clear, 'rgba(0,0,0,0.65)'],
  titleLine: 'rgba(255,255,255,0.72)',
  streamLine: 'rgba(255,255,255,0.6)',
  pillPressed: 'rgba(255,255,255,0.12)',
  pillFocused: 'rgba(255,255,255,0.35)',
  /** Behind the sample line of the subtitle settings. */
  subtitlePreview: ['#6E7F92', '#3B434E', '#1C2027'],
} as const;

/** The modern TV look, in units of a screen 1920 wide. */
export const playerTvModern = {
  safeX: 96,
  safeTop: 54,
  safeBottom: 60,
  topScrimHeight: 200,
  bottomScrimHeight: 420,
  topScrim: ['rgba(0,0,0,0.55)', clear],
  bottomScrim: [clear, 'rgba(0,0,0,0.80)'],
  playBox: 112,
  playGlyph: 72,
  skipBox: 96,
  skipGlyph: 52,
  centerGap: 48,
  track: 8,
  trackActive: 12,
  thumbWidth: 8,
  thumbHeight: 28,
  thumbRadius: 4,
  hitHeight: 48,
  trackColor: 'rgba(255,255,255,0.22)',
  bufferedColor: 'rgba(255,255,255,0.40)',
  preview: { width: 320, radius: 12, border: 3 },
  rowGap: 16,
  /** Room at the bottom that prompts and subtitles leave to the controls. */
  controlsHeight: 220,
  /** How far prompts stand above the bottom while the controls are hidden. */
  promptRest: 48,
  boxRadius: 8,
  errorRadius: 28,
  errorWidth: 880,
  errorPad: 48,
  errorTitle: { fontSize: 36, lineHeight: 44 },
  card: { radius: 16, pad: 24, gap: 24, width: 760, image: 256, ring: 56, stroke: 4 },
} as const;
