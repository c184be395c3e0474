import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Image } from 'expo-image';
import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, View } from 'react-native';
import { useReducedMotion } from 'react-native-reanimated';
import { useLite } from '@/settings/lite';
import { imageSource } from '@/ui/imageRules';
import { usePicture } from '@/ui/itemImage';

/** Small, since nobody will see it sharp. */
const SIZE = 80;
const BLUR = 60;
const FADE_MS = 400;

/** The song's cover, blurred and dark, behind all of the player. */
export function ArtBackground({ item }: { item: BaseItemDto }) {
  const lite = useLite();
  const still = useReducedMotion();
  const { picture, server, onError } = usePicture({ item, variant: 'square', width: SIZE, aspectRatio: 1 });
  return (
    <View aria-hidden style={styles.ground}>
      {picture.kind === 'remote' ? (
        <Image
          source={imageSource(picture.uri, server)}
          style={styles.picture}
          contentFit="cover"
          blurRadius={BLUR}
          placeholder={picture.blurhash ? { blurhash: picture.blurhash, width: 8, height: 8 } : null}
          placeholderContentFit="cover"
          transition={still ? 0 : FADE_MS}
          cachePolicy="memory-disk"
          decodeFormat={lite ? 'rgb' : 'argb'}
          onError={() => onError(picture.uri)}
          accessible={false}
        />
      ) : (
        <LinearGradient
          colors={[picture.art.from, picture.art.to]}
          start={picture.art.start}
          end={picture.art.end}
          style={StyleSheet.absoluteFill}
        />
      )}
      <View style={styles.dim} />
    </View>
  );
}

const styles = StyleSheet.create({
  ground: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
  // The blur pales towards the edges, which therefore lie outside.
  picture: { ...StyleSheet.absoluteFill, transform: [{ scale: 1.3 }] },
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.45)' },
});
