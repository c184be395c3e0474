import { StyleSheet, Text, View } from 'react-native';
import { isTV } from '@/theme/flags';
import { titleLines, useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';

export type RowHeaderProps = {
  title: string;
  /** Opens the whole list. On a TV the arrow only tells that there is one. */
  onSeeAll?(): void;
  /** Counts only in the modern TV look. */
  gapBelow?: number;
};

/** The room between a header and its tiles in the modern TV look. */
export const MODERN_HEADER_GAP = u(24);

/** The tiles begin right below. */
const REACH = { top: 16, bottom: 4, left: 10, right: 10 };

/** The title line of a row. */
export function RowHeader({ title, onSeeAll, gapBelow = MODERN_HEADER_GAP }: RowHeaderProps) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  const line = (
    <>
      <Text
        accessibilityRole="header"
        numberOfLines={titleLines()}
        style={[styles.title, scriptStyle(title, styles.title), { color: c.text }]}
      >
        {title}
      </Text>
      {onSeeAll && <Icon name="chevron.right" size={scaled(iconSize.sm)} color={c.text3} weight="semibold" />}
    </>
  );
  const marginBottom = isTvModern ? gapBelow : sizes.sectionHeaderGap;
  return (
    <View style={[styles.line, { marginHorizontal: gutter, marginBottom }]}>
      {onSeeAll && !isTV ? (
        <Touchable
          radius={radius.sm}
          hitSlop={REACH}
          accessibilityRole="button"
          accessibilityLabel={title}
          accessibilityHint="Opens the full list"
          onPress={onSeeAll}
          containerStyle={styles.button}
          style={styles.line}
        >
          {line}
        </Touchable>
      ) : (
        line
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  button: { flexShrink: 1 },
  title: {
    ...(isTvModern
      ? tvFont(tvm.type.rowTitle)
      : isTV
        ? { ...font(type.headline), fontWeight: '700' }
        : font(type.title3)),
    flexShrink: 1,
  },
});
