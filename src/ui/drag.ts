import { useLayoutEffect, useRef, useState } from 'react';
import type { View } from 'react-native';
import { Gesture } from 'react-native-gesture-handler';
import {
  type AnimatedRef,
  type SharedValue,
  useAnimatedRef,
  useAnimatedStyle,
  useDerivedValue,
  useReducedMotion,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { haptic } from '@/platform/haptics';
import { useHeldTouch } from '@/platform/heldTouch';
import { isTV } from '@/theme/flags';
import { motion } from '@/theme/tokens';
import { dropTarget, rowShift } from './reorderRules';

/** What all rows of a list know of the one that is dragged. It runs without the script thread. */
export type Drag = {
  /** For the view that holds the rows: the page doesn't scroll while one of them is dragged. */
  list: AnimatedRef<View>;
  /** The place of the dragged row, or -1. */
  active: SharedValue<number>;
  dragY: SharedValue<number>;
  /** Let go, but not yet at rest: no other row can be picked up. */
  dropping: SharedValue<boolean>;
  target: SharedValue<number>;
  rowHeight: number;
  total: number;
  /** Moves a row without dragging it. */
  move(from: number, to: number): void;
};

/** The caller moves the row. Where nothing came of it, the list goes back once the promise settles. */
export type OnMove = (from: number, to: number) => void | Promise<void>;

/** For a list of rows of one height, told by their keys in the order that shows. */
export function useDrag(keys: readonly string[], rowHeight: number, onMove: OnMove): Drag {
  const list = useAnimatedRef<View>();
  const active = useSharedValue(-1);
  const dragY = useSharedValue(0);
  const dropping = useSharedValue(false);
  const total = keys.length;
  const target = useDerivedValue(() => dropTarget(active.get(), dragY.get(), rowHeight, total));

  const order = keys.join('|');
  const latest = useRef({ order, onMove });
  useLayoutEffect(() => {
    latest.current = { order, onMove };
  });
  const [{ rest, move }] = useState(() => {
    const rest = () => {
      active.set(-1);
      dragY.set(0);
      dropping.set(false);
    };
    const move = async (from: number, to: number) => {
      const { order: before, onMove } = latest.current;
      if (from !== to) await onMove(from, to);
      if (latest.current.order === before) rest();
    };
    return { rest, move };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another order ends what was dragged in the old one
  useLayoutEffect(rest, [order, rest]);
  useHeldTouch(list, () => active.get() >= 0);
  return { list, active, dragY, dropping, target, rowHeight, total, move };
}

const LONG_PRESS_MS = 350;
const LIFTED = { scale: 1.02, opacity: 0.96 };
const SPRING = motion.spring.smooth;
/** The move goes out when the row is within a hair of its place, not once the last trembling has died down. */
const SETTLE = { ...SPRING, energyThreshold: 1e-4 };

/** Puts a row in its place, and moves it as it is dragged or makes way. */
export function useRowStyle(position: number, { active, dragY, target, rowHeight }: Drag) {
  const still = useReducedMotion();
  // A value, not a property: it changes in the same frame in which the drag comes to rest.
  const place = useSharedValue(position);
  useLayoutEffect(() => place.set(position), [place, position]);
  const moving = useAnimatedStyle(() => {
    const at = place.get();
    const picked = active.get();
    const isPicked = picked === at;
    const shift = rowShift(at, picked, target.get()) * rowHeight;
    return {
      zIndex: isPicked ? 1 : 0,
      opacity: isPicked ? LIFTED.opacity : 1,
      transform: [
        { translateY: at * rowHeight },
        { translateY: isPicked ? dragY.get() : picked < 0 || still ? shift : withSpring(shift, SPRING) },
        { scale: isPicked && !still ? LIFTED.scale : 1 },
      ],
    };
  });
  // Nobody drags on a TV, where the page follows the focus to the places of the layout.
  return isTV ? { top: position * rowHeight } : moving;
}

/** A handle picks its row up at once, the row itself after a long press. */
export function useRowGestures(position: number, drag: Drag) {
  const { active, dragY, dropping, rowHeight, total, move } = drag;
  const pickUp = () => {
    'worklet';
    if (dropping.get()) return;
    active.set(position);
    dragY.set(0);
    scheduleOnRN(haptic, 'medium');
  };
  const follow = ({ translationY }: { translationY: number }) => {
    'worklet';
    if (active.get() === position && !dropping.get()) dragY.set(translationY);
  };
  const drop = ({ translationY }: { translationY: number }) => {
    'worklet';
    if (active.get() !== position || dropping.get()) return;
    dropping.set(true);
    // `target` lags a frame behind the finger.
    const to = dropTarget(position, translationY, rowHeight, total);
    dragY.set(
      withSpring((to - position) * rowHeight, SETTLE, (landed) => {
        // It doesn't land in a list that has another order by now.
        if (landed) scheduleOnRN(move, position, to);
      }),
    );
  };
  const letGo = () => {
    'worklet';
    if (active.get() !== position || dropping.get()) return;
    active.set(-1);
    dragY.set(0);
  };
  const byHandle = Gesture.Pan()
    .minDistance(1)
    .onBegin(pickUp)
    .onUpdate(follow)
    .onEnd(drop)
    .onFinalize(letGo);
  const byRow = Gesture.Pan()
    .activateAfterLongPress(LONG_PRESS_MS)
    .requireExternalGestureToFail(byHandle)
    .onStart(pickUp)
    .onUpdate(follow)
    .onEnd(drop);
  return { byHandle, byRow };
}
