import { NavigationContext } from 'expo-router/react-navigation';
import {
  createContext,
  type ReactNode,
  type Ref,
  type RefObject,
  use,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import {
  type AccessibilityState,
  type BlurEvent,
  type FocusEvent,
  type GestureResponderEvent,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  type View,
  type ViewStyle,
} from 'react-native';
import Animated, {
  makeMutable,
  type SharedValue,
  useReducedMotion,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { arePageKeysHeld, holdPageKeys } from '@/platform/pageKeys';
import { isFocusWanted, Pressable } from '@/platform/tv';
import { easing } from '@/theme/easing';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';
import { mediaColors, motion } from '@/theme/tokens';
import { tvm } from '@/theme/tv';
import { isTvModern, tvLook } from '@/theme/tvLook';
import {
  forgetContentFocus,
  noteControlFocus,
  noteControlMounted,
  notePreferredControl,
  rememberContentFocus,
  type TvPageHandle,
  textFieldFocused,
  tvPages,
} from '@/tvfocus/engine';
import { TvPageContext } from '@/tvfocus/page';
import { useControlSize } from './controlSize';
import {
  dropsDoublePress,
  grows,
  hasOverlay,
  isDoublePress,
  PRESS_SCALE,
  restingScale,
  type TouchKind,
} from './touchFeel';
import { KeyboardFocusRing, PressOverlay, TvFocusRing, TvRowHighlight } from './touchLayers';

/** The focus of a TV control as a number between 0 and 1, from which its children draw their own focus look. */
export const TouchFocusMark = createContext<SharedValue<number> | null>(null);

/** True in a sheet, which has the remote's keys while the page below has none. */
export const AbovePage = createContext(false);

const UNFOCUSED = makeMutable(0);

/** The mark of the control around; at rest where there is none. */
export function useFocusMark(): SharedValue<number> {
  return use(TouchFocusMark) ?? UNFOCUSED;
}

/** Phones and tablets have no mark, and hundreds of controls. */
const useOwnMark = isTV ? () => useSharedValue(0) : () => UNFOCUSED;

export type TouchState = { pressed: boolean; hovered: boolean; focused: boolean };

/** Does a row show its own highlight? On a TV the focus has a look of its own. */
export const isLit = ({ pressed, hovered, focused }: TouchState): boolean =>
  pressed || hovered || (focused && !isTV);

export type TouchableProps = Omit<PressableProps, 'style' | 'children'> & {
  /** Decides how the control answers to presses and how it shows the focus. */
  kind?: TouchKind;
  radius?: number;
  /** Of the inner view, which grows and shrinks. */
  style?: StyleProp<ViewStyle> | ((state: TouchState) => StyleProp<ViewStyle>);
  containerStyle?: StyleProp<ViewStyle>;
  children?: ReactNode | ((state: TouchState) => ReactNode);
  /** False when the children draw the focus themselves. */
  ring?: boolean;
  /** On a TV the page's focus begins here. */
  firstFocus?: boolean;
  /** Drop a second press that comes at once; "tile" and "row" do so by default. */
  single?: boolean;
  /** Size of the focused control in the modern TV look. */
  focusScale?: number;
  ref?: Ref<View>;
};

const NEVER = Number.NEGATIVE_INFINITY;

const LOOK = isTV ? tvLook : null;
const PRESS = { duration: motion.duration.press, easing: easing.standard };
const HOVER = { duration: motion.duration.fast, easing: easing.standard };
const FOCUS = isTvModern ? { duration: tvm.motion.focus, easing: easing.standard } : HOVER;
const BLUR = isTvModern ? { duration: tvm.motion.blur, easing: easing.standard } : HOVER;

/** The app's one control that can be pressed and focused. */
export function Touchable({
  kind = 'plain',
  radius = 0,
  style,
  containerStyle,
  children,
  ring = true,
  firstFocus = false,
  single = dropsDoublePress(kind),
  focusScale,
  disabled,
  ref,
  accessibilityState,
  hasTVPreferredFocus,
  onPress,
  onPressIn,
  onPressOut,
  onHoverIn,
  onHoverOut,
  onFocus,
  onBlur,
  ...pressable
}: TouchableProps) {
  const isOff = !!disabled;
  const theme = useTheme();
  const navigation = use(NavigationContext);
  const page = use(TvPageContext);
  const isAbovePage = use(AbovePage);
  // The platform gives the focus at once: before the page is in front it would go back unseen, and whoever types would
  // lose it. The page then decides.
  const [isFree] = useState(() => page === null || (tvPages.active() === page && !textFieldFocused()));
  const claimsPage = isTV && page !== null && !isOff && (firstFocus || (!!hasTVPreferredFocus && !isFree));
  const view = useTvControl(page, isOff, claimsPage);
  useImperativeHandle(ref, () => view.current as View, [view]);

  const reduceMotion = useReducedMotion();
  const { resize, style: scaling, mover } = useControlSize();
  const ownMark = useOwnMark();
  const mark = isOff ? UNFOCUSED : ownMark;

  const [pressed, setPressed] = useState(false);
  const [hovered, setHovered] = useState(false);
  const [focused, setFocused] = useState(false);
  const hasFocus = useRef(false);
  const lastPress = useRef(NEVER);

  const resting = (isHovered = hovered) =>
    reduceMotion
      ? 1
      : restingScale(kind, LOOK, { hovered: isHovered, focused: hasFocus.current, focusScale });

  /** Who comes back to the page and presses again means it. */
  const forgetPressOnLeaving = () => {
    const stop = navigation?.addListener('blur', () => {
      lastPress.current = NEVER;
      stop?.();
    });
  };
  const press = (event: GestureResponderEvent) => {
    if (navigation && !navigation.isFocused()) return;
    if (!isAbovePage && arePageKeysHeld()) return;
    const now = performance.now();
    if (single) {
      if (isDoublePress(lastPress.current, now)) return;
      if (lastPress.current === NEVER) forgetPressOnLeaving();
      lastPress.current = now;
    }
    // A device moves the focus without waiting for what the press does. A sheet that it opens goes on holding the keys.
    const releaseKeys = holdPageKeys();
    onPress?.(event);
    queueMicrotask(releaseKeys);
  };
  const pressIn = (event: GestureResponderEvent) => {
    setPressed(true);
    if (!reduceMotion) resize(withTiming(PRESS_SCALE[kind], PRESS));
    onPressIn?.(event);
  };
  const pressOut = (event: GestureResponderEvent) => {
    setPressed(false);
    resize(withSpring(resting(), motion.spring.snappy));
    onPressOut?.(event);
  };
  const hover = (isHovered: boolean) => {
    setHovered(isHovered);
    resize(withTiming(resting(isHovered), HOVER));
  };

  // The focus of a TV moves without a redraw, unless the caller draws by it.
  const redraws = !isTV || typeof style === 'function' || typeof children === 'function';
  const moveFocus = (isFocused: boolean) => {
    const timing = isFocused ? FOCUS : BLUR;
    hasFocus.current = isFocused;
    if (redraws) setFocused(isFocused);
    if (isTV) ownMark.set(isTvModern ? withTiming(Number(isFocused), timing) : Number(isFocused));
    resize(withTiming(resting(), timing));
  };
  const focus = (event: FocusEvent) => {
    if (!isFocusWanted() || noteControlFocus(page, true)) return;
    moveFocus(true);
    rememberContentFocus(view.current);
    onFocus?.(event);
  };
  const blur = (event: BlurEvent) => {
    noteControlFocus(page, false);
    moveFocus(false);
    onBlur?.(event);
  };

  const state = { pressed, hovered, focused };
  const content = typeof children === 'function' ? children(state) : children;
  const isRaised = !isTV && !isOff && (hovered || focused) && grows(kind, LOOK);
  return (
    <Pressable
      {...pressable}
      ref={view}
      disabled={isOff}
      {...ariaState(accessibilityState)}
      hasTVPreferredFocus={isTV && !claimsPage && (firstFocus || !!hasTVPreferredFocus)}
      onPress={onPress ? press : undefined}
      onPressIn={pressIn}
      onPressOut={pressOut}
      onHoverIn={(event) => {
        hover(true);
        onHoverIn?.(event);
      }}
      onHoverOut={(event) => {
        hover(false);
        onHoverOut?.(event);
      }}
      onFocus={focus}
      onBlur={blur}
      style={[containerStyle, isOff && styles.off]}
    >
      <Animated.View
        style={[
          typeof style === 'function' ? style(state) : style,
          isRaised && theme.shadow('raised'),
          scaling,
        ]}
      >
        {mover}
        {isTV && kind === 'row' && <TvRowHighlight mark={mark} radius={radius} />}
        {isTV ? <TouchFocusMark value={mark}>{content}</TouchFocusMark> : content}
        {hasOverlay(kind) && pressed && <PressOverlay color={mediaColors.pressOverlay} radius={radius} />}
        {hasOverlay(kind) && !pressed && hovered && !isTV && (
          <PressOverlay color={mediaColors.hoverOverlay} radius={radius} />
        )}
        {ring && isTV && kind !== 'row' && <TvFocusRing mark={mark} radius={radius} />}
        {ring && !isTV && focused && !isOff && <KeyboardFocusRing radius={radius} />}
      </Animated.View>
    </Pressable>
  );
}

/** Under these names every platform reads the state out. */
const ariaState = (state: AccessibilityState = {}) => ({
  'aria-busy': state.busy,
  'aria-checked': state.checked,
  'aria-disabled': state.disabled,
  'aria-expanded': state.expanded,
  'aria-selected': state.selected,
});

/** Tells the focus engine of a control, and gives the ref of its view. */
function useTvControl(
  page: TvPageHandle | null,
  isOff: boolean,
  claimsPage: boolean,
): RefObject<View | null> {
  const view = useRef<View>(null);
  // One that was switched off has let the focus go: the page may have to find another for it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: told again when that changes
  useEffect(() => noteControlMounted(page), [page, isOff]);
  useEffect(() => {
    if (!claimsPage) return;
    const control = view.current;
    notePreferredControl(page, control, true);
    return () => notePreferredControl(page, control, false);
  }, [page, claimsPage]);
  // Before the platform finds another one for the focus.
  // biome-ignore lint/correctness/useExhaustiveDependencies: as above
  useLayoutEffect(() => {
    const control = view.current;
    return () => forgetContentFocus(control);
  }, [isOff]);
  return view;
}

const styles = StyleSheet.create({ off: { opacity: 0.4 } });
