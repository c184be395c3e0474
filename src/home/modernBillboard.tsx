import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, Text, View } from 'react-native';
import Animated from 'react-native-reanimated';
import { TvFacts } from '@/browse/tvFacts';
import type { Size } from '@/theme/layout';
import { scriptStyle, withAlpha } from '@/theme/text';
import { dark } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { billboardEyebrow, billboardFacts } from './billboardFacts';
import { type BillboardLayoutProps, BillboardTitle } from './billboardParts';

export const modernBillboardHeight = (windowHeight: number): number =>
  Math.round(windowHeight * tvm.size.billboardFactor);

/** Deeper than the billboard: the first rows lie over the picture. */
export const modernArtBox = (width: number, windowHeight: number): Size => ({
  width,
  height: Math.round(windowHeight * tvm.size.billboardArtFactor),
});

/** The picture to ask for, in device pixels: never more than full HD. */
export function modernArtRequest(box: Size, density: number, lite: boolean): Size {
  const [width, height] = [box.width * density, box.height * density];
  const most = lite ? { width: 1280, height: 720 } : { width: 1920, height: 1080 };
  const scale = Math.min(1, most.width / width, most.height / height);
  return { width: Math.round(width * scale), height: Math.round(height * scale) };
}

const SIDE_SCRIM = u(1306);
const DOWN_SCRIM_TOP = u(324);
const across = [withAlpha(dark.bg, 0.94), withAlpha(dark.bg, 0.7), withAlpha(dark.bg, 0)] as const;
const down = [withAlpha(dark.bg, 0), withAlpha(dark.bg, 0.85), dark.bg] as const;

/** The picture runs the whole width behind the menu, the text stands in large type at its left. */
export function ModernBillboard({ item, height, art, artBox, fade }: BillboardLayoutProps) {
  const eyebrow = billboardEyebrow(item);
  const overview = item.Overview ?? '';
  return (
    <View accessibilityLiveRegion="polite" style={{ height }}>
      <View style={[styles.art, artBox]}>
        {art}
        <LinearGradient
          colors={across}
          locations={[0, 0.45, 1]}
          start={{ x: 0, y: 0.5 }}
          end={{ x: 1, y: 0.5 }}
          style={[styles.scrim, { width: Math.min(SIDE_SCRIM, artBox.width), bottom: 0 }]}
        />
        {artBox.height > DOWN_SCRIM_TOP && (
          <LinearGradient
            colors={down}
            locations={[0, 0.7, 1]}
            style={[styles.scrim, { top: DOWN_SCRIM_TOP, right: 0, bottom: 0 }]}
          />
        )}
      </View>
      <Animated.View style={[styles.text, fade]}>
        {eyebrow && (
          <Text numberOfLines={1} style={styles.eyebrow}>
            {eyebrow}
          </Text>
        )}
        <BillboardTitle item={item} />
        <TvFacts {...billboardFacts(item)} style={styles.facts} />
        <Text numberOfLines={2} style={[styles.overview, scriptStyle(overview, styles.overview, true)]}>
          {overview}
        </Text>
      </Animated.View>
    </View>
  );
}

const body = tvFont(tvm.type.body);

const styles = StyleSheet.create({
  art: { position: 'absolute', top: 0, left: 0 },
  scrim: { position: 'absolute', top: 0, left: 0 },
  text: {
    position: 'absolute',
    left: u(tvm.size.rail + tvm.size.gutter),
    bottom: u(2),
    width: u(tvm.size.heroTextWidth),
  },
  eyebrow: {
    ...tvFont(tvm.type.eyebrow),
    color: dark.accent,
    textTransform: 'uppercase',
    marginBottom: u(10),
  },
  facts: { color: tvm.color.onArt, marginTop: u(14) },
  overview: {
    ...body,
    color: tvm.color.onArt,
    marginTop: u(14),
    maxWidth: u(820),
    height: 2 * (body.lineHeight ?? 0),
  },
});
