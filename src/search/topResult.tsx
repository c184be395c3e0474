import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { Text, View } from 'react-native';
import { useApi } from '@/accounts/session';
import { menuKeyFor, openItemMenu } from '@/actions/itemMenu';
import { lengthOfAll } from '@/api/filmPlaces';
import { DownloadGlyph, downloadLabel } from '@/browse/marks';
import { RowHeader } from '@/browse/rowHeader';
import { useDownloadStatus } from '@/downloads/hooks';
import { savedName, useSavedId } from '@/downloads/links';
import { useOpenItem } from '@/navigation/openItem';
import { playItem } from '@/playback/playItem';
import { isEmptyPlaylist } from '@/playlists/rules';
import { isTV } from '@/theme/flags';
import { LARGE_TEXT, useLayout } from '@/theme/layout';
import { font, scaled, scriptStyle } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButtonRow } from '@/tvfocus/page';
import { Button } from '@/ui/button';
import { formatDuration, joined } from '@/ui/format';
import { SHAPES, shapeFor } from '@/ui/imageRules';
import { ItemImage } from '@/ui/itemImage';
import { Touchable } from '@/ui/touchable';

const PLAYABLE: readonly unknown[] = [
  'Movie',
  'Episode',
  'Video',
  'MusicVideo',
  'Audio',
  'MusicAlbum',
  'Series',
  'Playlist',
];

const TYPE_LABELS: Record<string, string> = {
  Movie: 'Movie',
  Series: 'Show',
  Episode: 'Episode',
  MusicAlbum: 'Album',
  Audio: 'Song',
  MusicArtist: 'Artist',
  Person: 'Person',
  Playlist: 'Playlist',
  BoxSet: 'Collection',
  Video: 'Video',
};

const artWidth = (isWide: boolean) => (isTvModern ? u(isWide ? 240 : 120) : scaled(isWide ? 112 : 64));

/** What was most likely meant, with a button that plays it. */
export function TopResult({ item, onPlay }: { item: BaseItemDto; onPlay(): void }) {
  const styles = useStyles(makeStyles);
  const { gutter, sectionGap, fontScale } = useLayout();
  const stacked = !isTV && fontScale >= LARGE_TEXT;
  const account = useApi();
  const openItem = useOpenItem();
  const download = useDownloadStatus(item.Id, item.PartCount);
  const isSaved = useSavedId(item.Id) !== item.Id && item.Type === 'Audio';
  const name = isSaved ? savedName(item.Name ?? '') : (item.Name ?? '');
  const shape = shapeFor(item);
  // The server gives an artist the length of all his albums, and a show that of an episode.
  const length = ['MusicArtist', 'Series'].includes(item.Type ?? '') ? null : lengthOfAll(item);
  const meta = joined(TYPE_LABELS[item.Type ?? ''], item.ProductionYear, formatDuration(length));
  return (
    <View style={{ marginTop: sectionGap }}>
      <RowHeader title="Top result" />
      <TvButtonRow style={[styles.card, stacked && styles.stacked, { marginHorizontal: gutter }]}>
        <Touchable
          kind="row"
          radius={radius.md}
          accessibilityRole="button"
          accessibilityLabel={[name, meta, downloadLabel(download)].filter(Boolean).join(', ')}
          {...menuKeyFor(item)}
          firstFocus
          onPress={() => openItem(item)}
          onLongPress={isTV ? undefined : () => openItemMenu(item)}
          containerStyle={!stacked && styles.fill}
          style={styles.main}
        >
          <ItemImage
            item={item}
            variant={SHAPES[shape].variant}
            width={artWidth(shape === 'thumb')}
            aspectRatio={SHAPES[shape].aspect}
            rounded={radius.sm}
            circle={shape === 'circle'}
            hideArtTitle
          />
          <View style={styles.texts}>
            <Text numberOfLines={2} style={[styles.name, scriptStyle(name, styles.name)]}>
              {name}
            </Text>
            {(!!meta || download.state !== 'none') && (
              <View style={styles.metaRow}>
                <DownloadGlyph id={item.Id} size={14} status={download} />
                <Text numberOfLines={1} style={styles.meta}>
                  {meta}
                </Text>
              </View>
            )}
          </View>
        </Touchable>
        {PLAYABLE.includes(item.Type) && !isEmptyPlaylist(item) && (
          <Button
            title={item.UserData?.PlaybackPositionTicks ? 'Resume' : 'Play'}
            icon="play.fill"
            variant="small"
            containerStyle={!stacked && styles.play}
            onPress={() => {
              onPlay();
              void playItem(item, account);
            }}
          />
        )}
      </TvButtonRow>
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: isTV ? u(24) : spacing.sm,
    padding: isTV ? u(16) : spacing.sm,
    paddingRight: isTV ? u(32) : spacing.lg,
    borderRadius: isTvModern ? u(tvm.size.tileRadius) : radius.lg,
    backgroundColor: isTV ? c.surface : c.surface2,
    ...(isTV && { alignSelf: 'flex-start', maxWidth: u(1200) }),
  },
  stacked: { flexDirection: 'column', alignItems: 'stretch', paddingRight: spacing.sm },
  fill: isTV ? { flexShrink: 1 } : { flex: 1 },
  main: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: isTV ? u(28) : spacing.md,
    padding: isTV ? u(12) : spacing.xs,
    ...(isTV && { paddingRight: u(28) }),
    borderRadius: radius.md,
  },
  texts: { flexShrink: 1, gap: 2 },
  play: { alignSelf: 'center' },
  name: isTvModern
    ? { ...tvFont(tvm.type.rowTitle), color: c.text }
    : { ...font(type.headline), color: c.text },
  metaRow: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs },
  meta: isTvModern
    ? { ...tvFont(tvm.type.meta), color: c.text2 }
    : { ...font(type.footnote), color: c.text2, flexShrink: 1 },
}));
