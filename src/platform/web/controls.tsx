import { type ComponentProps, type Ref, useEffect, useLayoutEffect, useRef } from 'react';
import {
  type FocusDestination,
  type FocusGuideMethods,
  type FocusGuideProps,
  type GestureResponderEvent,
  View,
  Pressable as WebPressable,
} from 'react-native';
import { focusView, setFocusRules } from './focus';

const elementOf = (destination: unknown): HTMLElement | null => {
  const view =
    destination && typeof destination === 'object' && 'current' in destination
      ? destination.current
      : destination;
  return view instanceof HTMLElement ? view : null;
};

function hand(view: View | null, ref: Ref<View> | undefined) {
  if (typeof ref === 'function') return ref(view);
  if (ref) ref.current = view;
}

/** Keeps the view and hands it to the caller's ref too. */
function useView(ref: Ref<View> | undefined) {
  const own = useRef<HTMLElement>(null);
  const attach = (view: View | null) => {
    own.current = view as unknown as HTMLElement | null;
    return hand(view, ref);
  };
  return [own, attach] as const;
}

export function TVFocusGuideView({
  ref,
  enabled = true,
  autoFocus,
  destinations,
  focusable,
  safePadding: _,
  trapFocusUp,
  trapFocusDown,
  trapFocusLeft,
  trapFocusRight,
  style,
  ...rest
}: FocusGuideProps & { ref?: Ref<View & FocusGuideMethods> }) {
  const [own, attach] = useView(ref as Ref<View>);
  // As on a device, those set by a call stay until the property changes.
  const to = useRef(destinations);
  useLayoutEffect(() => {
    to.current = destinations;
  }, [destinations]);
  useLayoutEffect(() => {
    const view = own.current;
    if (!view) return;
    const setDestinations = (next: FocusDestination[] | undefined) => {
      to.current = next;
      setFocusRules(view, {
        autoFocus,
        destinations: next?.map(elementOf).filter((element) => element !== null),
        trapFocusUp,
        trapFocusDown,
        trapFocusLeft,
        trapFocusRight,
      });
    };
    setDestinations(to.current);
    Object.assign(view, { setDestinations, inert: focusable === false });
  });
  return (
    <View
      {...rest}
      ref={attach}
      style={[{ minWidth: 1, minHeight: 1 }, style, { display: enabled ? 'flex' : 'none' }]}
    />
  );
}

/** The browser's own long press comes after 500 ms, and takes the touch away. */
const TOUCH_LONG_PRESS_MS = 350;

/** What a long press opened would get the click that the browser makes of the finger's release. */
function dropNextClick() {
  const drop = (event: Event) => event.preventDefault();
  addEventListener('touchend', drop, { capture: true, once: true, passive: false });
  // Of the mouse there is no such event to wait for.
  const forget = () => setTimeout(() => removeEventListener('touchend', drop, true), 100);
  addEventListener('pointerup', forget, { capture: true, once: true });
}

/** Around a control a finger still counts; react-native-web knows nothing of that. */
function Reach({ of: reach }: { of: ComponentProps<typeof WebPressable>['hitSlop'] }) {
  if (!reach) return null;
  const all = typeof reach === 'number' ? reach : 0;
  const { top = all, right = all, bottom = all, left = all } = typeof reach === 'number' ? {} : reach;
  return <View style={{ position: 'absolute', top: -top, right: -right, bottom: -bottom, left: -left }} />;
}

/** Off TV. On a device fingers and the mouse press without giving the focus: only a keyboard's counts. */
export function TouchPressable({
  onFocus,
  delayLongPress = TOUCH_LONG_PRESS_MS,
  onLongPress,
  hitSlop,
  children,
  ...rest
}: ComponentProps<typeof WebPressable> & { ref?: Ref<View> }) {
  return (
    <WebPressable
      {...rest}
      delayLongPress={delayLongPress}
      onLongPress={
        onLongPress &&
        ((event) => {
          dropNextClick();
          onLongPress(event);
        })
      }
      onFocus={(event) => {
        if ((event.target as unknown as HTMLElement).matches(':focus-visible')) onFocus?.(event);
      }}
    >
      {(state) => (
        <>
          <Reach of={hitSlop} />
          {typeof children === 'function' ? children(state) : children}
        </>
      )}
    </WebPressable>
  );
}

const LONG_PRESS_MS = 500;
const isKey = (event: GestureResponderEvent) => 'key' in event.nativeEvent;

export function Pressable({
  ref,
  hasTVPreferredFocus,
  nextFocusUp,
  nextFocusDown,
  nextFocusLeft,
  nextFocusRight,
  onPress,
  onPressIn,
  onPressOut,
  onLongPress,
  delayLongPress,
  ...rest
}: ComponentProps<typeof WebPressable> & { ref?: Ref<View> }) {
  const [own, attach] = useView(ref);
  useLayoutEffect(() => {
    if (!own.current) return;
    setFocusRules(own.current, {
      nextFocusUp: elementOf(nextFocusUp),
      nextFocusDown: elementOf(nextFocusDown),
      nextFocusLeft: elementOf(nextFocusLeft),
      nextFocusRight: elementOf(nextFocusRight),
    });
  });
  useEffect(() => {
    if (hasTVPreferredFocus) focusView(own.current);
  }, [hasTVPreferredFocus, own]);

  // react-native-web knows no long press of a key.
  const hold = useRef<{ timer?: ReturnType<typeof setTimeout>; done: boolean }>({ done: false });
  useEffect(() => () => clearTimeout(hold.current.timer), []);
  return (
    <WebPressable
      {...rest}
      ref={attach}
      delayLongPress={delayLongPress}
      onLongPress={onLongPress}
      onPressIn={(event) => {
        clearTimeout(hold.current.timer);
        hold.current = { done: false };
        if (onLongPress && isKey(event)) {
          hold.current.timer = setTimeout(() => {
            hold.current.done = true;
            onLongPress(event);
          }, delayLongPress ?? LONG_PRESS_MS);
        }
        onPressIn?.(event);
      }}
      onPressOut={(event) => {
        clearTimeout(hold.current.timer);
        onPressOut?.(event);
      }}
      onPress={
        onPress &&
        ((event) => {
          if (!hold.current.done) onPress(event);
          hold.current.done = false;
        })
      }
    />
  );
}
