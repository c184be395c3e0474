import { StyleSheet, View } from 'react-native';
import Animated, { interpolateColor, useAnimatedStyle } from 'react-native-reanimated';
import { font, scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, spacing, type } from '@/theme/tokens';
import { tv } from '@/theme/tv';
import type { IconName } from './icon';
import { useFocusMark } from './touchable';
import { barWidth, PlateIcon, TvPlateText } from './tvPlates';

// The bodies of the classic look's buttons: translucent at rest, white with the focus.

const REST = mediaColors.tvButtonRest;
const CLEAR = mediaColors.tvButtonClear;
const INK = { rest: mediaColors.white, focus: mediaColors.tvButtonFocusText };

function useFill(rest: string) {
  const mark = useFocusMark();
  return useAnimatedStyle(() => ({
    backgroundColor: interpolateColor(mark.get(), [0, 1], [rest, mediaColors.white]),
    transform: [{ scale: 1 + (tv.focusScale - 1) * mark.get() }],
  }));
}

export function ClassicButtonBody({
  label,
  icon,
  progress = null,
  off = false,
}: {
  label: string;
  icon?: IconName;
  progress?: number | null;
  off?: boolean;
}) {
  const { c } = useTheme();
  const fill = useFill(REST);
  const ink = off ? { ...INK, rest: c.text2 } : INK;
  const title = (
    <>
      {icon && <PlateIcon name={icon} size={scaled(iconSize.sm)} {...ink} />}
      <TvPlateText style={font(type.headline)} {...ink}>
        {label}
      </TvPlateText>
    </>
  );
  if (progress === null) return <Animated.View style={[styles.bar, fill]}>{title}</Animated.View>;
  return (
    <Animated.View style={[styles.bar, styles.tall, fill]}>
      <View style={styles.column}>
        <View style={styles.title}>{title}</View>
        <View style={styles.track}>
          <View style={{ height: '100%', width: barWidth(progress), backgroundColor: c.accent }} />
        </View>
      </View>
    </Animated.View>
  );
}

export function ClassicIconButtonBody({
  icon,
  size,
  active,
  plain = false,
}: {
  icon: IconName;
  size: number;
  active?: boolean;
  plain?: boolean;
}) {
  const fill = useFill(plain ? CLEAR : REST);
  const diameter = scaled(size);
  const circle = { width: diameter, height: diameter, borderRadius: diameter / 2 };
  return (
    <View>
      <Animated.View style={[styles.circle, circle, fill]}>
        <PlateIcon name={icon} size={Math.round(diameter * 0.46)} {...INK} />
      </Animated.View>
      {active && <View style={styles.dot} />}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: scaled(18),
    height: scaled(40),
    borderRadius: radius.sm,
  },
  tall: { height: scaled(52) },
  column: { gap: scaled(6) },
  title: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  track: { height: 4, borderRadius: 2, backgroundColor: mediaColors.tvTrack, overflow: 'hidden' },
  circle: { alignItems: 'center', justifyContent: 'center' },
  // Hangs below, so that buttons with and without it stand on one line.
  dot: {
    position: 'absolute',
    top: '100%',
    marginTop: scaled(4),
    alignSelf: 'center',
    width: 5,
    height: 5,
    borderRadius: 3,
    backgroundColor: mediaColors.white,
  },
});
