import { Stack } from 'expo-router';
import { useViews } from '@/api/hooks';
import { ItemGrid } from '@/browse/itemGrid';
import { useRootScreenOptions } from '@/navigation/screenOptions';
import { useTabRootPlace } from '@/navigation/tabRoots';
import { libraryTiles } from '@/registry/faces';
import { useShown } from '@/registry/shown';
import { useLayout } from '@/theme/layout';
import { isTvModern } from '@/theme/tvLook';
import { GridSkeleton } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { isSupportedView } from './kinds';

/** The server's libraries, and places of the app's own behind them. */
export function LibraryScreen() {
  const isPushed = useTabRootPlace('(library)', 'library');
  const rootOptions = useRootScreenOptions();
  const options = isPushed ? { headerShown: true, headerLargeTitleEnabled: false } : rootOptions;
  return (
    <>
      <Stack.Screen options={{ ...options, title: 'Library' }} />
      <Libraries />
    </>
  );
}

function Libraries() {
  const views = useViews();
  const { shown: tiles, late } = useShown(libraryTiles);
  const { height } = useLayout();
  if (views.isPending) return <GridSkeleton shape="thumb" />;
  if (!views.data) return <ErrorState error={views.error} onRetry={views.refetch} />;
  return (
    <>
      {late}
      <ItemGrid
        items={[
          ...views.data.filter(isSupportedView),
          ...tiles.map(({ id, name }) => ({ Id: id, Name: name, Type: 'UserView' as const })),
        ]}
        renderTile={({ Id }, place) => tiles.find(({ id }) => id === Id)?.draw(place) ?? null}
        shape="thumb"
        itemMenu={false}
        artOnly={isTvModern}
        onRefresh={views.refetch}
        ListEmptyComponent={
          <EmptyState
            icon="square.stack"
            title="No libraries"
            message="This account has no libraries yet."
            style={{ minHeight: height * 0.6 }}
          />
        }
      />
    </>
  );
}
