import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { memo, type ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useDownloadStatus } from '@/downloads/hooks';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { mediaColors, radius, sizes, spacing, type } from '@/theme/tokens';
import { episodeLabel, formatDuration, joined, playedFraction } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { ListRow } from './listRow';
import { DownloadGlyph, downloadLabel } from './marks';

export type EpisodeRowProps = {
  item: BaseItemDto;
  onPress(item: BaseItemDto): void;
  onLongPress?(item: BaseItemDto): void;
};

// A list calls for its rows again when it scrolls or grows; only those whose episode changed are drawn.
export const EpisodeRow = memo(function EpisodeRow({ item, onPress, onLongPress }: EpisodeRowProps) {
  const download = useDownloadStatus(item.Id);
  const facts = joined(episodeLabel(item), formatDuration(item.RunTimeTicks));
  const isSeen = !!item.UserData?.Played;
  return (
    <ListRow
      item={item}
      label={[item.Name, facts, isSeen && 'played', downloadLabel(download)]}
      onPress={() => onPress(item)}
      onLongPress={onLongPress && (() => onLongPress(item))}
    >
      <EpisodeContent
        picture={(place) => <ItemImage item={item} variant="landscape" hideArtTitle {...place} />}
        fraction={playedFraction(item)}
        seen={isSeen}
        facts={facts}
        mark={<DownloadGlyph id={item.Id} size={14} status={download} />}
        title={item.Name}
        overview={item.Overview}
      />
    </ListRow>
  );
});

const PICTURE = { width: scaled(sizes.episodeThumb), aspectRatio: 16 / 9, rounded: radius.sm };

type EpisodeContentProps = {
  picture(place: typeof PICTURE): ReactNode;
  /** How much was seen, while it isn't all. */
  fraction: number | null;
  seen: boolean;
  facts: string;
  /** It is the one that comes next. */
  isNext?: boolean;
  /** Beside the facts. */
  mark?: ReactNode;
  title: string | null | undefined;
  overview: string | null | undefined;
  overviewLines?: number;
};

/** What an episode's row shows, whoever has the episode. */
export function EpisodeContent({
  picture,
  fraction,
  seen,
  facts,
  isNext = false,
  mark,
  title,
  overview,
  overviewLines = 2,
}: EpisodeContentProps) {
  const { c } = useTheme();
  return (
    <>
      <View>
        {picture(PICTURE)}
        {fraction !== null && (
          <View style={[styles.track, { backgroundColor: c.progressTrack }]}>
            <View style={[styles.seen, { width: `${Math.round(fraction * 100)}%` }]} />
          </View>
        )}
        {seen && (
          <View style={styles.played}>
            <Icon name="checkmark" size={scaled(11)} color={mediaColors.white} weight="bold" />
          </View>
        )}
      </View>
      <View style={styles.texts}>
        <View style={styles.facts}>
          <Text numberOfLines={1} style={[styles.fact, { color: isNext ? c.accent : c.text2 }]}>
            {facts}
          </Text>
          {mark}
        </View>
        <Text
          numberOfLines={2}
          style={[styles.title, scriptStyle(title, styles.title, true), { color: c.text }]}
        >
          {title}
        </Text>
        {!!overview && (
          <Text
            numberOfLines={overviewLines}
            style={[styles.overview, scriptStyle(overview, styles.overview, true), { color: c.text2 }]}
          >
            {overview}
          </Text>
        )}
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  texts: { flex: 1, gap: 2 },
  facts: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  fact: { ...font(type.caption1, { tabular: true }), flexShrink: 1 },
  title: { ...font(type.subheadline), fontWeight: '600' },
  overview: font(type.footnote),
  track: {
    position: 'absolute',
    left: sizes.badgeInset,
    right: sizes.badgeInset,
    bottom: sizes.badgeInset,
    height: sizes.resumeBar,
    borderRadius: radius.pill,
    overflow: 'hidden',
  },
  seen: { height: '100%', borderRadius: radius.pill, backgroundColor: mediaColors.white },
  played: {
    position: 'absolute',
    top: 4,
    right: 4,
    width: scaled(18),
    height: scaled(18),
    borderRadius: radius.pill,
    backgroundColor: mediaColors.badgeFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
