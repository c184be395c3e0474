import { Image } from 'expo-image';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import Animated, { type SharedValue, useAnimatedStyle } from 'react-native-reanimated';
import { chapterAt } from '@/playback/chapters';
import { type TrickplayInfo, trickplaySheetUrl, trickplayTile } from '@/playback/trickplay';
import { font } from '@/theme/text';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { formatTime } from '@/ui/format';
import { imageSource } from '@/ui/imageRules';
import type { ScrubberProps } from './scrubber';
import { c, player, playerTvModern, pt } from './tokens';

const PREVIEW = isTvModern
  ? { width: u(320), narrow: u(160), radius: u(12), border: u(3), gap: u(8) }
  : { ...player.preview, narrow: pt(96), gap: pt(spacing.xs) };
/** Kept free at the edges of the screen. */
const EDGE = spacing.sm;

type Props = Pick<
  ScrubberProps,
  'chapters' | 'trickplay' | 'server' | 'itemId' | 'mediaSourceId' | 'gutter'
> & {
  seconds: number;
  /** The thumb's place, which the preview stays above. */
  progress: SharedValue<number>;
  trackWidth: number;
};

/** What the film shows at the thumb, the chapter's name and the time. */
export function ScrubPreview({ seconds, progress, trackWidth, gutter, chapters, ...picture }: Props) {
  const { trickplay } = picture;
  const width = trickplay || chapters.length > 0 ? PREVIEW.width : PREVIEW.narrow;
  const place = useAnimatedStyle(() => {
    const centred = progress.get() * trackWidth - width / 2;
    const translateX = Math.min(Math.max(centred, EDGE - gutter), trackWidth - width + gutter - EDGE);
    return { transform: [{ translateX }] };
  });
  const chapter = chapterAt(chapters, seconds);
  return (
    <Animated.View style={[styles.preview, { width }, place]}>
      {trickplay && <Thumbnail {...picture} trickplay={trickplay} seconds={seconds} />}
      {chapter && (
        <Text numberOfLines={1} style={styles.chapter}>
          {chapter.name}
        </Text>
      )}
      <View style={styles.bubble}>
        <Text style={styles.time}>{formatTime(seconds)}</Text>
      </View>
    </Animated.View>
  );
}

type ThumbnailProps = Pick<Props, 'server' | 'itemId' | 'mediaSourceId' | 'seconds'> & {
  trickplay: TrickplayInfo;
};

/** One picture of a sheet, seen through a box of its size. */
function Thumbnail({ trickplay, server, itemId, mediaSourceId, seconds }: ThumbnailProps) {
  const { sheet, x, y } = trickplayTile(trickplay, seconds);
  const scale = PREVIEW.width / trickplay.width;
  const uri =
    trickplay.sheets?.[sheet] ??
    (server && trickplaySheetUrl(server, itemId, mediaSourceId ?? itemId, trickplay, sheet));
  const [missing, setMissing] = useState<string | null>(null);
  if (!uri || uri === missing) return null;
  return (
    <View style={[styles.box, { height: Math.round(trickplay.height * scale) }]}>
      <Image
        source={imageSource(uri, server)}
        recyclingKey={`${itemId}-${sheet}`}
        cachePolicy="memory-disk"
        // The last sheet may be cut off below its last row.
        contentFit="contain"
        contentPosition="top left"
        accessible={false}
        onError={() => setMissing(uri)}
        style={{
          width: trickplay.width * trickplay.tileWidth * scale,
          height: trickplay.height * trickplay.tileHeight * scale,
          transform: [{ translateX: -x * scale }, { translateY: -y * scale }],
        }}
      />
      <View style={styles.frame} />
    </View>
  );
}

const styles = StyleSheet.create({
  preview: {
    position: 'absolute',
    left: 0,
    bottom: '100%',
    marginBottom: PREVIEW.gap,
    alignItems: 'center',
    gap: PREVIEW.gap,
    pointerEvents: 'none',
  },
  box: {
    width: PREVIEW.width,
    borderRadius: PREVIEW.radius,
    overflow: 'hidden',
    backgroundColor: c.surface,
    ...(!isTvModern && { boxShadow: '0 6px 12px rgba(0,0,0,0.45)' }),
  },
  frame: {
    ...StyleSheet.absoluteFill,
    borderRadius: PREVIEW.radius,
    borderWidth: PREVIEW.border,
    borderColor: c.textOnMedia,
  },
  chapter: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)),
    maxWidth: '100%',
    color: c.textOnMediaSecondary,
    textShadowColor: c.scrim,
    textShadowRadius: 4,
  },
  bubble: {
    backgroundColor: c.glassFallback,
    ...(isTvModern
      ? { borderRadius: u(playerTvModern.boxRadius), paddingHorizontal: u(12), paddingVertical: u(4) }
      : {
          borderRadius: radius.pill,
          paddingHorizontal: pt(spacing.sm),
          paddingVertical: pt(spacing.xxs),
        }),
  },
  time: {
    ...(isTvModern ? tvFont(tvm.type.meta, { tabular: true }) : font(type.mono, { tabular: true })),
    color: c.textOnMedia,
  },
});
