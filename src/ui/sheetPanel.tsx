import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Gesture, GestureDetector } from 'react-native-gesture-handler';
import Animated, {
  clamp,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
  withTiming,
} from 'react-native-reanimated';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { scheduleOnRN } from 'react-native-worklets';
import { Pressable } from '@/platform/tv';
import { easing } from '@/theme/easing';
import { isTV } from '@/theme/flags';
import { titleLines, useWindowFrame } from '@/theme/layout';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, motion, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from './button';
import { Icon } from './icon';
import { useKeyboardCover } from './keyboardCover';
import type { SheetProps } from './sheet';
import { sheetHeight, shouldDismiss } from './sheetRules';
import { Touchable } from './touchable';

const SPRING = motion.spring.sheet;
const EXIT = { duration: 200, easing: easing.exit };

type PanelProps = Omit<SheetProps, 'visible'> & { leaving: boolean; onLeft: () => void };

/** The panel over its scrim, as it comes, follows the finger and goes. */
export function SheetPanel({ leaving, onLeft, onClose, fixedHeight, children, ...header }: PanelProps) {
  const styles = useStyles(makeStyles);
  const insets = useSafeAreaInsets();
  const { height: windowHeight } = useWindowFrame();
  const keyboard = useKeyboardCover();

  const open = useSharedValue(0);
  const drag = useSharedValue(0);
  const travel = useSharedValue(windowHeight);
  useOpenAndLeave(open, drag, leaving, onLeft);

  const scrimStyle = useAnimatedStyle(() => ({
    opacity: clamp(open.get(), 0, 1) * (1 - 0.6 * Math.min(1, drag.get() / Math.max(1, travel.get()))),
  }));
  const panelStyle = useAnimatedStyle(() =>
    isTV
      ? { opacity: open.get() }
      : { transform: [{ translateY: (1 - open.get()) * (travel.get() + spacing.xxxl) + drag.get() }] },
  );

  const maxHeight = sheetHeight(windowHeight, insets.top);
  const phonePanel = {
    marginBottom: keyboard ? spacing.sm : Math.max(insets.bottom, spacing.sm),
    maxHeight,
    ...(fixedHeight && { height: maxHeight }),
  };
  return (
    <>
      <Animated.View style={[styles.scrim, scrimStyle]} />
      {!isTV && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel="Close"
          onPress={onClose}
          tabIndex={-1}
          focusable={false}
          style={StyleSheet.absoluteFill}
        />
      )}
      <View style={[styles.host, { marginBottom: keyboard }]}>
        <Animated.View
          onLayout={(event) => travel.set(event.nativeEvent.layout.height)}
          style={[styles.panel, !isTV && phonePanel, panelStyle]}
        >
          <DragArea drag={drag} onDismiss={onClose}>
            {!isTV && <View style={styles.grabber} />}
            <Header {...header} onClose={onClose} />
          </DragArea>
          {children}
        </Animated.View>
      </View>
    </>
  );
}

function useOpenAndLeave(
  open: SharedValue<number>,
  drag: SharedValue<number>,
  leaving: boolean,
  onLeft: () => void,
) {
  useEffect(() => {
    if (isTvModern) {
      open.set(leaving ? 0 : 1);
      if (leaving) onLeft();
    } else if (leaving) {
      open.set(
        withTiming(0, EXIT, (finished) => {
          if (finished) scheduleOnRN(onLeft);
        }),
      );
    } else {
      drag.set(withSpring(0, SPRING));
      open.set(withSpring(1, SPRING));
    }
  }, [leaving, onLeft, open, drag]);
}

type DragAreaProps = { drag: SharedValue<number>; onDismiss: () => void; children: React.ReactNode };

/** The panel is dragged by its head only: lists in it scroll freely. */
function DragArea({ drag, onDismiss, children }: DragAreaProps) {
  const pan = Gesture.Pan()
    .enabled(!isTV)
    .activeOffsetY(8)
    .failOffsetX([-24, 24])
    .onUpdate((event) => drag.set(Math.max(0, event.translationY)))
    .onEnd((event) => {
      if (shouldDismiss(event.translationY, event.velocityY)) scheduleOnRN(onDismiss);
      else drag.set(withSpring(0, SPRING));
    });
  return (
    <GestureDetector gesture={pan}>
      <View>{children}</View>
    </GestureDetector>
  );
}

