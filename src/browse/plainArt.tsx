import type { BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { Image } from 'expo-image';
import { memo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLite } from '@/settings/lite';
import { useTheme } from '@/theme/theme';
import { motion, radius } from '@/theme/tokens';
import { generatedArt } from '@/ui/art';
import { ArtOutline } from '@/ui/artOutline';
import { GeneratedArtView } from '@/ui/artView';
import { isWebPicture } from '@/ui/imageRules';

/** What an entry is that no Jellyfin server has. */
export type PlainKind = 'film' | 'series' | 'episode' | 'video' | 'audio';

/** The types of a server's items that are most like them. */
export const PLAIN_TYPES: Record<PlainKind, BaseItemKind> = {
  film: 'Movie',
  series: 'Series',
  episode: 'Episode',
  video: 'Video',
  audio: 'Audio',
};

export type PlainArtProps = {
  uri: string | null | undefined;
  name: string;
  id: string;
  kind: PlainKind;
  width: number;
  aspectRatio: number;
  rounded?: number;
  showTitle?: boolean;
};

/** A picture from any address, or one made of the entry's name. */
export const PlainArt = memo(function PlainArt({
  uri,
  name,
  id,
  kind,
  width,
  aspectRatio,
  rounded = radius.md,
  showTitle = true,
}: PlainArtProps) {
  const { c } = useTheme();
  const lite = useLite();
  const [failed, setFailed] = useState<string | null>(null);
  const height = width / aspectRatio;
  const isUsable = isWebPicture(uri) && uri !== failed;
  return (
    <View style={[styles.box, { width, height, borderRadius: rounded, backgroundColor: c.surface2 }]}>
      {isUsable ? (
        <Image
          source={{ uri }}
          style={StyleSheet.absoluteFill}
          contentFit="cover"
          transition={motion.duration.fast}
          recyclingKey={uri}
          cachePolicy="memory-disk"
          decodeFormat={lite ? 'rgb' : 'argb'}
          onError={() => setFailed(uri)}
          accessible={false}
        />
      ) : (
        <GeneratedArtView
          art={generatedArt(name, PLAIN_TYPES[kind], undefined, id)}
          width={width}
          height={height}
          showTitle={showTitle}
          showIcon
          name={name}
        />
      )}
      <ArtOutline radius={rounded} />
    </View>
  );
});

const styles = StyleSheet.create({
  box: { overflow: 'hidden', borderCurve: 'continuous' },
});
