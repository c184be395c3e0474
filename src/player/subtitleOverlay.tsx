import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useWindowFrame } from '@/theme/layout';
import { TYPE_SCALE } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import {
  type SubtitleAppearance,
  subtitleBottom,
  subtitleLineGap,
  subtitleTextStyle,
  useSubtitleAppearance,
} from '@/video/subtitleAppearance';
import { followCues } from './cueClock';

/** The subtitles that the app draws itself. `bottom`: how far above the window's edge they end. */
export function SubtitleOverlay({ bottom }: { bottom: number }) {
  const [lines, setLines] = useState<string[]>([]);
  useEffect(() => followCues(setLines), []);
  const appearance = useSubtitleAppearance();
  const { height } = useWindowFrame();
  if (lines.length === 0) return null;
  return (
    <View
      accessibilityLiveRegion="polite"
      style={[styles.overlay, { bottom: subtitleBottom(appearance, bottom, height) }]}
    >
      <SubtitleLines lines={lines} appearance={appearance} typeScale={TYPE_SCALE} />
    </View>
  );
}

type SubtitleLinesProps = {
  lines: string[];
  appearance: SubtitleAppearance;
  typeScale: number;
  /** Makes a preview smaller or larger than the player would. */
  scale?: number;
};

/** With the system's letters. More would cover the picture; the settings have larger ones. */
const MOST_GROWTH = 1.4;

export function SubtitleLines({ lines, appearance, typeScale, scale = 1 }: SubtitleLinesProps) {
  const text = subtitleTextStyle(appearance, typeScale, scale);
  return (
    <View style={[styles.lines, { gap: subtitleLineGap(typeScale * scale) }]}>
      {lines.map((line, at) => (
        <Text key={`${at}-${line}`} maxFontSizeMultiplier={MOST_GROWTH} style={text}>
          {line}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  overlay: {
    position: 'absolute',
    left: spacing.xxxl,
    right: spacing.xxxl,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  lines: { alignItems: 'center' },
});
