import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useDownloadStatus } from '@/downloads/hooks';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { mediaColors, radius, sizes, spacing, type } from '@/theme/tokens';
import { episodeLabel, formatDuration, playedFraction } from '@/ui/format';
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
  const { c } = useTheme();
  const download = useDownloadStatus(item.Id);
  const facts = [episodeLabel(item), formatDuration(item.RunTimeTicks)].filter(Boolean).join(' · ');
  return (
    <ListRow
      item={item}
      label={[item.Name, facts, item.UserData?.Played && 'played', downloadLabel(download)]}
      onPress={() => onPress(item)}
      onLongPress={onLongPress && (() => onLongPress(item))}
    >
      <Picture item={item} />
      <View style={styles.texts}>
        <View style={styles.facts}>
          <Text numberOfLines={1} style={[styles.fact, { color: c.text2 }]}>
            {facts}
          </Text>
          <DownloadGlyph id={item.Id} size={14} status={download} />
        </View>
        <Text
          numberOfLines={2}
          style={[styles.title, scriptStyle(item.Name, styles.title, true), { color: c.text }]}
        >
          {item.Name}
        </Text>
        {!!item.Overview && (
          <Text
            numberOfLines={2}
            style={[styles.overview, scriptStyle(item.Overview, styles.overview, true), { color: c.text2 }]}
          >
            {item.Overview}
          </Text>
        )}
      </View>
    </ListRow>
  );
});

function Picture({ item }: { item: BaseItemDto }) {
  const { c } = useTheme();
  const fraction = playedFraction(item);
  return (
    <View>
      <ItemImage
        item={item}
        variant="landscape"
        width={scaled(sizes.episodeThumb)}
        aspectRatio={16 / 9}
        rounded={radius.sm}
        hideArtTitle
      />
      {fraction !== null && (
        <View style={[styles.track, { backgroundColor: c.progressTrack }]}>
          <View style={[styles.seen, { width: `${Math.round(fraction * 100)}%` }]} />
        </View>
      )}
      {item.UserData?.Played && (
        <View style={styles.played}>
          <Icon name="checkmark" size={scaled(11)} color={mediaColors.white} weight="bold" />
        </View>
      )}
    </View>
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
