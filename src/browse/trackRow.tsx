import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { memo } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { downloads } from '@/downloader/downloads';
import { canDownload } from '@/downloader/items';
import { useDownloadStatus } from '@/downloads/hooks';
import { savedName, useSavedId } from '@/downloads/links';
import { openFullPlayer } from '@/playback/player';
import { isTV } from '@/theme/flags';
import { titleLines, useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, mediaColors, radius, sizes, spacing, type } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { formatClock, joined } from '@/ui/format';
import { Icon } from '@/ui/icon';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';
import { TvIconButton } from '@/ui/tvButtons';
import { ListRow, ROW_GAP } from './listRow';
import { DownloadGlyph, downloadLabel, type SongMark, useSongMark } from './marks';
import { canQueue, type QueueMode, queueAccessibilityActions, useQueueSwipe } from './queueSwipe';
import { SwipeRow } from './swipeRow';

export type TrackRowProps = {
  item: BaseItemDto;
  /** The place in the caller's list, from 0. */
  index: number;
  /** The cover in place of the number, and the artists under the title. */
  showArt?: boolean;
  onPress(item: BaseItemDto): void;
  onLongPress?(item: BaseItemDto): void;
  /** The last row of its list has no line under it. */
  last?: boolean;
  /** Stands behind the artists. */
  note?: string;
  /** "both": swipes that play the song next or queue it. "add": the caller has a swipe of its own that queues. */
  queue?: QueueMode;
};

// A list calls for its rows again when it scrolls or grows; only those whose song changed are drawn.
export const TrackRow = memo(function TrackRow({
  item,
  index,
  showArt = false,
  onPress,
  onLongPress,
  last = false,
  note,
  queue,
}: TrackRowProps) {
  const { c } = useTheme();
  const mark = useSongMark(item.Id);
  const download = useDownloadStatus(item.Id);
  const isSaved = useSavedId(item.Id) !== item.Id;
  const swipes = useQueueSwipe();

  const name = isSaved ? savedName(item.Name ?? '') : (item.Name ?? '');
  const artists = joined(item.Artists?.length ? item.Artists.join(', ') : item.AlbumArtist, note);
  const duration = formatClock(item.RunTimeTicks);
  const queueMode = !isTV && canQueue(item) ? queue : undefined;
  const hasSecondLine = showArt && !!artists;
  const openMenu = onLongPress && (() => onLongPress(item));
  const hasMore = isTV && !!openMenu;
  const offersDownload = download.state === 'none' && !isTV && canDownload(item);

  const line = (
    <ListRow
      item={item}
      label={[name, artists, duration, mark !== 'none' && mark, downloadLabel(download)]}
      actions={queueMode && queueAccessibilityActions(queueMode)}
      onAction={(action) => swipes.runAccessibility(action, item)}
      onPress={() => (isTV && mark !== 'none' ? openFullPlayer() : onPress(item))}
      onLongPress={openMenu}
      minHeight={isTvModern ? u(tvm.size.listRowHeight) : scaled(sizes.rowMedia) - 12}
      lead={last ? undefined : scaled(showArt ? sizes.trackArt : sizes.trackNumber)}
      beside={hasMore}
    >
      {showArt ? (
        <Cover item={item} mark={mark} />
      ) : (
        <View style={styles.number}>
          {mark === 'none' ? (
            <Text style={[styles.digits, { color: c.text3 }]}>{item.IndexNumber ?? index + 1}</Text>
          ) : (
            <Playing mark={mark} color={c.accent} />
          )}
        </View>
      )}
      <View style={styles.texts}>
        <Text
          numberOfLines={titleLines()}
          style={[
            styles.name,
            scriptStyle(name, styles.name),
            { color: mark === 'none' ? c.text : c.accent },
          ]}
        >
          {name}
        </Text>
        {hasSecondLine && (
          <View style={styles.second}>
            <DownloadGlyph id={item.Id} size={12} status={download} />
            <Text
              numberOfLines={1}
              style={[styles.artists, scriptStyle(artists, styles.artists), { color: c.text2 }]}
            >
              {artists}
            </Text>
          </View>
        )}
      </View>
      {offersDownload ? (
        <View style={styles.download} />
      ) : (
        !hasSecondLine && <DownloadGlyph id={item.Id} status={download} />
      )}
      <Text maxFontSizeMultiplier={DURATION_GROWTH} style={[styles.duration, { color: c.text3 }]}>
        {duration}
      </Text>
    </ListRow>
  );
  const row = isTV ? (
    line
  ) : (
    <View>
      {line}
      {offersDownload && <RowDownloadButton item={item} name={name} duration={duration} />}
    </View>
  );

  if (queueMode === 'both')
    return (
      <SwipeRow of={item.Id} leading={swipes.playNext(item)} trailing={swipes.addToQueue(item)}>
        {row}
      </SwipeRow>
    );
  return hasMore ? <WithMore name={item.Name} onPress={openMenu} row={row} /> : row;
});

