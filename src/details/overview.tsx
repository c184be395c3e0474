import { useState } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { type } from '@/theme/tokens';
import { Touchable } from '@/ui/touchable';

const LINES = 3;

/** A description, cut short until it is pressed. */
export function Overview({ text, centered = false }: { text: string; centered?: boolean }) {
  const { c } = useTheme();
  const { fontScale } = useWindowDimensions();
  const [expanded, setExpanded] = useState(false);
  const [expandable, setExpandable] = useState(false);
  const own = [styles.text, centered && styles.centered];
  const script = scriptStyle(text, StyleSheet.flatten(own), true);
  const lineHeight = script?.lineHeight ?? styles.text.lineHeight;
  return (
    <Touchable
      radius={6}
      accessibilityRole="button"
      accessibilityLabel={text}
      accessibilityHint={expanded ? 'Shows less' : 'Shows the full text'}
      onPress={() => setExpanded(!expanded)}
    >
      <Text
        numberOfLines={expanded ? undefined : LINES}
        // Only Android tells the lines themselves.
        onLayout={({ nativeEvent: { layout } }) => {
          if (!expanded && Math.round(layout.height / (lineHeight * fontScale)) >= LINES) setExpandable(true);
        }}
        style={[own, script, { color: c.text2 }]}
      >
        {text}
      </Text>
      {expandable && (
        <Text style={[own, styles.more, { color: c.accent }]}>{expanded ? 'Less' : 'More'}</Text>
      )}
    </Touchable>
  );
}

/** Keeps the room of a description that is still on its way. */
export function OverviewRoom() {
  const { fontScale } = useWindowDimensions();
  return <View style={{ height: (LINES + 1) * styles.text.lineHeight * fontScale + 2 }} />;
}

const text = font(type.subheadline);
const styles = StyleSheet.create({
  text: { ...text, lineHeight: scaled(type.subheadline.lineHeight) },
  centered: { textAlign: 'center' },
  more: { fontWeight: '600', marginTop: 2 },
});
