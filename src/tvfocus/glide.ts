import { useRef } from 'react';
import type { ScrollView } from 'react-native';
import {
  scrollTo,
  useAnimatedReaction,
  useAnimatedRef,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { curve } from '@/theme/easing';

const GLIDE = { duration: 300, easing: curve(0.33, 1, 0.68, 1) };
/** After this long a glide has come to rest, and its last scroll events have come in. */
export const GLIDE_MS = 450;

/** Moves a scroll view that only the app scrolls. A new target bends the way of a glide that is still going on. */
export function useGlide(axis: 'x' | 'y'): (view: ScrollView, from: number, to: number) => void {
  const target = useAnimatedRef<ScrollView>();
  const offset = useSharedValue(0);
  useAnimatedReaction(
    () => offset.get(),
    (now, before) => {
      if (before === null || now === before) return;
      scrollTo(target, axis === 'x' ? now : 0, axis === 'y' ? now : 0, false);
    },
  );
  const restsAt = useRef(0);
  return (view, from, to) => {
    if (target.current !== view) target(view);
    const now = performance.now();
    if (now > restsAt.current) offset.set(from);
    restsAt.current = now + GLIDE_MS;
    offset.set(withTiming(to, GLIDE));
  };
}
