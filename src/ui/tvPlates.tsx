import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import Animated, { interpolateColor, useAnimatedStyle, useReducedMotion } from 'react-native-reanimated';
import { withAlpha } from '@/theme/text';
import { dark, mediaColors, radius } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon, type IconName } from './icon';
import { useFocusMark } from './touchable';

// What the modern TV look draws its focus with; the classic one takes texts and icons from here. Every piece follows the
// mark of the control around it.

const { color, size, type } = tvm;

/** The white plate that comes up behind a focused control. */
export function TvFocusPlate({
  radius = u(size.plateRadius),
  style,
}: {
  radius?: number;
  style?: ViewStyle;
}) {
  const mark = useFocusMark();
  const opacity = useAnimatedStyle(() => ({ opacity: mark.get() }));
  if (!isTvModern) return null;
  return <Animated.View style={[styles.plate, { borderRadius: radius }, style, opacity]} />;
}

type PlateColors = { rest: string; focus?: string };

export function TvPlateText({
  children,
  style,
  rest,
  focus = color.plateText,
}: PlateColors & { children: ReactNode; style?: StyleProp<TextStyle> }) {
  const mark = useFocusMark();
  const blend = useAnimatedStyle(() => ({ color: interpolateColor(mark.get(), [0, 1], [rest, focus]) }));
  return (
    <Animated.Text numberOfLines={1} style={[style, blend]}>
      {children}
    </Animated.Text>
  );
}

export function PlateIcon({
  name,
  size,
  rest,
  focus = color.plateText,
}: PlateColors & { name: IconName; size: number }) {
  const mark = useFocusMark();
  const restOpacity = useAnimatedStyle(() => ({ opacity: 1 - mark.get() }));
  const focusOpacity = useAnimatedStyle(() => ({ opacity: mark.get() }));
  return (
    <View style={{ width: size, height: size }}>
      <Animated.View style={restOpacity}>
        <Icon name={name} size={size} color={rest} weight="semibold" />
      </Animated.View>
      <Animated.View style={[styles.over, focusOpacity]}>
        <Icon name={name} size={size} color={focus} weight="semibold" />
      </Animated.View>
    </View>
  );
}

/** A focused action grows a little. */
export function useActionScale() {
  const mark = useFocusMark();
  const growth = useReducedMotion() ? 0 : size.actionFocusScale - 1;
  return useAnimatedStyle(() => ({ transform: [{ scale: 1 + growth * mark.get() }] }));
}

/** The box of an action: an accent plate when it is the primary one, else bare until it has the focus. */
export function TvActionBox({
  primary,
  style,
  children,
}: {
  primary: boolean;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}) {
  const mark = useFocusMark();
  const scaling = useActionScale();
  const fill = useAnimatedStyle(() => ({
    backgroundColor: interpolateColor(mark.get(), [0, 1], [dark.accent, color.plate]),
  }));
  return (
    <Animated.View style={[styles.action, primary ? [styles.primary, fill] : styles.bare, scaling, style]}>
      {!primary && <TvFocusPlate />}
      {children}
    </Animated.View>
  );
}

export function TvActionBody({
  variant = 'text',
  label,
  icon,
  progress = null,
  active = false,
  rest = dark.text,
}: {
  variant?: 'primary' | 'text';
  label: string;
  icon?: IconName;
  /** How much of it was seen, from 0 to 1. */
  progress?: number | null;
  active?: boolean;
  /** Colour without the focus. */
  rest?: string;
}) {
  const primary = variant === 'primary';
  const color = primary ? dark.onAccent : rest;
  return (
    <TvActionBox primary={primary}>
      {icon && <PlateIcon name={icon} size={u(size.actionIcon)} rest={color} />}
      <View>
        <TvPlateText style={[actionFont, (primary || active) && styles.bold]} rest={color}>
          {label}
        </TvPlateText>
        {progress !== null && <ResumeBar progress={progress} onAccent={primary} />}
      </View>
    </TvActionBox>
  );
}

/** Any progress shows. */
export const barWidth = (progress: number) => `${Math.max(3, Math.round(progress * 100))}%` as const;

/** Hangs under an action's label. On the accent plate it is dark, and turns orange with the plate's white. */
function ResumeBar({ progress, onAccent }: { progress: number; onAccent: boolean }) {
  const mark = useFocusMark();
  const track = useAnimatedStyle(() => ({
    backgroundColor: onAccent
      ? interpolateColor(mark.get(), [0, 1], [DIM_ON_ACCENT, mediaColors.tvTrack])
      : mediaColors.tvTrack,
  }));
  const fill = useAnimatedStyle(() => ({
    backgroundColor: onAccent
      ? interpolateColor(mark.get(), [0, 1], [dark.onAccent, dark.accent])
      : dark.accent,
  }));
  return (
    <Animated.View style={[styles.bar, track]}>
      <Animated.View style={[{ height: '100%', width: barWidth(progress) }, fill]} />
    </Animated.View>
  );
}

const DIM_ON_ACCENT = withAlpha(dark.onAccent, 0.3);

export const actionFont = tvFont(type.action);

const styles = StyleSheet.create({
  plate: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    pointerEvents: 'none',
    backgroundColor: color.plate,
  },
  over: { position: 'absolute', top: 0, left: 0 },
  action: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: u(14),
    height: u(size.actionHeight),
    borderRadius: u(size.plateRadius),
  },
  primary: { paddingHorizontal: u(size.primaryPadX) },
  bare: { paddingHorizontal: u(size.actionPadX) },
  bold: { fontWeight: '700' },
  bar: {
    position: 'absolute',
    left: 0,
    right: 0,
    top: '100%',
    marginTop: u(4),
    height: u(4),
    borderRadius: radius.pill,
    overflow: 'hidden',
  },
});
