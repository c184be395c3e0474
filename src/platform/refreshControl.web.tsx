import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import { ActivityIndicator, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useSystemScheme } from './colorScheme';
import type { RefreshControlProps } from './refreshControl';

/** How far the spinner comes down: where it stays while refreshing, and at most. */
const REST = 64;
const LIMIT = 96;
/** A finger that moves less than this hasn't chosen a direction yet. */
const SLACK = 8;

/** Is the finger on something that follows it by itself, such as a handle? */
function isTaken(target: EventTarget | null, within: HTMLElement): boolean {
  for (let view = target as Element | null; view && view !== within; view = view.parentElement)
    if (getComputedStyle(view).touchAction === 'none') return true;
  return false;
}

/** A scroll view hands itself over as the control's child. */
export function RefreshControl({
  refreshing,
  onRefresh,
  tint,
  background,
  progressViewOffset = 0,
  style,
  children,
}: RefreshControlProps & { style?: StyleProp<ViewStyle>; children?: ReactNode }) {
  const frame = useRef<View>(null);
  const spinner = useRef<View>(null);
  const dark = useSystemScheme() === 'dark';

  const place = (pulled: number, gliding: boolean) => {
    const look = (spinner.current as HTMLElement | null)?.style;
    // A page may leave with the very refresh that it began.
    if (!look) return;
    look.transition = gliding ? 'transform 200ms, opacity 200ms' : 'none';
    look.transform = `translateY(${pulled}px)`;
    look.opacity = String(Math.min(1, pulled / REST));
  };
  const settle = useEffectEvent(() => place(refreshing ? REST : 0, true));
  // biome-ignore lint/correctness/useExhaustiveDependencies: the spinner follows it
  useEffect(() => settle(), [refreshing]);

  const canPull = useEffectEvent(() => {
    const scroller = (frame.current as unknown as HTMLElement).firstElementChild;
    return !refreshing && onRefresh !== undefined && (scroller?.scrollTop ?? 0) <= 0;
  });
  const pull = useEffectEvent((distance: number) => place(distance, false));
  const letGo = useEffectEvent((distance: number) => {
    if (distance >= REST) onRefresh?.();
    // The owner may have begun to refresh by then.
    setTimeout(() => settle(), 50);
  });

  useEffect(() => {
    const element = frame.current as unknown as HTMLElement;
    let start: Touch | null = null;
    let pulled = 0;
    const begin = (event: TouchEvent) => {
      pulled = 0;
      const isPull = event.touches.length === 1 && canPull() && !isTaken(event.target, element);
      start = isPull ? (event.touches[0] ?? null) : null;
    };
    const move = (event: TouchEvent) => {
      const touch = event.touches[0];
      if (!start || !touch) return;
      const down = touch.clientY - start.clientY;
      const aside = Math.abs(touch.clientX - start.clientX);
      if (pulled === 0 && (down < -SLACK || aside > Math.max(SLACK, down))) start = null;
      if (!start || down <= SLACK) return;
      event.preventDefault();
      pulled = Math.min(LIMIT, (down - SLACK) / 2);
      pull(pulled);
    };
    const end = () => {
      if (start && pulled > 0) letGo(pulled);
      start = null;
    };
    element.addEventListener('touchstart', begin, { passive: true });
    element.addEventListener('touchmove', move, { passive: false });
    element.addEventListener('touchend', end);
    element.addEventListener('touchcancel', end);
    return () => {
      element.removeEventListener('touchstart', begin);
      element.removeEventListener('touchmove', move);
      element.removeEventListener('touchend', end);
      element.removeEventListener('touchcancel', end);
    };
  }, []);

  return (
    <View ref={frame} style={[style, styles.frame]}>
      {children}
      <View
        ref={spinner}
        style={[
          styles.spinner,
          { top: progressViewOffset - SIZE, backgroundColor: background ?? (dark ? '#2A2A31' : '#FFFFFF') },
        ]}
      >
        <ActivityIndicator animating={refreshing} hidesWhenStopped={false} color={tint} size={20} />
      </View>
    </View>
  );
}

const SIZE = 40;
const styles = StyleSheet.create({
  frame: { overflow: 'hidden' },
  spinner: {
    position: 'absolute',
    alignSelf: 'center',
    width: SIZE,
    height: SIZE,
    borderRadius: SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
    boxShadow: '0 2px 8px rgba(0,0,0,0.3)',
    opacity: 0,
    pointerEvents: 'none',
  },
});
