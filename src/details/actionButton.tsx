import { StyleSheet, Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { type PopInOptions, turnedOn, useDownloadArrival, usePopIn } from '@/browse/popIn';
import { ProgressRing } from '@/browse/progressRing';
import { haptic } from '@/platform/haptics';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, mediaColors, sizes, type } from '@/theme/tokens';
import { tv } from '@/theme/tv';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';
import type { HeroAction } from './heroLayout';

const POP: PopInOptions = { from: 0.8, spring: { duration: 300, dampingRatio: 1 }, fade: false };
const FOCUS = isTV ? { width: tv.focusRingWidth, gap: tv.focusRingGap } : { width: 2, gap: 2 };
const CIRCLE = scaled(sizes.iconButton);
/** With a label no longer than this. */
export const ROUND_ACTION_WIDTH = scaled(56);

/** How far its label grows with the system's letters. */
export const LABEL_GROWTH = 1.5;

type RoundActionProps = Omit<HeroAction, 'key' | 'spare'> & {
  /** On a TV the page's focus begins here. */
  firstFocus?: boolean;
};

/** A round button with its name beneath. */
export function RoundAction({
  icon,
  label,
  a11y = label,
  onPress,
  active,
  tint,
  ring,
  download = 'none',
  firstFocus,
}: RoundActionProps) {
  const { c } = useTheme();
  const arrival = useDownloadArrival(undefined, download);
  const pop = usePopIn(active, turnedOn, POP);
  return (
    <Touchable
      ring={false}
      firstFocus={firstFocus}
      accessibilityRole="button"
      accessibilityLabel={a11y}
      accessibilityState={active === undefined ? undefined : { selected: active }}
      onPress={() => {
        if (active === false && !isTV) haptic('light');
        onPress();
      }}
      style={styles.column}
    >
      {({ pressed, hovered, focused }) => (
        <>
          <View
            style={[
              styles.circle,
              { backgroundColor: pressed || hovered ? c.surface3 : c.surface2 },
              isTV && focused && styles.grown,
            ]}
          >
            <Animated.View style={arrival}>
              <Animated.View style={pop}>
                <Icon
                  name={icon}
                  size={scaled(iconSize.sm)}
                  color={tint ?? (active ? c.accent : c.text)}
                  weight="semibold"
                />
              </Animated.View>
            </Animated.View>
            {ring !== undefined && (
              <View style={styles.ring}>
                <ProgressRing
                  size={CIRCLE}
                  width={3}
                  progress={ring}
                  color={c.accent}
                  track={mediaColors.transparent}
                />
              </View>
            )}
            {focused && (
              <View style={[styles.focus, { borderColor: isTV ? mediaColors.white : c.focusRing }]} />
            )}
          </View>
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={LABEL_GROWTH}
            style={[styles.label, { color: focused ? c.text : c.text2 }]}
          >
            {label}
          </Text>
        </>
      )}
    </Touchable>
  );
}

const OUT = FOCUS.width + FOCUS.gap;

const styles = StyleSheet.create({
  column: { alignItems: 'center', gap: isTV ? 14 : 6, minWidth: ROUND_ACTION_WIDTH, maxWidth: scaled(104) },
  circle: {
    alignItems: 'center',
    justifyContent: 'center',
    width: CIRCLE,
    height: CIRCLE,
    borderRadius: CIRCLE / 2,
  },
  grown: { transform: [{ scale: tv.focusScale }] },
  ring: { position: 'absolute', top: 0, left: 0 },
  focus: {
    position: 'absolute',
    top: -OUT,
    right: -OUT,
    bottom: -OUT,
    left: -OUT,
    borderWidth: FOCUS.width,
    borderRadius: CIRCLE / 2 + OUT,
    pointerEvents: 'none',
  },
  label: font(type.caption2),
});
