import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useLatest, useViews } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { shapeForList } from '@/browse/mediaTile';
import { isSupportedView } from '@/library/kinds';
import { useOpenItem } from '@/navigation/openItem';
import { isTV } from '@/theme/flags';
import { EmptyState } from '@/ui/states';
import { useHomeSettings } from './homeSettings';

/** Their newest entries are no news. */
const WITHOUT_ROW: readonly unknown[] = ['playlists', 'boxsets'];

/** The newest titles of each library, in rows of their own. */
export function RecentlyAdded() {
  const views = useViews();
  const withMusic = useHomeSettings(({ music }) => music);
  if (!views.data)
    return <ItemRow title="Recently added" shape="poster" error={views.error} onRetry={views.refetch} />;
  const supported = views.data.filter(isSupportedView);
  if (!supported.length)
    return (
      <EmptyState
        icon="square.stack"
        title="No libraries yet"
        message={isTV ? 'Add a library on the server.' : 'Add a library on the server, then pull to refresh.'}
        action={isTV ? { title: 'Refresh', onPress: () => void views.refetch() } : undefined}
      />
    );
  return supported
    .filter(({ CollectionType: type }) => !WITHOUT_ROW.includes(type) && (withMusic || type !== 'music'))
    .map((view) => <LatestRow key={view.Id} view={view} />);
}

function rowShape(view: BaseItemDto, items: readonly BaseItemDto[] = []) {
  if (view.CollectionType === 'music') return 'square';
  return shapeForList(items, view.CollectionType === 'homevideos' ? 'thumb' : 'poster');
}

export function LatestRow({ view }: { view: BaseItemDto }) {
  const latest = useLatest(view.Id ?? '');
  const openItem = useOpenItem();
  return (
    <ItemRow
      title={`Recently added in ${view.Name || 'Library'}`}
      items={latest.data}
      shape={rowShape(view, latest.data)}
      isLoading={latest.isPending}
      error={latest.error}
      onRetry={latest.refetch}
      onSeeAll={() => openItem(view)}
    />
  );
}
