import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { factsLine } from '@/browse/tvFacts';
import { type Size, useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle, withAlpha } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { tv } from '@/theme/tv';
import { classicFacts } from './billboardFacts';
import { type BillboardLayoutProps, BillboardTitle } from './billboardParts';

export const classicBillboardHeight = (windowHeight: number): number =>
  Math.round(windowHeight * tv.billboardFactor);

export function classicArtBox(contentWidth: number): Size {
  const width = Math.round(contentWidth * 0.72);
  return { width, height: Math.round((width * 9) / 16) };
}

/** The picture stands at the right and melts into the page; the text is at its left. */
export function ClassicBillboard({ item, height, art, artBox, fade }: BillboardLayoutProps) {
  const { c } = useTheme();
  const { contentWidth, gutter } = useLayout();
  const styles = useStyles(makeStyles);
  const overview = item.Overview ?? '';
  return (
    <View accessibilityLiveRegion="polite" style={{ height }}>
      <View style={[styles.art, artBox]}>
        {art}
        <LinearGradient
          colors={[c.bg, withAlpha(c.bg, 0.85), withAlpha(c.bg, 0)]}
          locations={[0, 0.36, 1]}
          start={{ x: 0, y: 0.5 }}
          end={{ x: 1, y: 0.5 }}
          style={[styles.scrim, { top: 0, width: Math.round(artBox.width * 0.65) }]}
        />
        <LinearGradient
          colors={[withAlpha(c.bg, 0), withAlpha(c.bg, 0.6), c.bg]}
          locations={[0, 0.35, 0.86]}
          style={[styles.scrim, { top: Math.round(artBox.height * 0.42), right: 0 }]}
        />
      </View>
      <Animated.View style={[styles.text, { left: gutter, width: contentWidth * 0.46 }, fade]}>
        <BillboardTitle item={item} />
        <Facts item={item} />
        <Text numberOfLines={2} style={[styles.overview, scriptStyle(overview, styles.overview)]}>
          {overview}
        </Text>
      </Animated.View>
    </View>
  );
}

function Facts({ item }: { item: BaseItemDto }) {
  const styles = useStyles(makeStyles);
  const { rating, facts } = classicFacts(item);
  if (!rating && !facts.length) return null;
  return (
    <View style={styles.facts}>
      {rating && (
        <View style={styles.badge}>
          <Text style={styles.rating}>{rating}</Text>
        </View>
      )}
      <Text numberOfLines={1} style={styles.fact}>
        {factsLine(facts)}
      </Text>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => {
  const overview = font(type.callout);
  return {
    art: { position: 'absolute', top: 0, right: 0 },
    scrim: { position: 'absolute', left: 0, bottom: 0 },
    text: { position: 'absolute', bottom: 20, gap: scaled(spacing.sm) },
    facts: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.sm) },
    badge: {
      paddingHorizontal: scaled(spacing.xs),
      borderWidth: StyleSheet.hairlineWidth,
      borderColor: c.text2,
      borderRadius: radius.xs,
    },
    rating: { ...font(type.footnote), color: c.text2 },
    fact: { ...font(type.headline, { tabular: true }), color: c.text, flexShrink: 1 },
    overview: { ...overview, color: c.text2, height: 2 * (overview.lineHeight ?? 0) },
  };
});
