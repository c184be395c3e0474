import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  clamp,
  useAnimatedReaction,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { secondsToTicks, ticksToSeconds } from '@/api/ticks';
import type { SessionProgress } from '@/remote/controls';
import { easing } from '@/theme/easing';
import { isTV } from '@/theme/flags';
import { layout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { motion, spacing, type } from '@/theme/tokens';
import { formatClock } from '@/ui/format';

type ProgressBarProps = {
  progress: SessionProgress;
  canSeek: boolean;
  onSeek: (fraction: number) => void;
};

/** Where the other player is. A press leads there, and a finger may look for the place first. */
export function ProgressBar({ progress, canSeek, onSeek }: ProgressBarProps) {
  const styles = useStyles(makeStyles);
  const { positionTicks, runtimeTicks, fraction } = progress;
  /** The second under the finger. */
  const [sought, setSought] = useState<number | null>(null);
  const position = formatClock(sought === null ? positionTicks : secondsToTicks(sought)) ?? '0:00';
  const runtime = formatClock(runtimeTicks);
  const seconds = ticksToSeconds(runtimeTicks);
  if (fraction === null) return <Text style={styles.time}>{position}</Text>;
  return (
    <View
      accessible={!isTV}
      accessibilityRole="adjustable"
      accessibilityLabel="Playback position"
      aria-valuetext={runtime ? `${position} of ${runtime}` : position}
      aria-disabled={!canSeek}
      accessibilityActions={canSeek ? STEPS : []}
      onAccessibilityAction={({ nativeEvent }) =>
        onSeek(fraction + (nativeEvent.actionName === 'increment' ? STEP_S : -STEP_S) / seconds)
      }
    >
      <Track
        fraction={fraction}
        seconds={seconds}
        canSeek={canSeek && !isTV}
        onLook={setSought}
        onSeek={onSeek}
      />
      <View style={styles.times}>
        <Text style={styles.time}>{position}</Text>
        <Text style={styles.time}>{runtime}</Text>
      </View>
    </View>
  );
}

const STEPS = [{ name: 'increment' }, { name: 'decrement' }];
const STEP_S = 10;

type TrackProps = {
  fraction: number;
  /** The whole length. */
  seconds: number;
  canSeek: boolean;
  /** While a finger still looks for the place; null once it has let go. */
  onLook: (second: number | null) => void;
  onSeek: (fraction: number) => void;
};

function Track({ fraction, seconds, canSeek, onLook, onSeek }: TrackProps) {
  const styles = useStyles(makeStyles);
  const [width, setWidth] = useState(0);
  const at = useSharedValue(fraction);
  const held = useSharedValue(0);
  useEffect(() => {
    if (held.get()) return;
    const isStep = Math.abs(fraction - at.get()) * width > LONGEST_GLIDE;
    at.set(isStep ? fraction : withTiming(fraction, GLIDE));
  }, [fraction, width, at, held]);
  useAnimatedReaction(
    () => (held.get() ? Math.round(at.get() * seconds) : null),
    (second, before) => {
      if (second !== before) scheduleOnRN(onLook, second);
    },
  );

  const placeOf = (x: number) => {
    'worklet';
    return clamp(x / width, 0, 1);
  };
  const isOn = canSeek && width > 0;
  const tap = Gesture.Tap()
    .enabled(isOn)
    .onEnd(({ x }) => {
      at.set(placeOf(x));
      scheduleOnRN(onSeek, placeOf(x));
    });
  // Up and down is for the page.
  const drag = Gesture.Pan()
    .enabled(isOn)
    .activeOffsetX([-4, 4])
    .failOffsetY([-16, 16])
    .onStart(() => held.set(1))
    .onUpdate(({ x }) => at.set(placeOf(x)))
    .onEnd(({ x }) => scheduleOnRN(onSeek, placeOf(x)))
    .onFinalize(() => held.set(0));

  const filling = useAnimatedStyle(() => ({ transform: [{ translateX: (at.get() - 1) * width }] }));
  const thumb = useAnimatedStyle(() => ({
    transform: [
      { translateX: at.get() * width - THUMB / 2 },
      { scale: withTiming(held.get() ? 1.5 : 1, GROW) },
    ],
  }));
  return (
    <GestureDetector gesture={Gesture.Race(drag, tap)} touchAction="pan-y">
      <View style={styles.reach} onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}>
        <View style={styles.track}>{width > 0 && <Animated.View style={[styles.played, filling]} />}</View>
        {isOn && <Animated.View style={[styles.thumb, thumb]} />}
      </View>
    </GestureDetector>
  );
}

const GLIDE = { duration: 500, easing: easing.linear };
/** In points. Over a longer way the bar jumps. */
const LONGEST_GLIDE = 8;
const GROW = { duration: motion.duration.fast };
const TRACK = scaled(5);
const THUMB = scaled(14);
const REACH = scaled(layout.minTouchTarget);

const makeStyles = createStyles(({ c }) => ({
  // Taller than it looks, for the finger.
  reach: { height: REACH, marginTop: -REACH / 4, justifyContent: 'center' },
  track: { height: TRACK, borderRadius: TRACK / 2, overflow: 'hidden', backgroundColor: c.progressTrack },
  played: { ...StyleSheet.absoluteFill, backgroundColor: c.text },
  thumb: {
    position: 'absolute',
    left: 0,
    width: THUMB,
    height: THUMB,
    borderRadius: THUMB / 2,
    backgroundColor: c.text,
  },
  times: { flexDirection: 'row', justifyContent: 'space-between', marginTop: -spacing.sm },
  time: { ...font(type.footnote, { tabular: true }), color: c.textOnMediaSecondary },
}));
