import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Image } from 'expo-image';
import { LinearGradient } from 'expo-linear-gradient';
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { useReducedMotion } from 'react-native-reanimated';
import { useImageServer } from '@/accounts/session';
import { useLocalImage } from '@/downloads/hooks';
import { useLite } from '@/settings/lite';
import { imageSource, resolveImage } from '@/ui/imageRules';

/** Small, since nobody will see it sharp. */
const SIZE = 200;
const BLUR = 60;
const FADE_MS = 400;

/** The song's cover, blurred and dark, behind all of the player. Drawn once for each song. */
export const ArtBackground = memo(function ArtBackground({ item }: { item: BaseItemDto }) {
  const server = useImageServer();
  const saved = useLocalImage(item.Id, 'square');
  const lite = useLite();
  const still = useReducedMotion();
  const found = resolveImage(item, 'square', { width: SIZE, height: SIZE }, server);
  const uri = saved ?? (found.kind === 'remote' ? found.uri : null);
  const blurhash = found.kind === 'remote' && found.blurhash;
  return (
    <View aria-hidden style={styles.ground}>
      {uri ? (
        <Image
          source={imageSource(uri, server)}
          style={styles.picture}
          contentFit="cover"
          blurRadius={BLUR}
          placeholder={blurhash ? { blurhash, width: 8, height: 8 } : null}
          placeholderContentFit="cover"
          transition={still ? 0 : FADE_MS}
          cachePolicy="memory-disk"
          decodeFormat={lite ? 'rgb' : 'argb'}
          accessible={false}
        />
      ) : (
        found.kind === 'generated' && (
          <LinearGradient
            colors={[found.art.from, found.art.to]}
            start={found.art.start}
            end={found.art.end}
            style={StyleSheet.absoluteFill}
          />
        )
      )}
      <View style={styles.dim} />
    </View>
  );
});

const styles = StyleSheet.create({
  ground: { ...StyleSheet.absoluteFill, overflow: 'hidden', pointerEvents: 'none' },
  // The blur pales towards the edges, which therefore lie outside.
  picture: { ...StyleSheet.absoluteFill, transform: [{ scale: 1.3 }] },
  dim: { ...StyleSheet.absoluteFill, backgroundColor: 'rgba(0,0,0,0.45)' },
});