function Header({
  title,
  subtitle,
  art,
  doneLabel,
  onClose,
}: Pick<SheetProps, 'title' | 'subtitle' | 'art' | 'doneLabel' | 'onClose'>) {
  const styles = useStyles(makeStyles);
  if (!title && !doneLabel) return null;
  return (
    <View style={styles.header}>
      {art && <View style={styles.art}>{art}</View>}
      <View style={styles.titles}>
        <Text accessibilityRole="header" numberOfLines={titleLines() > 1 ? 3 : 1} style={styles.title}>
          {title}
        </Text>
        {!!subtitle && (
          <Text numberOfLines={1} style={styles.subtitle}>
            {subtitle}
          </Text>
        )}
      </View>
      <CloseControl doneLabel={doneLabel} onClose={onClose} />
    </View>
  );
}

function CloseControl({ doneLabel, onClose }: Pick<SheetProps, 'doneLabel' | 'onClose'>) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  if (doneLabel && isTvModern) return <Button variant="text" title={doneLabel} onPress={onClose} />;
  if (!doneLabel && isTV) return null;
  return (
    <Touchable
      kind={doneLabel ? 'plain' : 'icon'}
      hitSlop={10}
      radius={radius.pill}
      onPress={onClose}
      accessibilityRole="button"
      accessibilityLabel={doneLabel || 'Close'}
      style={doneLabel ? styles.done : styles.close}
    >
      {doneLabel ? (
        <Text style={styles.doneText}>{doneLabel}</Text>
      ) : (
        <Icon name="xmark" size={iconSize.xs} color={c.text2} weight="bold" />
      )}
    </Touchable>
  );
}

const makeStyles = createStyles(({ c }) => ({
  scrim: { ...StyleSheet.absoluteFill, backgroundColor: c.scrim },
  host: {
    flex: 1,
    pointerEvents: 'box-none',
    ...(isTV
      ? { alignItems: 'center', justifyContent: 'center' }
      : { justifyContent: 'flex-end', paddingHorizontal: spacing.sm }),
  },
  panel: {
    alignSelf: 'center',
    width: '100%',
    maxWidth: sizes.sheetMaxWidth,
    backgroundColor: c.bgGrouped,
    borderRadius: radius.xxl,
    borderWidth: sizes.hairline,
    borderColor: c.separator,
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.lg,
    overflow: 'hidden',
    ...(isTV && { maxWidth: scaled(sizes.sheetMaxWidth), maxHeight: '85%', paddingTop: scaled(spacing.xxl) }),
    ...(isTvModern && { width: u(880), maxWidth: u(880), borderRadius: u(28), paddingTop: u(40) }),
  },
  grabber: {
    width: 36,
    height: 5,
    borderRadius: 3,
    backgroundColor: c.surface3,
    alignSelf: 'center',
    marginTop: 8,
    marginBottom: 4,
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingTop: 8,
    paddingBottom: 12,
    // The titles begin where the rows' texts do.
    paddingLeft: isTvModern ? u(24) : spacing.lg,
    paddingRight: isTvModern ? 0 : 4,
    ...(isTvModern && { marginBottom: u(16), minHeight: u(tvm.size.actionHeight) }),
  },
  art: { borderRadius: radius.sm, overflow: 'hidden' },
  titles: { flex: 1, minWidth: 0, gap: 2 },
  title: {
    color: c.text,
    ...(isTvModern
      ? { ...tvFont(tvm.type.body), fontSize: u(36), lineHeight: u(44), fontWeight: '700' }
      : font(type.headline)),
  },
  subtitle: { ...font(type.subheadline), color: c.text2 },
  done: {
    minHeight: scaled(30),
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    borderRadius: radius.pill,
    backgroundColor: c.surface3,
  },
  doneText: { ...font(type.subheadline), fontWeight: '600', color: c.text },
  close: {
    width: scaled(30),
    height: scaled(30),
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: c.surface3,
  },
}));
