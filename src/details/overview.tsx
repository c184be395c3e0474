import { type ReactNode, useState } from 'react';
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
  const [lines, setLines] = useState(0);
  const own = [styles.text, centered && styles.centered];
  const script = scriptStyle(text, StyleSheet.flatten(own), true);
  const lineHeight = (script?.lineHeight ?? styles.text.lineHeight) * fontScale;
  return (
    <Touchable
      radius={6}
      accessibilityRole="button"
      accessibilityLabel={text}
      accessibilityHint={expanded ? 'Shows less' : 'Shows the full text'}
      onPress={() => setExpanded(!expanded)}
    >
      <Text numberOfLines={expanded ? undefined : LINES} style={[own, script, { color: c.text2 }]}>
        {text}
      </Text>
      {lines > LINES && (
        <Text style={[own, styles.more, { color: c.accent }]}>{expanded ? 'Less' : 'More'}</Text>
      )}
      <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.probe}>
        <Text
          onLayout={({ nativeEvent }) => setLines(Math.round(nativeEvent.layout.height / lineHeight))}
          style={[own, script]}
        >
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
  centered: { textAlign: 'center' },
  /** Tells how long the whole text is. */
  probe: { position: 'absolute', top: 0, left: 0, right: 0, height: 0, overflow: 'hidden', opacity: 0 },
  more: { fontWeight: '600', marginTop: 2 },
});