/** How far it grows with the system's letters: the title needs the room. */
const DURATION_GROWTH = 1.3;

function Playing({ mark, color }: { mark: SongMark; color: string }) {
  return mark === 'loading' ? (
    <ActivityIndicator size="small" color={color} />
  ) : (
    <Icon name="waveform" size={scaled(iconSize.sm)} color={color} />
  );
}

function Cover({ item, mark }: { item: BaseItemDto; mark: SongMark }) {
  return (
    <View>
      <ItemImage
        item={item}
        variant="square"
        width={scaled(sizes.trackArt)}
        aspectRatio={1}
        rounded={COVER_RADIUS}
        hideArtTitle
      />
      {mark !== 'none' && (
        <View style={styles.veil}>
          <Playing mark={mark} color={mediaColors.white} />
        </View>
      )}
    </View>
  );
}

type DownloadButtonProps = { item: BaseItemDto; name: string; duration: string | null };

/** Lies over the row, where it leaves a place: a button can't hold another one. */
function RowDownloadButton({ item, name, duration }: DownloadButtonProps) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  return (
    <View style={[styles.over, { right: gutter }]}>
      <Touchable
        kind="icon"
        radius={radius.pill}
        hitSlop={spacing.sm}
        accessibilityRole="button"
        accessibilityLabel={`Download ${name || 'this song'}`}
        onPress={() => void downloads.download(item)}
        style={styles.download}
      >
        <Icon name="arrow.down.circle" size={scaled(iconSize.md)} color={c.text3} />
      </Touchable>
      <Text aria-hidden maxFontSizeMultiplier={DURATION_GROWTH} style={[styles.duration, styles.unseen]}>
        {duration}
      </Text>
    </View>
  );
}

/** On a TV nobody finds a long press: the menu has a button. */
function WithMore({ name, onPress, row }: { name?: string | null; onPress(): void; row: React.ReactNode }) {
  const { gutter } = useLayout();
  return (
    <View style={[styles.withMore, { paddingRight: gutter }]}>
      {row}
      <TvIconButton
        icon="ellipsis"
        label={`More for ${name || 'this song'}`}
        size={isTvModern ? tvm.size.railItem : sizes.iconButton}
        plain
        onPress={onPress}
      />
    </View>
  );
}

const COVER_RADIUS = 6;

const styles = StyleSheet.create({
  number: { width: scaled(sizes.trackNumber), alignItems: 'center' },
  digits: { ...font(type.subheadline, { tabular: true }), textAlign: 'center' },
  texts: { flex: 1, gap: 1 },
  name: font(type.callout),
  second: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  artists: { ...font(type.footnote), flexShrink: 1 },
  // Hours reach into the gap, so that what stands before them is in line in all rows.
  duration: {
    ...font(type.footnote, { tabular: true }),
    minWidth: scaled(46),
    marginLeft: scaled(-8),
    textAlign: 'right',
  },
  veil: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: COVER_RADIUS,
    backgroundColor: mediaColors.badgeFill,
  },
  over: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: ROW_GAP,
    pointerEvents: 'box-none',
  },
  unseen: { opacity: 0, pointerEvents: 'none' },
  download: {
    width: scaled(sizes.buttonSmall),
    height: scaled(sizes.buttonSmall),
    alignItems: 'center',
    justifyContent: 'center',
  },
  withMore: { flexDirection: 'row', alignItems: 'center', gap: scaled(spacing.sm) },
});
