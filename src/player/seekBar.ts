import { useEffect } from 'react';
import {
  clamp,
  type SharedValue,
  useAnimatedReaction,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { haptic } from '@/platform/haptics';
import { easing } from '@/theme/easing';
import { motion } from '@/theme/tokens';

/** What a seek bar draws itself from, without a redraw. All but `held` are between 0 and 1. */
export type SeekBar = {
  /** Where the thumb is. */
  progress: SharedValue<number>;
  buffered: SharedValue<number>;
  /** How far the bar has grown into the form that it has under a finger or the remote. */
  active: SharedValue<number>;
  /** A finger has the thumb. */
  held: SharedValue<boolean>;
};

const GLIDE = { duration: 500, easing: easing.linear };
const MOVE = { duration: motion.duration.fast };
/** A longer way is a seek: the thumb jumps. */
const LONGEST_GLIDE_S = 2;

const shareOf = (seconds: number, duration: number) => (duration > 0 ? clamp(seconds / duration, 0, 1) : 0);

type Times = {
  position: number;
  duration: number;
  buffered: number;
  playing: boolean;
  tvTarget: number | null;
  /** Chapter starts, as shares of the length. */
  marks: number[];
};

/** Keeps the thumb at the position, or where the remote has moved it to, unless a finger has it. */
export function useSeekBar({ position, duration, buffered, playing, tvTarget, marks }: Times): SeekBar {
  const progress = useSharedValue(shareOf(position, duration));
  const loaded = useSharedValue(0);
  const active = useSharedValue(0);
  const held = useSharedValue(false);

  useEffect(() => {
    if (held.get() || tvTarget !== null || duration <= 0) return;
    const share = shareOf(position, duration);
    const isSeek = Math.abs(share - progress.get()) * duration > LONGEST_GLIDE_S;
    progress.set(isSeek || !playing ? share : withTiming(share, GLIDE));
  }, [position, duration, playing, tvTarget, progress, held]);
  useEffect(() => {
    if (tvTarget !== null && duration > 0) progress.set(withTiming(shareOf(tvTarget, duration), MOVE));
  }, [tvTarget, duration, progress]);
  useEffect(() => {
    loaded.set(withTiming(shareOf(buffered, duration), MOVE));
  }, [buffered, duration, loaded]);

  // A tap to the hand at each chapter that the thumb is dragged across.
  useAnimatedReaction(
    () => (held.get() ? marks.filter((mark) => mark <= progress.get()).length : -1),
    (passed, before) => {
      if (before !== null && before >= 0 && passed >= 0 && passed !== before)
        scheduleOnRN(haptic, 'selection');
    },
  );
  return { progress, buffered: loaded, active, held };
}
