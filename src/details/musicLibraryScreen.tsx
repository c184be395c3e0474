import { useMusicTab } from '@/api/musicHooks';
import { ItemGrid } from '@/browse/itemGrid';
import { usePageParams } from '@/navigation/params';
import { EmptyState } from '@/ui/states';
import { GridPage } from './gridPage';

/** The albums of a music library, or the audiobooks of a library of books. */
export function MusicLibraryScreen() {
  const { id, name, kind } = usePageParams<{ id: string; name?: string; kind?: string }>();
  const title = name || 'Music';
  const isBooks = kind === 'books';
  const query = useMusicTab(id, isBooks ? 'audiobooks' : 'albums');
  return (
    <GridPage title={title} shape="square" query={query}>
      <ItemGrid
        title={title}
        shape="square"
        items={query.data?.pages.flatMap(({ items }) => items) ?? []}
        isFetchingMore={query.isFetchingNextPage}
        onEndReached={() => {
          if (query.hasNextPage && !query.isFetchingNextPage) void query.fetchNextPage();
        }}
        onRefresh={query.refetch}
        ListEmptyComponent={
          <EmptyState icon="music.note" title={isBooks ? 'No audiobooks here yet' : 'No albums here yet'} />
        }
      />
    </GridPage>
  );
}
