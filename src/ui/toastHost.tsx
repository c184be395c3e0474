import { useEffect, useRef, useState } from 'react';
import { AccessibilityInfo, StyleSheet, Text, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  FadeOut,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { dark, iconSize, motion, radius, sizes, spacing, type } from '@/theme/tokens';
import { focusActivePage, focusView, textFieldFocused } from '@/tvfocus/engine';
import { tvKeyFromEvent } from '@/tvfocus/keys';
import { TvFocusGuide } from '@/tvfocus/page';
import { useTvBack, useTvRemote } from '@/tvfocus/remote';
import { Glass } from './glass';
import { Icon } from './icon';
import { sheetTurns } from './sheetRules';
import { type Toast, toastDuration, toastLook, toastTakesFocus, useToastStore } from './toast';
import { useTopHost } from './topHost';
import { Touchable } from './touchable';

export type ToastHostProps = {
  /** Over media: takes the toast over from the root host and draws it in dark glass. */
  overlay?: boolean;
  /** Points further down, to clear what stands at the top. */
  offset?: number;
};

/** Draws the toast on screen: one host at the root, one over each full-screen player, and one in each sheet. */
export function ToastHost({ overlay = false, offset = 0 }: ToastHostProps) {
  const current = useToastStore((state) => state.current);
  const covered = !useTopHost('toasts', !overlay);
  const insets = useSafeAreaInsets();
  const { bp, gutter } = useLayout();

  const place =
    bp === 'compact'
      ? { alignItems: 'center' as const, paddingHorizontal: spacing.lg }
      : { alignItems: 'flex-end' as const, paddingHorizontal: gutter };
  return (
    <View style={[styles.host, place, { top: insets.top + spacing.sm + offset }, covered && styles.covered]}>
      {current && !covered && <Capsule key={current.id} toast={current} overlay={overlay} />}
    </View>
  );
}

const FAST = { duration: motion.duration.fast };
const SPRING = motion.spring.smooth;
const FOCUS_DELAY_MS = 50;
const ARROWS: readonly string[] = ['up', 'down', 'left', 'right'];

function Capsule({ toast, overlay }: { toast: Toast; overlay: boolean }) {
  const { c, shadow } = useTheme();
  const look = toastLook(overlay, c);
  const [actionFocused, setActionFocused] = useState(false);
  const hide = () => useToastStore.getState().hide(toast.id);

  useAutoHide(toast, actionFocused);
  const action = useActionFocus(toast, !overlay);
  const dismiss = () => {
    setActionFocused(false);
    hide();
    if (!overlay && isTV && actionFocused) setTimeout(focusActivePage, FOCUS_DELAY_MS);
  };
  useTvBack(!overlay && actionFocused, dismiss);
  useTvRemote(!overlay && actionFocused, (event) => {
    const pressed = tvKeyFromEvent(event);
    if (pressed?.phase === 'press' && ARROWS.includes(pressed.key) && !focusActivePage()) dismiss();
  });

  const offset = useSharedValue(-12);
  const opacity = useSharedValue(0);
  useEffect(() => {
    offset.set(withSpring(0, SPRING));
    opacity.set(withTiming(1, FAST));
    AccessibilityInfo.announceForAccessibility(toast.text);
  }, [offset, opacity, toast.text]);
  const moving = useAnimatedStyle(() => ({
    opacity: opacity.get(),
    transform: [{ translateY: offset.get() }],
  }));
  const swipe = Gesture.Pan()
    .enabled(!isTV)
    .activeOffsetY(-6)
    .onUpdate((event) => offset.set(Math.min(0, event.translationY)))
    .onEnd((event) => {
      if (event.translationY < -16 || event.velocityY < -400) scheduleOnRN(hide);
      else offset.set(withSpring(0, { ...SPRING, velocity: event.velocityY }));
    });

  return (
    <Animated.View exiting={FadeOut.duration(motion.duration.fast)} style={styles.room}>
      <GestureDetector gesture={swipe}>
        <Animated.View style={[styles.capsule, shadow('floating'), moving]}>
          <Glass scheme={look.glass} style={styles.glass}>
            <View accessibilityLiveRegion="polite" style={styles.line}>
              {toast.icon && <Icon name={toast.icon} size={scaled(iconSize.sm)} color={look.text} />}
              <Text
                numberOfLines={toast.isMessage ? undefined : 2}
                style={[styles.text, { color: look.text }]}
              >
                {toast.text}
              </Text>
              {toast.action && (
                // Its way out leads to the page, not to the menu on the far side.
                <TvFocusGuide trapLeft>
                  <Touchable
                    ref={action}
                    hitSlop={12}
                    radius={radius.sm}
                    containerStyle={isTV && styles.actionEnd}
                    style={isTV && styles.actionRoom}
                    accessibilityRole="button"
                    accessibilityLabel={toast.action.label}
                    onFocus={() => setActionFocused(true)}
                    onBlur={() => setActionFocused(false)}
                    onPress={() => {
                      toast.action?.onPress();
                      dismiss();
                    }}
                  >
                    <Text style={[styles.action, { color: overlay ? dark.accent : c.accent }]}>
                      {toast.action.label}
                    </Text>
                  </Touchable>
                </TvFocusGuide>
              )}
            </View>
          </Glass>
        </Animated.View>
      </GestureDetector>
    </Animated.View>
  );
}

/** A toast stays for as long as its action has the focus, and its full time after that. */
function useAutoHide(toast: Toast, held: boolean) {
  useEffect(() => {
    if (held) return;
    const timer = setTimeout(() => useToastStore.getState().hide(toast.id), toastDuration(toast, isTV));
    return () => clearTimeout(timer);
  }, [toast, held]);
}

/** The toast whose action has had the focus. Drawn anew after a sheet or a player that covered it, it leaves that alone. */
let served = 0;

/** On a TV the action takes the focus, unless somebody is typing. A sheet that goes with its text field is no typing. */
function useActionFocus(toast: Toast, takes: boolean) {
  const action = useRef<View>(null);
  useEffect(() => {
    if (!takes || toast.id === served) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const take = () => {
      if (toastTakesFocus(toast, isTV, textFieldFocused()) && focusView(action.current)) served = toast.id;
    };
    const stop = sheetTurns.whenClear(() => {
      timer = setTimeout(take, FOCUS_DELAY_MS);
    });
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, [toast, takes]);
  return action;
}

const ACTION_ROOM = scaled(spacing.xs);
/** A pill of up to two lines; the corners of a long message stay clear of its words. */
const ROUND = scaled(radius.xxl);

const styles = StyleSheet.create({
  host: { position: 'absolute', left: 0, right: 0, zIndex: 1000, pointerEvents: 'box-none' },
  // What fades away here could still be pressed, for nothing.
  covered: { opacity: 0, pointerEvents: 'none' },
  // A leaving toast and the one that replaces it share the place.
  room: { pointerEvents: 'box-none' },
  capsule: { maxWidth: scaled(sizes.toastMaxWidth), borderRadius: ROUND },
  glass: { borderRadius: ROUND, overflow: 'hidden' },
  line: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.sm),
    minHeight: scaled(sizes.toastMinHeight),
    paddingHorizontal: scaled(spacing.lg),
    paddingVertical: spacing.sm,
  },
  text: { ...font(type.subheadline), fontWeight: '500', flexShrink: 1 },
  action: { ...font(type.subheadline), fontWeight: '600' },
  // Keeps the focus ring off the letters.
  actionRoom: { paddingHorizontal: ACTION_ROOM },
  actionEnd: { marginLeft: ACTION_ROOM, marginRight: -ACTION_ROOM },
});
