import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useInGroupPlay } from '@/playback/groupGates';
import { isTV } from '@/theme/flags';
import { breakpointFor, breakpoints, layout, useWindowFrame } from '@/theme/layout';
import { iconSize, spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { player, playerTvModern, pt } from './tokens';

/** A phone on its side has no room for all that an upright one shows below each other. */
const LOW_WINDOW = 520;

/** How far the controls stay from the edges of the screen. */
export function usePlayerInsets() {
  const { top, right, bottom, left } = useSafeAreaInsets();
  const { width, height } = useWindowFrame();
  if (isTvModern) {
    const { safeX, safeTop, safeBottom } = playerTvModern;
    return { side: u(safeX), top: u(safeTop), bottom: u(safeBottom), narrow: false, low: false };
  }
  const gutter = layout.gutter[breakpointFor(width)];
  return {
    side: Math.max(gutter, left + spacing.sm, right + spacing.sm),
    top: top + spacing.sm,
    bottom: Math.max(bottom, spacing.md),
    narrow: !isTV && width < breakpoints.medium,
    low: !isTV && height < LOW_WINDOW,
  };
}

const PILL_ROOM = 44;
/** For those who play together the players have a pill at their top: toasts stand below it. */
export const usePillRoom = (): number => (useInGroupPlay() ? PILL_ROOM : 0);

/** The buttons in the middle of the picture. */
export const transportSizes = isTvModern
  ? {
      play: u(playerTvModern.playBox),
      playGlyph: u(playerTvModern.playGlyph),
      skip: u(playerTvModern.skipBox),
      skipGlyph: u(playerTvModern.skipGlyph),
      gap: u(playerTvModern.centerGap),
    }
  : {
      play: player.playSize,
      playGlyph: pt(iconSize.xxl),
      skip: player.skipSize,
      skipGlyph: pt(iconSize.xl),
      gap: player.centerGap,
    };
