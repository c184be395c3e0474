import { StyleSheet, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { radius as corners, mediaColors } from '@/theme/tokens';
import { tv, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';

const TV_RING = isTvModern
  ? { width: u(tvm.size.ringWidth), gap: u(tvm.size.ringGap), color: tvm.color.ring }
  : { width: tv.focusRingWidth, gap: tv.focusRingGap, color: mediaColors.white };
const RING = { width: 2, gap: 2 };

function ringStyle({ width, gap }: { width: number; gap: number }, radius: number) {
  const out = -(width + gap);
  return {
    position: 'absolute',
    pointerEvents: 'none',
    top: out,
    right: out,
    bottom: out,
    left: out,
    borderWidth: width,
    borderRadius: radius + gap + width,
  } as const;
}

type Mark = SharedValue<number>;

const useMarkOpacity = (mark: Mark) => useAnimatedStyle(() => ({ opacity: mark.get() }));

export function TvFocusRing({ mark, radius }: { mark: Mark; radius: number }) {
  const opacity = useMarkOpacity(mark);
  return <Animated.View style={[ringStyle(TV_RING, radius), { borderColor: TV_RING.color }, opacity]} />;
}

export function KeyboardFocusRing({ radius }: { radius: number }) {
  const { c } = useTheme();
  return <View style={[ringStyle(RING, radius), { borderColor: c.focusRing }]} />;
}

/** What shows the focus of a row on a TV: its fill alone can't be seen across a lit room. */
export function TvRowHighlight({ mark, radius }: { mark: Mark; radius: number }) {
  const opacity = useMarkOpacity(mark);
  const look = isTvModern
    ? { backgroundColor: tvm.color.rowFocus, borderRadius: u(tvm.size.listRowRadius) }
    : { backgroundColor: mediaColors.tvRowFocus, borderRadius: radius || scaled(corners.lg) };
  return <Animated.View style={[styles.fill, styles.rowRing, look, opacity]} />;
}

export function PressOverlay({ color, radius }: { color: string; radius: number }) {
  return <View style={[styles.fill, { backgroundColor: color, borderRadius: radius }]} />;
}

const styles = StyleSheet.create({
  // Inside the row: the card around it cuts what stands out.
  rowRing: { borderWidth: TV_RING.width, borderColor: TV_RING.color },
  fill: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, pointerEvents: 'none' },
});
