import { motion } from '@/theme/tokens';
import { tv, tvm } from '@/theme/tv';
import type { TvLook } from '@/theme/tvLook';

export type TouchKind = 'plain' | 'tile' | 'row' | 'button' | 'icon';

export const PRESS_SCALE: Record<TouchKind, number> = {
  plain: 1,
  tile: motion.press.tileScale,
  row: 1,
  button: 0.98,
  icon: motion.press.buttonScale,
};

export const hasOverlay = (kind: TouchKind) => kind === 'tile' || kind === 'button' || kind === 'icon';

/** A second press this soon opens nothing twice (ms). */
const DOUBLE_PRESS_MS = 600;

export const dropsDoublePress = (kind: TouchKind) => kind === 'tile' || kind === 'row';

export const isDoublePress = (last: number, now: number) => now - last < DOUBLE_PRESS_MS;

/** The TV look that a control is drawn in; null on phones and tablets. */
export type TouchLook = TvLook | null;

/** Does the control grow while it has the focus or the pointer? */
export function grows(kind: TouchKind, look: TouchLook, focusScale?: number): boolean {
  if (kind === 'tile') return true;
  const isAction = kind === 'button' || kind === 'icon';
  return isAction && (look === 'classic' || (look === 'modern' && focusScale !== undefined));
}

export function restingScale(
  kind: TouchKind,
  look: TouchLook,
  { hovered, focused, focusScale }: { hovered: boolean; focused: boolean; focusScale?: number },
): number {
  if (!grows(kind, look, focusScale)) return 1;
  if (focused && look === 'modern') return focusScale ?? tvm.size.focusScale;
  if (focused && look === 'classic') return tv.focusScale;
  return hovered || focused ? motion.press.hoverScale : 1;
}
