import { useEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import Animated, { Easing, useAnimatedStyle, useSharedValue, withTiming } from 'react-native-reanimated';

const GROW = { duration: 400, easing: Easing.linear };

export type ProgressRingProps = {
  size: number;
  width?: number;
  /** From 0 to 1. */
  progress: number;
  color: string;
  track: string;
};

/** A ring that fills clockwise from the top: two half rings, each turning into view behind its half's edge. */
export function ProgressRing({ size, width = 2, progress, color, track }: ProgressRingProps) {
  const target = Math.min(1, Math.max(0, progress || 0));
  const shown = useSharedValue(target);
  const last = useRef(target);
  useEffect(() => {
    shown.set(target > last.current ? withTiming(target, GROW) : target);
    last.current = target;
  }, [target, shown]);

  const right = useAnimatedStyle(() => ({
    transform: [{ rotate: `${-135 + 180 * Math.min(1, 2 * shown.get())}deg` }],
  }));
  const left = useAnimatedStyle(() => {
    const part = Math.max(0, 2 * shown.get() - 1);
    return { opacity: part > 0 ? 1 : 0, transform: [{ rotate: `${-135 + 180 * part}deg` }] };
  });

  const ring = { width: size, height: size, borderRadius: size / 2, borderWidth: width };
  const half = { width: size / 2, height: size };
  return (
    <View style={[styles.box, { width: size, height: size }]}>
      <View style={[styles.over, ring, { borderColor: track }]} />
      <View style={[styles.half, half, { right: 0 }]}>
        <Animated.View style={[styles.over, ring, styles.clear, { right: 0 }, upper(color), right]} />
      </View>
      <View style={[styles.half, half, { left: 0 }]}>
        <Animated.View style={[styles.over, ring, styles.clear, { left: 0 }, lower(color), left]} />
      </View>
    </View>
  );
}

const upper = (color: string) => ({ borderTopColor: color, borderRightColor: color });
const lower = (color: string) => ({ borderBottomColor: color, borderLeftColor: color });

const styles = StyleSheet.create({
  box: { pointerEvents: 'none' },
  over: { position: 'absolute', top: 0 },
  half: { position: 'absolute', top: 0, overflow: 'hidden' },
  clear: { borderColor: 'transparent' },
});
