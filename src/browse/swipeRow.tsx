import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { haptic } from '@/platform/haptics';
import { features } from '@/theme/flags';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { mediaColors, motion, spacing, type } from '@/theme/tokens';
import { Icon, type IconName } from '@/ui/icon';
import { usePagerLock } from '@/ui/pagerLock';
import {
  activeOffsetX,
  armed,
  EDGE_X,
  FAIL_Y,
  REVEAL,
  type SwipeSides,
  swipeEnd,
  swipeOffset,
} from './swipeRules';

/** What a swipe to one side does. */
export type SwipeAction = {
  label: string;
  icon: IconName;
  /** Of the ground that comes to light. */
  color: string;
  textColor: string;
  run(): void;
};

export type SwipeRowProps = {
  children: ReactNode;
  /** The id of what the row shows, where a list may reuse the row for another thing. */
  of?: string;
  /** Takes the thing away on a swipe to the left; false brings the row back. */
  onSwipe?(): boolean | Promise<boolean>;
  /** Names the removal. */
  label?: string;
  /** On a swipe to the right. */
  leading?: SwipeAction;
  /** On a swipe to the left, where nothing is removed by it. */
  trailing?: SwipeAction;
  /** Behind the row, so that what lies beneath comes to light only beside it; the page's colour by default. */
  ground?: string;
  enabled?: boolean;
};

const SLIDE = { duration: motion.duration.fast };

/** A row that can be swiped. */
export function SwipeRow({ enabled = true, ...row }: SwipeRowProps) {
  const sides = { leading: !!row.leading, trailing: !!(row.onSwipe || row.trailing) };
  if (!enabled || !features.touchGestures || !(sides.leading || sides.trailing)) return row.children;
  return <Swipeable {...row} sides={sides} />;
}

/** Keeps the pager around the row still while a finger is on the row. */
function useHeldPager() {
  const lock = usePagerLock();
  const held = useRef(false);
  const setHeld = (on: boolean) => {
    if (on === held.current) return;
    held.current = on;
    if (on) lock?.hold();
    else lock?.release();
  };
  // The row may go while the finger is still on it.
  useEffect(
    () => () => {
      if (held.current) lock?.release();
      held.current = false;
    },
    [lock],
  );
  return setHeld;
}

function Swipeable({
  children,
  of,
  onSwipe,
  label = 'Delete',
  leading,
  trailing,
  ground,
  sides,
}: Omit<SwipeRowProps, 'enabled'> & { sides: SwipeSides }) {
  const { c } = useTheme();
  const offset = useSharedValue(0);
  const setPagerHeld = useHeldPager();
  // What lies beneath is drawn once a finger comes: lists have many rows, of which few are ever swiped.
  const [touched, setTouched] = useState(false);
  const [shown, setShown] = useState(of);
  if (of !== shown) {
    setShown(of);
    setTouched(false);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another thing's row lies in its place
  useLayoutEffect(() => offset.set(0), [of, offset]);

  const fire = (side: 'leading' | 'trailing') => {
    haptic('light');
    (side === 'leading' ? leading : trailing)?.run();
  };
  const remove = async () => {
    const removed = await Promise.resolve()
      .then(onSwipe)
      .catch(() => false);
    if (removed === false) offset.set(withSpring(0, motion.spring.snappy));
  };

  const removes = !!onSwipe;
  const swipe = Gesture.Pan()
    .activeOffsetX(activeOffsetX(sides))
    .failOffsetY([-FAIL_Y, FAIL_Y])
    .hitSlop({ left: -EDGE_X })
    .onBegin(() => {
      scheduleOnRN(setPagerHeld, true);
      scheduleOnRN(setTouched, true);
    })
    .onUpdate((event) => offset.set(swipeOffset(event.translationX, sides)))
    .onEnd((event) => {
      const side = swipeEnd(event.translationX, event.velocityX, sides);
      if (side === 'trailing' && removes) {
        offset.set(withTiming(-REVEAL, SLIDE));
        scheduleOnRN(remove);
        return;
      }
      offset.set(withSpring(0, { ...motion.spring.snappy, velocity: event.velocityX }));
      if (side) scheduleOnRN(fire, side);
    })
    .onFinalize(() => scheduleOnRN(setPagerHeld, false));

  const moving = useAnimatedStyle(() => ({ transform: [{ translateX: offset.get() }] }));
  return (
    <View style={styles.clip}>
      {touched && leading && <Side action={leading} offset={offset} leading />}
      {touched && onSwipe && <Removal label={label} offset={offset} />}
      {touched && trailing && !onSwipe && <Side action={trailing} offset={offset} />}
      <GestureDetector gesture={swipe}>
        <Animated.View style={[{ backgroundColor: ground ?? c.bg }, moving]}>{children}</Animated.View>
      </GestureDetector>
    </View>
  );
}

type SideProps = { action: SwipeAction; offset: SharedValue<number>; leading?: boolean };

/** What lies under one side of the row. */
function Side({ action, offset, leading = false }: SideProps) {
  const shown = useAnimatedStyle(() => ({
    opacity: (leading ? offset.get() > 0 : offset.get() < 0) ? 1 : 0,
  }));
  const grown = useAnimatedStyle(() => ({
    transform: [{ scale: withTiming(armed(offset.get()) ? 1.12 : 1, SLIDE) }],
  }));
  const { color, textColor } = action;
  return (
    <Animated.View
      style={[
        styles.side,
        { backgroundColor: color, justifyContent: leading ? 'flex-start' : 'flex-end' },
        shown,
      ]}
    >
      <Animated.View style={[styles.icon, grown]}>
        <Icon name={action.icon} size={20} color={textColor} />
        <Text numberOfLines={1} style={[styles.label, { color: textColor }]}>
          {action.label}
        </Text>
      </Animated.View>
    </Animated.View>
  );
}

/** Follows the row's right edge as the row leaves. */
function Removal({ label, offset }: { label: string; offset: SharedValue<number> }) {
  const { c } = useTheme();
  const following = useAnimatedStyle(() => ({
    transform: [{ translateX: REVEAL + Math.min(0, offset.get()) }],
  }));
  return (
    <Animated.View style={[styles.removal, { backgroundColor: c.danger }, following]}>
      <Icon name="trash" size={18} color={mediaColors.white} />
      <Text style={styles.removalLabel}>{label}</Text>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  clip: { overflow: 'hidden' },
  side: {
    ...StyleSheet.absoluteFill,
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: spacing.lg,
    pointerEvents: 'none',
  },
  icon: { width: 84, alignItems: 'center', gap: spacing.xs },
  label: { ...font(type.caption2), fontWeight: '600', textAlign: 'center' },
  removal: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    width: REVEAL,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.xl,
    pointerEvents: 'none',
  },
  removalLabel: { ...font(type.subheadline), fontWeight: '600', color: mediaColors.white },
});
