import { Text, View } from 'react-native';
import { openItemMenu } from '@/actions/itemMenu';
import { useChildren } from '@/api/hooks';
import { TrackRow } from '@/browse/trackRow';
import { useOpenItem } from '@/navigation/openItem';
import { player } from '@/playback/player';
import { useLayout } from '@/theme/layout';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { counted, formatDuration } from '@/ui/format';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { DetailScaffold } from './scaffold';
import { SectionMessage } from './sections';
import type { DetailViewProps } from './videoViews';

export function AlbumDetail({ item, onRefresh }: DetailViewProps) {
  const openItem = useOpenItem();
  const query = useChildren(item.Id, 'tracks');
  const tracks = query.data ?? [];
  const artist = item.AlbumArtists?.[0];
  const discOf = (at: number) => tracks[at]?.ParentIndexNumber ?? 1;
  const hasDiscs = tracks.some((_, at) => discOf(at) !== discOf(0));
  const length = tracks.reduce((sum, { RunTimeTicks }) => sum + (RunTimeTicks ?? 0), 0);
  /** The songs are here already: the player needn't ask for them. */
  const play = (index: number, shuffle = false) => {
    const track = tracks[index];
    player.play(track ? { item: track, list: tracks, index, shuffle, context: item } : { item, shuffle });
  };
  return (
    <DetailScaffold
      item={item}
      eyebrow={item.AlbumArtist || artist?.Name}
      onEyebrowPress={
        artist?.Id ? () => openItem({ Id: artist.Id, Type: 'MusicArtist', Name: artist.Name }) : undefined
      }
      meta={[
        'Album',
        item.ProductionYear?.toString(),
        tracks.length > 0 ? counted(tracks.length, 'song') : null,
        formatDuration(length),
      ]}
      playable
      onPlay={() => play(0)}
      onShuffle={() => play(Math.floor(Math.random() * tracks.length), true)}
      onRefresh={() => Promise.all([onRefresh(), query.refetch()])}
      beforeRows={
        <View style={{ marginTop: spacing.xl }}>
          {query.isLoading && <LoadingState rows={6} />}
          {query.error && !query.data && (
            <ErrorState compact error={query.error} onRetry={() => void query.refetch()} />
          )}
          {query.data?.length === 0 && <SectionMessage text="Nothing here yet." />}
        </View>
      }
      rows={tracks}
      rowKey={({ PlaylistItemId, Id }, index) => PlaylistItemId ?? Id ?? String(index)}
      renderRow={(track, index) => (
        <>
          {hasDiscs && (index === 0 || discOf(index) !== discOf(index - 1)) && (
            <DiscHeading number={discOf(index)} />
          )}
          <TrackRow
            item={track}
            index={index}
            last={index === tracks.length - 1}
            queue="both"
            onPress={() => play(index)}
            onLongPress={openItemMenu}
          />
        </>
      )}
    />
  );
}

function DiscHeading({ number }: { number: number }) {
  const { c } = useTheme();
  const { gutter } = useLayout();
  return (
    <Text
      accessibilityRole="header"
      style={{
        ...font(type.footnote),
        letterSpacing: 0.4,
        color: c.text2,
        marginTop: spacing.lg,
        marginBottom: spacing.xs,
        marginHorizontal: gutter,
      }}
    >
      {`DISC ${number}`}
    </Text>
  );
}
