import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Image } from 'expo-image';
import { LinearGradient } from 'expo-linear-gradient';
import { useState } from 'react';
import { PixelRatio, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import Animated, { type AnimatedStyle } from 'react-native-reanimated';
import { useImageServer } from '@/accounts/session';
import { useLayout } from '@/theme/layout';
import { fadeTo, font, scaled, scriptStyle, TITLE_GROWTH } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { mediaColors, sizes, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isDarkLogo } from '@/ui/darkLogo';
import { buildImageUrl, imageSource } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';

/** The wide picture at the top of a phone's or tablet's page, fading into the page below. */
export function Hero({
  item,
  height,
  style,
}: {
  item: BaseItemDto;
  height: number;
  style: StyleProp<AnimatedStyle<ViewStyle>>;
}) {
  const theme = useTheme();
  const { contentWidth } = useLayout();
  return (
    <View style={[styles.hero, { height }]}>
      <Animated.View style={[StyleSheet.absoluteFill, style]}>
        <ItemImage
          item={item}
          variant="backdrop"
          width={contentWidth}
          aspectRatio={contentWidth / height}
          rounded={0}
          hideArtTitle
          hairline={false}
        />
      </Animated.View>
      <LinearGradient colors={fadeTo(theme.c)} locations={[0, 0.45, 1]} style={StyleSheet.absoluteFill} />
      <LinearGradient
        colors={[mediaColors.heroTopScrim, 'rgba(0,0,0,0)']}
        style={[styles.topScrim, { height: height * 0.22 }]}
      />
    </View>
  );
}

const PART_OF_A_SHOW: (string | undefined)[] = ['Season', 'Episode'];

/** A season's or episode's page says which one it is; the show's logo would not. */
function logoOf(item: BaseItemDto): { itemId: string; tag: string } | null {
  const own = item.ImageTags?.Logo;
  if (own) return { itemId: item.Id ?? '', tag: own };
  const { ParentLogoItemId: itemId, ParentLogoImageTag: tag } = item;
  return itemId && tag && !PART_OF_A_SHOW.includes(item.Type) ? { itemId, tag } : null;
}

/** How much room a logo takes; a page keeps it free, so that nothing moves when the logo comes. */
export const titleRoom = (modern: boolean): { width: number; height: number } =>
  modern
    ? { width: u(600), height: u(220) }
    : { width: scaled(sizes.logoMaxWidth), height: scaled(sizes.logoMaxHeight) };

/** A longer name is set smaller, so that all of it can be read. */
const LONG_NAME = 40;

type TitleProps = {
  item: BaseItemDto;
  centered?: boolean;
  /** The page has a large picture, on which a logo can stand. */
  big?: boolean;
  /** The modern TV look. */
  modern?: boolean;
};

/** The item's logo once it has loaded; until then, and without one, its name. Logos are made for dark pages. */
export function Title({ item, centered = false, big = false, modern = false }: TitleProps) {
  const { c, scheme } = useTheme();
  const server = useImageServer();
  const [state, setState] = useState<'loading' | 'loaded' | 'failed'>('loading');
  const name = item.Name ?? '';
  const drawn = scheme === 'dark' ? logoOf(item) : null;
  const logo = drawn && !isDarkLogo(item, drawn.tag) ? drawn : null;
  const room = titleRoom(modern);
  const uri =
    logo && server && big && state !== 'failed'
      ? buildImageUrl(server, {
          ...logo,
          type: 'Logo',
          width: PixelRatio.getPixelSizeForLayoutSize(room.width),
        })
      : null;
  const picture = uri !== null && (
    <Image
      source={imageSource(uri, server)}
      style={styles.fill}
      contentFit="contain"
      contentPosition={centered ? 'center' : 'left'}
      accessible={false}
      onLoad={() => setState('loaded')}
      onError={() => setState('failed')}
    />
  );
  if (picture && state === 'loaded')
    return (
      <View
        accessible
        accessibilityRole="header"
        accessibilityLabel={name}
        style={[room, centered && styles.centre]}
      >
        {picture}
      </View>
    );
  const isLong = name.length > LONG_NAME;
  const size = big ? (modern ? styles.modern : styles.big) : styles.plain;
  const smaller = isLong && big && (modern ? styles.modernLong : styles.bigLong);
  const text = [size, smaller, centered && styles.centeredText];
  return (
    <View>
      <Text
        accessibilityRole="header"
        maxFontSizeMultiplier={big ? TITLE_GROWTH : undefined}
        numberOfLines={(modern ? 2 : 3) + (isLong ? 1 : 0)}
        style={[text, scriptStyle(name, StyleSheet.flatten(text), !centered), { color: c.text }]}
      >
        {name}
      </Text>
      {picture && (
        <View aria-hidden importantForAccessibility="no-hide-descendants" style={[styles.probe, room]}>
          {picture}
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  hero: { width: '100%', overflow: 'hidden' },
  topScrim: { position: 'absolute', top: 0, left: 0, right: 0 },
  fill: { width: '100%', height: '100%' },
  centre: { alignSelf: 'center' },
  modern: tvFont(tvm.type.hero),
  modernLong: tvFont(tvm.type.pageTitle),
  big: font(type.display),
  bigLong: font(type.title1),
  plain: font(type.title2),
  centeredText: { textAlign: 'center' },
  probe: { position: 'absolute', top: 0, left: 0, opacity: 0, pointerEvents: 'none' },
});
