import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated';
import { scheduleOnRN } from 'react-native-worklets';
import { haptic } from '@/platform/haptics';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';
import { iconSize, motion, radius, sizes } from '@/theme/tokens';
import { focusView } from '@/tvfocus/engine';
import { Icon } from './icon';
import { rowShift } from './reorderRules';
import { Touchable } from './touchable';
import { TV_ROW_BUTTON, TvIconButton } from './tvButtons';

/** What all rows know of the drag. It runs without the script thread. */
export type Drag = {
  /** The place of the dragged row, or -1. */
  active: SharedValue<number>;
  dragY: SharedValue<number>;
  /** Let go, but not yet at rest: no other row can be picked up. */
  dropping: SharedValue<boolean>;
  target: SharedValue<number>;
  rowHeight: number;
};

type DragRowProps = {
  position: number;
  total: number;
  drag: Drag;
  name: string;
  /** Moved from the menu just now: the focus goes with it. */
  refocus: boolean;
  onCommit(from: number, to: number): void;
  onMenu(position: number): void;
  children(handle: ReactNode): ReactNode;
};

const LONG_PRESS_MS = 350;
const LIFTED = { scale: 1.02, opacity: 0.96 };
const SPRING = motion.spring.smooth;
/** The move goes out when the row is within a hair of its place, not once the last trembling has died down. */
const SETTLE = { ...SPRING, energyThreshold: 1e-4 };

/** A row of a list that can be put in order. */
export function DragRow({ position, total, drag, name, refocus, onCommit, onMenu, children }: DragRowProps) {
  const { c } = useTheme();
  const style = useRowStyle(position, drag);
  const { byHandle, byRow } = useRowGestures(position, drag, onCommit);

  const handle = isTV ? (
    <MoveButton name={name} position={position} refocus={refocus} onPress={() => onMenu(position)} />
  ) : (
    <GestureDetector gesture={byHandle}>
      <View>
        <Touchable
          kind="icon"
          radius={radius.pill}
          accessibilityRole="button"
          accessibilityLabel={`Move ${name}`}
          accessibilityActions={[
            { name: 'moveUp', label: `Move ${name} up` },
            { name: 'moveDown', label: `Move ${name} down` },
          ]}
          onAccessibilityAction={({ nativeEvent: { actionName } }) => {
            if (actionName === 'moveUp' && position > 0) onCommit(position, position - 1);
            if (actionName === 'moveDown' && position < total - 1) onCommit(position, position + 1);
          }}
          style={styles.handle}
          // The end of a drag is no press.
          onPress={() => !drag.dropping.get() && onMenu(position)}
        >
          <Icon name="line.3.horizontal" size={iconSize.md} color={c.text3} />
        </Touchable>
      </View>
    </GestureDetector>
  );
  const row = (
    <Animated.View style={[styles.row, { height: drag.rowHeight, backgroundColor: c.bg }, style]}>
      {children(handle)}
    </Animated.View>
  );
  if (isTV) return row;
  return (
    <GestureDetector gesture={byRow} touchAction="pan-y">
      {row}
    </GestureDetector>
  );
}

function useRowStyle(position: number, { active, dragY, target, rowHeight }: Drag) {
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

function useRowGestures(
  position: number,
  { active, dragY, dropping, target, rowHeight }: Drag,
  onCommit: DragRowProps['onCommit'],
) {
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
  const drop = () => {
    'worklet';
    if (active.get() !== position || dropping.get()) return;
    dropping.set(true);
    const to = target.get();
    dragY.set(withSpring((to - position) * rowHeight, SETTLE, () => scheduleOnRN(onCommit, position, to)));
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

type MoveButtonProps = Pick<DragRowProps, 'name' | 'position' | 'refocus'> & { onPress(): void };

const REFOCUS_MS = 50;

function MoveButton({ name, position, refocus, onPress }: MoveButtonProps) {
  const button = useRef<View>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each move counts, also of the row that moved last
  useEffect(() => {
    if (!refocus) return;
    const timer = setTimeout(() => focusView(button.current), REFOCUS_MS);
    return () => clearTimeout(timer);
  }, [refocus, position]);
  return (
    <TvIconButton
      ref={button}
      icon="arrow.up.arrow.down"
      label={`Move ${name}`}
      size={TV_ROW_BUTTON}
      plain
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({
  row: { position: 'absolute', left: 0, right: 0, top: 0 },
  handle: {
    width: sizes.iconButton,
    height: sizes.iconButton,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
