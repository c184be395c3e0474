import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Image } from 'expo-image';
import { LinearGradient } from 'expo-linear-gradient';
import { useEffect, useState } from 'react';
import { PixelRatio, StyleSheet, View } from 'react-native';
import Animated, {
  FadeIn,
  FadeOut,
  useAnimatedStyle,
  useReducedMotion,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated';
import { useImageServer } from '@/accounts/session';
import { useItem } from '@/api/hooks';
import { useBillboardStore } from '@/browse/billboard';
import { useLite } from '@/settings/lite';
import { type Size, useLayout } from '@/theme/layout';
import { withAlpha } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { motion } from '@/theme/tokens';
import { tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { imageSource, type RemoteImage, resolveImage } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';
import { ClassicBillboard, classicArtBox, classicBillboardHeight } from './classicBillboard';
import { useHeroItem } from './homeHero';
import { ModernBillboard, modernArtBox, modernArtRequest, modernBillboardHeight } from './modernBillboard';
import { BillboardPreview } from './trailerPreview';

const billboardHeight = isTvModern ? modernBillboardHeight : classicBillboardHeight;
const Layout = isTvModern ? ModernBillboard : ClassicBillboard;

/** The top of a TV's Home: what the focus rests on, in full size. */
export function Billboard() {
  const hero = useHeroItem();
  const chosen = useBillboardStore(({ item }) => item) ?? hero;
  const { data: item = chosen } = useItem(chosen?.Id, chosen ?? undefined);
  const { width, height: windowHeight, contentWidth } = useLayout();
  const fade = useTextFade(item?.Id);
  const height = billboardHeight(windowHeight);
  if (!item) return <View style={{ height }} />;
  const artBox = isTvModern ? modernArtBox(width, windowHeight) : classicArtBox(contentWidth);
  const art = (
    <>
      <View style={artBox}>
        <Picture item={item} box={artBox} />
      </View>
      <BillboardPreview item={item} />
    </>
  );
  return <Layout item={item} height={height} art={art} artBox={artBox} fade={fade} />;
}

/** Every new item's text fades in. */
function useTextFade(itemId: string | undefined) {
  const isStill = useReducedMotion();
  const opacity = useSharedValue(1);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it starts anew with each item
  useEffect(() => {
    if (isStill) return;
    opacity.set(0);
    opacity.set(withTiming(1, { duration: motion.duration.base }));
  }, [itemId, isStill, opacity]);
  return useAnimatedStyle(() => ({ opacity: opacity.get() }));
}

function classicArtRequest(box: Size, density: number, lite: boolean): Size {
  const scale = lite ? 1 : Math.min(density, 1.5);
  return { width: Math.round(box.width * scale), height: Math.round(box.height * scale) };
}

/** A poster in place of a missing wide picture: cut to the box it would show nobody's face. */
function posterWidth(item: BaseItemDto, { source }: RemoteImage, height: number): number | null {
  const ratio = item.PrimaryImageAspectRatio ?? 2 / 3;
  const isPoster = source === 'SeriesPrimary' || (source === 'Primary' && ratio <= 1.2);
  return isPoster && item.Type !== 'Episode' ? Math.round(height * ratio) : null;
}

function Picture({ item, box }: { item: BaseItemDto; box: Size }) {
  const { c } = useTheme();
  const server = useImageServer();
  const lite = useLite();
  const [failed, setFailed] = useState<string | null>(null);
  const request = isTvModern ? modernArtRequest : classicArtRequest;
  const picture = resolveImage(item, 'backdrop', request(box, PixelRatio.get(), lite), server);
  // When the title is back, its picture is tried again.
  if (failed && !(picture.kind === 'remote' && picture.uri === failed)) setFailed(null);
  if (picture.kind !== 'remote' || picture.crop || picture.uri === failed)
    return (
      <ItemImage
        item={item}
        variant="backdrop"
        width={box.width}
        aspectRatio={isTvModern ? box.width / box.height : 16 / 9}
        rounded={0}
        hideArtTitle
        hairline={false}
      />
    );
  const poster = posterWidth(item, picture, box.height);
  const transition = isTvModern ? tvm.motion.backdrop : motion.duration.base;
  return (
    // A poster comes and goes with its soft edge.
    <Animated.View
      key={poster ? 'poster' : 'wide'}
      entering={FadeIn.duration(transition)}
      exiting={FadeOut.duration(transition)}
      style={StyleSheet.absoluteFill}
    >
      <Image
        source={imageSource(picture.uri, server)}
        style={box}
        contentFit={poster ? 'contain' : 'cover'}
        contentPosition={poster ? 'right top' : 'top'}
        transition={transition}
        cachePolicy="memory-disk"
        priority="high"
        decodeFormat={lite ? 'rgb' : 'argb'}
        onError={() => setFailed(picture.uri)}
        accessible={false}
      />
      {!!poster && (
        <LinearGradient
          colors={[c.bg, withAlpha(c.bg, 0)]}
          start={{ x: 0, y: 0.5 }}
          end={{ x: 0.5, y: 0.5 }}
          style={[styles.posterEdge, { width: poster }]}
        />
      )}
    </Animated.View>
  );
}

const styles = StyleSheet.create({ posterEdge: { position: 'absolute', top: 0, bottom: 0, right: 0 } });
