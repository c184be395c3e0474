import { StyleSheet, Text, View } from 'react-native';
import { font, scaled } from '@/theme/text';
import { mediaColors, radius, sizes, type } from '@/theme/tokens';
import { formatClockSeconds } from '@/ui/format';

const INSET = scaled(sizes.badgeInset);
const OVER_BAR = scaled(sizes.progressInset + sizes.progress) + 4;

/** A length at the corner of a picture. */
export function LengthPill({
  seconds,
  aboveProgress = false,
}: {
  seconds: number | null | undefined;
  /** Clear of the bar that shows how much was seen. */
  aboveProgress?: boolean;
}) {
  const text = formatClockSeconds(seconds);
  if (!text) return null;
  return (
    <View aria-hidden style={[styles.pill, { bottom: aboveProgress ? OVER_BAR : INSET }]}>
      <Text numberOfLines={1} style={styles.text}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pill: {
    position: 'absolute',
    right: INSET,
    paddingHorizontal: scaled(5),
    paddingVertical: scaled(2),
    borderRadius: radius.xs,
    backgroundColor: mediaColors.badgeFill,
    pointerEvents: 'none',
  },
  text: { ...font(type.caption2, { tabular: true }), fontWeight: '600', color: mediaColors.white },
});
