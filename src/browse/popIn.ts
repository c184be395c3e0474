import { useLayoutEffect, useRef } from 'react';
import {
  cancelAnimation,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import type { DownloadStatus } from '@/downloads/status';
import { curve } from '@/theme/easing';
import { motion } from '@/theme/tokens';

export type PopInOptions = {
  /** The size at which it begins. */
  from: number;
  spring: { duration: number; dampingRatio: number };
  fade: boolean;
};

type ShouldPlay<Value> = (previous: Value, next: Value) => boolean;
type Seen<Value> = { scope: unknown; value: Value };

/** "play" on a change that counts; "rest" when the view has come to stand for something else. */
export function popInStep<Value>(
  previous: Seen<Value> | undefined,
  current: Seen<Value>,
  shouldPlay: ShouldPlay<Value>,
): 'none' | 'rest' | 'play' {
  if (!previous) return 'none';
  if (previous.scope !== current.scope) return 'rest';
  if (Object.is(previous.value, current.value)) return 'none';
  return shouldPlay(previous.value, current.value) ? 'play' : 'rest';
}

const FADE = curve(0.23, 1, 0.32, 1);

/** Lets a view pop when its value changes in a way that counts, never when it is first shown. */
export function usePopIn<Value>(
  value: Value,
  shouldPlay: ShouldPlay<Value>,
  options: PopInOptions,
  /** What the value belongs to: in a list, a view goes from one item to another. */
  scope?: unknown,
  onPlay?: () => void,
) {
  const reduceMotion = useReducedMotion();
  const scale = useSharedValue(1);
  const opacity = useSharedValue(1);
  const seen = useRef<Seen<Value>>(undefined);
  useLayoutEffect(() => {
    const current = { scope, value };
    const step = popInStep(seen.current, current, shouldPlay);
    seen.current = current;
    if (step === 'none') return;
    cancelAnimation(scale);
    cancelAnimation(opacity);
    scale.set(1);
    opacity.set(1);
    if (step === 'rest') return;
    if (!reduceMotion) {
      scale.set(options.from);
      scale.set(withSpring(1, options.spring));
    }
    if (options.fade) {
      opacity.set(0);
      const duration = reduceMotion ? motion.reducedMotion.fade : motion.duration.base;
      opacity.set(withTiming(1, { duration, easing: FADE }));
    }
    onPlay?.();
  }, [value, scope, shouldPlay, options, reduceMotion, onPlay, scale, opacity]);
  return useAnimatedStyle(() => ({ opacity: opacity.get(), transform: [{ scale: scale.get() }] }));
}

/** For toggles: true only when a flag that was off goes on. */
export const turnedOn = (previous: unknown, next: unknown): boolean => previous === false && next === true;

type DownloadState = DownloadStatus['state'];

export const downloadFinished = (previous: DownloadState, next: DownloadState): boolean =>
  (previous === 'downloading' || previous === 'queued') && next === 'completed';

const ARRIVAL: PopInOptions = { from: 0.85, spring: { duration: 400, dampingRatio: 0.7 }, fade: true };

/** The pop of a finished download. */
export const useDownloadArrival = (scope: unknown, state: DownloadState) =>
  usePopIn(state, downloadFinished, ARRIVAL, scope);
