import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { StyleSheet, View } from 'react-native';
import { useLibrary } from '@/api/hooks';
import { useGenreItems } from '@/api/musicHooks';
import { ItemGrid } from '@/browse/itemGrid';
import { PlayButtons } from '@/browse/playButtons';
import { usePageParams } from '@/navigation/params';
import { player } from '@/playback/player';
import { isTV } from '@/theme/flags';
import { spacing } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { EmptyState } from '@/ui/states';
import { GridPage } from './gridPage';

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
          albums.length > 0 ? (
            <GenreButtons genre={{ Id: id, Name: name, Type: 'MusicGenre', ParentId: libraryId }} />
          ) : undefined
        }
        ListEmptyComponent={<EmptyState icon="music.note" title="No albums in this genre" />}
      />
    </GridPage>
  );
}

function GenreButtons({ genre }: { genre: BaseItemDto }) {
  return (
    <View style={styles.buttons}>
      <PlayButtons
        buttons={[
          { label: 'Play', icon: 'play.fill', onPress: () => player.play({ item: genre }) },
          { label: 'Shuffle', icon: 'shuffle', onPress: () => player.play({ item: genre, shuffle: true }) },
          {
            label: 'Mix',
            icon: 'wand.and.stars',
            accessibilityLabel: 'Instant mix',
            onPress: () => player.instantMix(genre),
          },
        ]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  buttons: { marginBottom: isTvModern ? u(tvm.size.sectionGap) : isTV ? spacing.xxxl : spacing.lg },
});
