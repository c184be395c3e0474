import { type ReactNode, useState } from 'react';
import { type LayoutChangeEvent, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';

const LINES = 3;

/** A description, cut short until it is pressed. */
export function Overview({ text }: { text: string }) {
  const { c } = useTheme();
  const [expanded, setExpanded] = useState(false);
  const [heights, setHeights] = useState({ short: 0, whole: 0 });
  const isLong = heights.whole > heights.short + 1;
  const own = [styles.text, scriptStyle(text, styles.text, true), { color: c.text2 }];
  const measure = (of: keyof typeof heights) => (event: LayoutChangeEvent) => {
    const { height } = event.nativeEvent.layout;
    setHeights((old) => ({ ...old, [of]: height }));
  };
  return (
    <Touchable
      radius={6}
      accessibilityRole={isLong ? 'button' : 'text'}
      accessibilityLabel={text}
      accessibilityHint={isLong ? (expanded ? 'Shows less' : 'Shows the full text') : undefined}
      focusable={isLong}
      onPress={isLong ? () => setExpanded(!expanded) : undefined}
    >
      <Text numberOfLines={expanded ? undefined : LINES} style={own}>
        {text}
      </Text>
      {isLong && (
        <Text style={[styles.text, styles.more, { color: c.accent }]}>{expanded ? 'Less' : 'More'}</Text>
      )}
      <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.probe}>
        <Text numberOfLines={LINES} onLayout={measure('short')} style={own}>
          {text}
        </Text>
        <Text onLayout={measure('whole')} style={own}>
          {text}
        </Text>
      </View>
    </Touchable>
  );
}

/** Keeps the room of a description that is still on its way. */
export function OverviewRoom({ children }: { children?: ReactNode }) {
  const { fontScale } = useWindowDimensions();
  return <View style={{ height: (LINES + 1) * styles.text.lineHeight * fontScale + 2 }}>{children}</View>;
}

const text = font(type.subheadline);
const styles = StyleSheet.create({
  text: { ...text, lineHeight: scaled(type.subheadline.lineHeight) },
  /** Tells how high the text is, cut and whole. */
  probe: { position: 'absolute', top: 0, left: 0, right: 0, height: 0, overflow: 'hidden', opacity: 0 },
  more: { fontWeight: '600', marginTop: 2 },
});
