import { useEffect, useEffectEvent, useRef } from 'react';
import { Dimensions } from 'react-native';
import { type SharedValue, useReducedMotion, useSharedValue, withTiming } from 'react-native-reanimated';
import { easing } from '@/theme/easing';
import { isTV } from '@/theme/flags';
import type { Size } from '@/theme/layout';

/** Quiet time after the last change of the window or the layout. */
const TURN_LAYOUT_SETTLE_MS = 150;
const TURN_MIN_HIDDEN_MS = 400;
const TURN_MAX_HIDDEN_MS = 1500;
const FADE_IN = { duration: 200, easing: easing.enter };

const hasSides = ({ width, height }: Size) => width > 0 && height > 0;
const isLandscape = ({ width, height }: Size) => width > height;

export const turned = (before: Size, after: Size): boolean =>
  hasSides(before) && hasSides(after) && isLandscape(before) !== isLandscape(after);

/** Milliseconds that the content must stay hidden from `now` on. */
export function turnWait(
  { hiddenAt, changedAt }: { hiddenAt: number; changedAt: number },
  now: number,
  layoutReady: boolean,
): number {
  const quiet = layoutReady ? TURN_LAYOUT_SETTLE_MS - (now - changedAt) : TURN_LAYOUT_SETTLE_MS;
  const least = layoutReady ? TURN_MIN_HIDDEN_MS - (now - hiddenAt) : 0;
  const most = TURN_MAX_HIDDEN_MS - (now - hiddenAt);
  return Math.max(0, Math.min(most, Math.max(quiet, least)));
}

/**
 * An opacity for what lies over the picture. When the screen turns, the window changes before its layout does:
 * the content hides until both agree.
 */
export function useTurnFade(layoutSize: Size): SharedValue<number> {
  // `check` calls itself, which the compiler can't follow.
  'use no memo';
  const opacity = useSharedValue(1);
  const reducedMotion = useReducedMotion();
  const hide = useRef<{ hiddenAt: number; changedAt: number } | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const { width, height } = layoutSize;

  const check = useEffectEvent(() => {
    clearTimeout(timer.current);
    if (!hide.current) return;
    const layoutReady = !turned({ width, height }, Dimensions.get('window'));
    const wait = turnWait(hide.current, Date.now(), layoutReady);
    if (wait > 0) {
      timer.current = setTimeout(check, wait);
      return;
    }
    hide.current = null;
    opacity.set(reducedMotion ? 1 : withTiming(1, FADE_IN));
  });

  useEffect(() => {
    if (isTV) return;
    let window: Size = Dimensions.get('window');
    const subscription = Dimensions.addEventListener('change', (next) => {
      const isTurn = turned(window, next.window);
      window = next.window;
      const now = Date.now();
      if (hide.current) hide.current.changedAt = now;
      else if (isTurn) {
        hide.current = { hiddenAt: now, changedAt: now };
        opacity.set(0);
      }
      check();
    });
    return () => {
      subscription.remove();
      clearTimeout(timer.current);
    };
  }, [opacity]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the layout's changes are what it waits for
  useEffect(() => {
    if (hide.current) hide.current.changedAt = Date.now();
    check();
  }, [width, height]);
  return opacity;
}
