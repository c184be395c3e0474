import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Image } from 'expo-image';
import { memo, useState } from 'react';
import { PixelRatio, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { useImageServer } from '@/accounts/session';
import { useLocalImage, useMemberImage } from '@/downloads/hooks';
import { useOnlineStore } from '@/net/reachability';
import { useLite } from '@/settings/lite';
import { isTV } from '@/theme/flags';
import { useTheme } from '@/theme/theme';
import { motion, radius } from '@/theme/tokens';
import { ArtOutline } from './artOutline';
import { GeneratedArtView } from './artView';
import {
  generatedImage,
  type ImageVariant,
  imageSource,
  type ResolvedImage,
  resolveImage,
} from './imageRules';

export type ItemImageProps = {
  item: BaseItemDto;
  variant: ImageVariant;
  width: number;
  /** Asks the server for another width than the drawn one, so that the picture stays while the size changes. */
  requestWidth?: number;
  aspectRatio: number;
  rounded?: number;
  hideArtTitle?: boolean;
  style?: StyleProp<ViewStyle>;
  circle?: boolean;
  hairline?: boolean;
};

const WIDE: readonly ImageVariant[] = ['backdrop', 'landscape'];

type OnlineState = ReturnType<typeof useOnlineStore.getState>;

/** Grows whenever the connection is lost or comes back: what failed before is then worth another try. */
const spellOf = ({ offlineCount, reachable }: OnlineState) =>
  2 * offlineCount - (reachable === false ? 1 : 0);

/** The picture saved with a download, else the server's, else one made of the item's name. */
export function usePicture({
  item,
  variant,
  width,
  requestWidth = width,
  aspectRatio,
}: Pick<ItemImageProps, 'item' | 'variant' | 'width' | 'requestWidth' | 'aspectRatio'>) {
  const server = useImageServer();
  const saved = useLocalImage(item.Id, variant);
  const poster = useLocalImage(WIDE.includes(variant) ? item.Id : null, 'poster');
  const [failed, setFailed] = useState<{ uris: string[]; spell: number } | null>(null);
  const spell = useOnlineStore((state) => (failed ? spellOf(state) : 0));

  const pixels = PixelRatio.getPixelSizeForLayoutSize(requestWidth);
  const found = resolveImage(item, variant, { width: pixels, height: pixels / aspectRatio }, server);
  const member = useMemberImage(failed || found.kind === 'generated' ? item.Id : null, variant);
  const blurhash = found.kind === 'remote' ? found.blurhash : undefined;
  // Of a show only the poster is saved: in a wide place it waits until the server can't be reached.
  const standsIn = !!saved && saved === poster && found.kind === 'remote' && !/Primary$/.test(found.source);
  const waits = useOnlineStore(({ reachable }) => standsIn && reachable !== false);
  const local = (uri: string | null): ResolvedImage[] =>
    uri ? [{ kind: 'remote', source: 'Download', uri, blurhash }] : [];
  const broken = failed?.spell === spell ? failed.uris : [];
  const own = waits ? [found, ...local(saved)] : [...local(saved), found];
  const picture = [...own, ...local(member)].find((it) => it.kind === 'remote' && !broken.includes(it.uri));
  const onError = (uri: string) =>
    setFailed({ uris: [...broken, uri], spell: spellOf(useOnlineStore.getState()) });
  return { picture: picture ?? (found.kind === 'remote' ? generatedImage(item) : found), server, onError };
}

// Lists scroll by hundreds of these: a tile that is drawn again must not draw its picture again.
export const ItemImage = memo(function ItemImage(props: ItemImageProps) {
  const { item, variant, width, aspectRatio, circle = false, hairline = true } = props;
  const { c } = useTheme();
  const lite = useLite();
  const { picture, server, onError } = usePicture(props);

  const height = width / aspectRatio;
  const borderRadius = circle ? width / 2 : (props.rounded ?? radius.md);
  const { columns, rows } = (picture.kind === 'remote' && picture.crop) || { columns: 1, rows: 1 };
  return (
    <View style={[styles.box, { width, height, borderRadius, backgroundColor: c.surface2 }, props.style]}>
      {picture.kind === 'generated' ? (
        <GeneratedArtView
          art={picture}
          width={width}
          height={height}
          circle={circle}
          showTitle={!props.hideArtTitle}
          showIcon={variant !== 'backdrop'}
          name={item.Name}
        />
      ) : (
        <Image
          source={imageSource(picture.uri, server)}
          style={{ width: width * columns, height: height * rows }}
          contentFit="cover"
          // The first tile of a sheet, also where the box has another shape. A portrait's face is in its upper part.
          contentPosition={picture.crop ? 'top left' : circle ? 'top' : 'center'}
          placeholder={picture.blurhash ? { blurhash: picture.blurhash, width: 8, height: 8 } : null}
          placeholderContentFit="cover"
          transition={motion.duration.fast}
          recyclingKey={item.Id ?? picture.uri}
          cachePolicy="memory-disk"
          decodeFormat={lite ? 'rgb' : 'argb'}
          onError={() => onError(picture.uri)}
          accessible={false}
        />
      )}
      {hairline && !isTV && <ArtOutline radius={borderRadius} />}
    </View>
  );
});

const styles = StyleSheet.create({
  box: { overflow: 'hidden' },
});
