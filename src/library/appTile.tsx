import { Image } from 'expo-image';
import { LinearGradient } from 'expo-linear-gradient';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { TileCaption, TileFocusFill, TvArtRing, tvTileRadius } from '@/browse/tvCaption';
import type { TilePlace } from '@/registry/faces';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { mediaColors, motion, radius, sizes, type } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Touchable } from '@/ui/touchable';

type AppTileProps = TilePlace & {
  title: string;
  sub?: string | null;
  accessibilityLabel: string;
  icon: string;
  iconColor: string;
  /** One colour, or two for a gradient. */
  fill: string | readonly [string, string];
  /** Covers the icon. */
  image?: string;
  badge?: { text: string; side: 'left' | 'right' } | null;
  onPress(): void;
};

/** A tile among the libraries that leads to a place of the app's own. */
export function AppTile({
  width,
  preferredFocus,
  title,
  sub,
  accessibilityLabel,
  icon,
  iconColor,
  fill,
  image,
  badge,
  onPress,
}: AppTileProps) {
  const [failed, setFailed] = useState<string | null>(null);
  const height = (width * 9) / 16;
  const corner = tvTileRadius(radius.md);
  const art = [styles.art, { width, height, borderRadius: corner }];
  const inside = (
    <>
      <Icon name={icon} size={Math.round(width * 0.2)} color={iconColor} />
      {image && image !== failed && (
        <Image
          source={{ uri: image }}
          style={StyleSheet.absoluteFill}
          contentFit="cover"
          transition={motion.reducedMotion.fade}
          onError={() => setFailed(image)}
          accessible={false}
        />
      )}
      {badge && (
        <View style={[styles.badge, { [badge.side]: sizes.badgeInset }]}>
          <Text style={styles.badgeText}>{badge.text}</Text>
        </View>
      )}
    </>
  );
  return (
    <Touchable
      kind="tile"
      radius={corner}
      ring={!isTV}
      firstFocus={preferredFocus}
      accessibilityRole="button"
      accessibilityLabel={accessibilityLabel}
      onPress={onPress}
      style={{ width }}
    >
      <TileFocusFill artHeight={height} radius={radius.md} />
      <TvArtRing radius={corner} artHeight={height} />
      {typeof fill === 'string' ? (
        <View style={[art, { backgroundColor: fill }]}>{inside}</View>
      ) : (
        <LinearGradient colors={fill} start={{ x: 0, y: 0 }} end={{ x: 1, y: 1 }} style={art}>
          {inside}
        </LinearGradient>
      )}
      <TileCaption title={title} sub={sub} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  art: { alignItems: 'center', justifyContent: 'center', overflow: 'hidden' },
  badge: {
    position: 'absolute',
    top: sizes.badgeInset,
    height: scaled(sizes.badge),
    minWidth: scaled(sizes.badge),
    paddingHorizontal: sizes.badgeInset,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: mediaColors.badgeFill,
  },
  badgeText: { ...font(type.caption1, { tabular: true }), color: mediaColors.white },
});
