import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { StyleSheet, View } from 'react-native';
import { useLibrary } from '@/api/hooks';
import { useGenreItems } from '@/api/musicHooks';
import { ItemGrid } from '@/browse/itemGrid';
import { usePageParams } from '@/navigation/params';
import { usePlayer } from '@/playback/player';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { spacing } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import type { IconName } from '@/ui/icon';
import { EmptyState } from '@/ui/states';
import { TvButton } from '@/ui/tvButtons';
import { GridPage } from './gridPage';
import { LARGE_TEXT } from './playBlock';

type GenreParams = { id?: string; name?: string; libraryId?: string; kind?: string };

export function GenreScreen() {
  const { kind } = usePageParams<GenreParams>();
  return kind === 'video' ? <VideoGenre /> : <MusicGenre />;
}

/** Films and shows of every library. */
function VideoGenre() {
  const { name } = usePageParams<GenreParams>();
  const title = name || 'Genre';
  const query = useLibrary({
    parentId: '',
    includeItemTypes: ['Movie', 'Series'],
    sortBy: 'SortName',
    sortOrder: 'Ascending',
    played: 'all',
    favorites: false,
    genres: name ? [name] : [],
    years: [],
  });
  return (
    <GridPage title={title} shape="poster" query={query}>
      <ItemGrid
        title={title}
        shape="poster"
        items={query.data?.pages.flatMap(({ items }) => items) ?? []}
        isFetchingMore={query.isFetchingNextPage}
        onEndReached={() => {
          if (query.hasNextPage && !query.isFetchingNextPage) void query.fetchNextPage();
        }}
        onRefresh={query.refetch}
        ListEmptyComponent={<EmptyState icon="theatermasks" title="No movies or shows in this genre" />}
      />
    </GridPage>
  );
}

function MusicGenre() {
  const { id = '', name, libraryId } = usePageParams<GenreParams>();
  const title = name || 'Genre';
  const query = useGenreItems(libraryId, id);
  const albums = query.data ?? [];
  return (
    <GridPage title={title} shape="square" query={query}>
      <ItemGrid
        title={title}
        shape="square"
        items={albums}
        focusFirstTile={false}
        onRefresh={query.refetch}
        ListHeaderComponent={
          albums.length > 0 ? <GenreButtons genre={{ Id: id, Name: name, Type: 'MusicGenre' }} /> : undefined
        }
        ListEmptyComponent={<EmptyState icon="music.note" title="No albums in this genre" />}
      />
    </GridPage>
  );
}

function GenreButtons({ genre }: { genre: BaseItemDto }) {
  const { fontScale } = useLayout();
  const player = usePlayer();
  const buttons: { label: string; icon: IconName; a11y?: string; onPress(): void }[] = [
    { label: 'Play', icon: 'play.fill', onPress: () => player.play({ item: genre }) },
    { label: 'Shuffle', icon: 'shuffle', onPress: () => player.play({ item: genre, shuffle: true }) },
    {
      label: 'Mix',
      icon: 'wand.and.stars',
      a11y: 'Instant mix',
      onPress: () => player.instantMix(genre),
    },
  ];
  if (isTvModern)
    return (
      <View style={styles.tvRow}>
        {buttons.map(({ label, icon, a11y, onPress }, at) => (
          <TvButton
            key={label}
            label={label}
            icon={icon}
            accessibilityLabel={a11y}
            variant={at === 0 ? 'primary' : 'text'}
            firstFocus={at === 0}
            onPress={onPress}
          />
        ))}
      </View>
    );
  const stacked = fontScale >= LARGE_TEXT;
  return (
    <View style={[styles.row, stacked && styles.stacked]}>
      {buttons.map(({ label, icon, a11y, onPress }, at) => (
        <Button
          key={label}
          title={label}
          icon={icon}
          accessibilityLabel={a11y}
          variant="tonalAccent"
          preferredFocus={isTV && at === 0}
          onPress={onPress}
          containerStyle={!stacked && styles.share}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  tvRow: { flexDirection: 'row', gap: u(24), marginBottom: u(tvm.size.sectionGap) },
  row: { flexDirection: 'row', gap: spacing.sm, marginBottom: isTV ? spacing.xxxl : spacing.lg },
  stacked: { flexDirection: 'column' },
  share: { flex: 1 },
});
