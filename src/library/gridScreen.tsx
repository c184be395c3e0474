import { Stack } from 'expo-router';
import { useLibrary, useViews } from '@/api/hooks';
import { ItemGrid } from '@/browse/itemGrid';
import { usePageParams } from '@/navigation/params';
import { useOffline } from '@/net/reachability';
import { useLayout } from '@/theme/layout';
import { shapeForList } from '@/ui/imageRules';
import { FadeInAfterLoad, GridSkeleton } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { FilterBar } from './filterBar';
import { hasActiveFilters, useFiltersFor } from './filters';
import { gridItemTypes, libraryKind } from './kinds';

/** So many titles tell which shape suits the whole library. */
const SAMPLE = 30;

/** All titles of one library. */
export function LibraryGridScreen() {
  const { id, name } = usePageParams<{ id: string; name?: string }>();
  const views = useViews();
  const view = views.data?.find((it) => it.Id === id);
  const title = view?.Name || name || 'Library';
  // A server that hangs must not be waited for twice.
  const isLost = useOffline() || views.isError;
  return (
    <>
      <Stack.Screen options={{ title }} />
      <Titles
        libraryId={id}
        kind={libraryKind(view ?? {})}
        isKindSettled={views.data !== undefined || isLost}
        title={title}
      />
    </>
  );
}

type TitlesProps = {
  libraryId: string;
  kind: ReturnType<typeof libraryKind>;
  /** What is asked for depends on the kind. */
  isKindSettled: boolean;
  title: string;
};

function Titles({ libraryId, kind, isKindSettled, title }: TitlesProps) {
  const itemTypes = gridItemTypes(kind);
  const filters = useFiltersFor(libraryId);
  const emptyStyle = { minHeight: useLayout().height * 0.5 };
  const library = useLibrary({ parentId: libraryId, includeItemTypes: itemTypes, ...filters }, isKindSettled);
  const items = library.data?.pages.flatMap((page) => page.items) ?? [];
  const shape = kind === 'music' ? 'square' : shapeForList(items.slice(0, SAMPLE), 'poster');
  return (
    <FadeInAfterLoad loading={library.isPending}>
      {library.isPending ? (
        <GridSkeleton shape={shape} title={title} />
      ) : (
        <ItemGrid
          items={items}
          shape={shape}
          title={title}
          onRefresh={library.refetch}
          onEndReached={() => {
            if (library.hasNextPage && !library.isFetchingNextPage) void library.fetchNextPage();
          }}
          hasMore={library.hasNextPage}
          isFetchingMore={library.isFetchingNextPage}
          ListHeaderComponent={<FilterBar libraryId={libraryId} itemTypes={itemTypes} />}
          // The bar stays: what was just chosen there can be taken back, and an open sheet doesn't vanish.
          ListEmptyComponent={
            library.error && !library.data ? (
              <ErrorState error={library.error} onRetry={library.refetch} style={emptyStyle} />
            ) : hasActiveFilters(filters) ? (
              <EmptyState
                icon="line.3.horizontal.decrease"
                title="Nothing matches these filters"
                message="Clear a filter to see more."
                style={emptyStyle}
              />
            ) : (
              <EmptyState
                icon="line.3.horizontal.decrease"
                title="This library is empty"
                style={emptyStyle}
              />
            )
          }
        />
      )}
    </FadeInAfterLoad>
  );
}
