/*
 * Counts the seconds to the next title and draws them in a ring. Without `endsAt` the hook runs a
 * clock of its own and calls `onPlay` when it reaches zero; with `endsAt` it follows the position
 * in the player store and leaves the start to others. Both ways go through `tell`, which sets the
 * number for the text and moves the shared value that the ring reads.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, {
  type SharedValue,
  useAnimatedProps,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import Svg, { Circle } from 'react-native-svg';
import {
  countdownClock,
  countdownLeft,
  endCountdownLeft,
  NEXT_UP_COUNTDOWN_SECONDS,
  setCountdownRunning,
} from '@/playback/nextUp';
import { playerState, usePlayerStore } from '@/playback/store';
import { easing } from '@/theme/easing';
import { font } from '@/theme/text';
import { type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { c, player, playerTvModern, pt } from './tokens';

/**
 * Length of a tick and of the ring's move alike: being linear, one move runs into the next without
 * a halt.
 */
const TICK = { duration: 250, easing: easing.linear };

export type Countdown = {
  /** Whole seconds left. */
  seconds: number;
  /** The part that is over, from 0 to 1. */
  progress: SharedValue<number>;
};

/** Counts down to the next title, and starts it unless the end of this one will. */
export function useCountdown({
  running,
  paused,
  endsAt,
  onPlay,
}: {
  running: boolean;
  /**
   * Matters to the hook's own clock alone; with `endsAt` the position stands still by itself.
   */
  paused: boolean;
  /**
   * Seconds on the same scale as the player's position.
   */
  endsAt: number | undefined;
  onPlay: () => void;
}): Countdown {
  const [seconds, setSeconds] = useState(NEXT_UP_COUNTDOWN_SECONDS);
  const progress = useSharedValue(0);
  const clock = useRef(countdownClock(0, false));
  // Never reset, so one mounted hook calls `onPlay` at most once, however often it is paused.
  const fired = useRef(false);
  // With 10 seconds in all, 7.5 left shows 8 and moves the ring to 0.25. Rounding up keeps 0 for
  // the very end.
  const tell = useEffectEvent((left: number) => {
    setSeconds(Math.ceil(left));
    progress.set(withTiming(1 - left / NEXT_UP_COUNTDOWN_SECONDS, TICK));
  });
  const fire = useEffectEvent(() => {
    // Set first, so that a pause brought about by `onPlay` cannot lead to a second start.
    fired.current = true;
    onPlay();
  });

  const ownClock = running && endsAt === undefined;
  useEffect(() => {
    if (!ownClock) return;
    // Comes before the early return because the clock must learn of a pause too, or the time in it
    // would count.
    clock.current = setCountdownRunning(clock.current, !paused, performance.now());
    if (paused || fired.current) return;
    const timer = setInterval(() => {
      const left = countdownLeft(clock.current, performance.now());
      tell(left);
      if (left > 0) return;
      clearInterval(timer);
      fire();
    }, TICK.duration);
    return () => clearInterval(timer);
  }, [ownClock, paused]);

  useEffect(() => {
    if (!running || endsAt === undefined) return;
    // The first call has no argument and reads the store; later ones get the state from the
    // subscription.
    const follow = ({ position } = playerState()) => tell(endCountdownLeft(position, endsAt));
    follow();
    return usePlayerStore.subscribe((state) => follow(state));
  }, [running, endsAt]);
  return { seconds, progress };
}

const SIZE = isTvModern ? u(playerTvModern.card.ring) : pt(36);
const STROKE = isTvModern ? u(playerTvModern.card.stroke) : pt(3);
/**
 * The circumference. The radius is taken to the middle of the stroke, so that its outer edge stays
 * inside the drawing.
 */
const LENGTH = Math.PI * (SIZE - STROKE);
const circle = { cx: SIZE / 2, cy: SIZE / 2, r: (SIZE - STROKE) / 2, strokeWidth: STROKE, fill: 'none' };

const Arc = Animated.createAnimatedComponent(Circle);

/** The seconds in a ring that fills clockwise from the top. */
export function CountdownRing({ seconds, progress }: Countdown) {
  // One dash covers the whole circle. An offset of `LENGTH` hides it and 0 shows it all; at 0.25
  // three quarters are still hidden.
  const filled = useAnimatedProps(() => ({ strokeDashoffset: LENGTH * (1 - progress.get()) }));
  return (
    <View aria-hidden style={styles.ring}>
      <Svg width={SIZE} height={SIZE} style={styles.fromTop}>
        <Circle {...circle} stroke={player.trackColor} />
        <Arc {...circle} stroke={c.accent} strokeDasharray={LENGTH} animatedProps={filled} />
      </Svg>
      <Text style={styles.count}>{seconds}</Text>
    </View>
  );
}

/**
 * A circle in SVG starts at three o'clock, hence the quarter turn back.
 */
const styles = StyleSheet.create({
  ring: { width: SIZE, height: SIZE, alignItems: 'center', justifyContent: 'center' },
  fromTop: { position: 'absolute', transform: [{ rotate: '-90deg' }] },
  count: {
    ...(isTvModern ? tvFont(tvm.type.meta, { tabular: true }) : font(type.mono, { tabular: true })),
    color: c.textOnMedia,
  },
});
