import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useApi } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { useHasNoTitles, useLatest } from '@/api/homeHooks';
import { useViews } from '@/api/hooks';
import { ItemRow } from '@/browse/itemRow';
import { isSupportedView } from '@/library/kinds';
import { useOpenItem } from '@/navigation/openItem';
import { isTV } from '@/theme/flags';
import { useOneByOne } from '@/ui/drawn';
import { shapeForList } from '@/ui/imageRules';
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
  if (!supported.length) return <Nothing title="No libraries yet" toDo="Add a library on the server" />;
  const shown = supported.filter(
    ({ CollectionType: type }) => !WITHOUT_ROW.includes(type) && (withMusic || type !== 'music'),
  );
  return <LatestRows views={shown} />;
}

function LatestRows({ views }: { views: readonly BaseItemDto[] }) {
  const count = useOneByOne(views.length, 1);
  if (useHasNoTitles(views.map(({ Id }) => Id ?? '')))
    return <Nothing title="No titles yet" toDo="Add movies, shows or music on the server" />;
  return views.map((view, at) => <LatestRow key={view.Id} view={view} isTurn={at < count} />);
}

/** In the place of all rows. */
function Nothing({ title, toDo }: { title: string; toDo: string }) {
  const { scope } = useApi();
  const refresh = () => void queryClient.invalidateQueries({ queryKey: queryKeys.all(scope) });
  return (
    <EmptyState
      icon="square.stack"
      title={title}
      message={isTV ? `${toDo}.` : `${toDo}, then pull to refresh.`}
      action={isTV ? { title: 'Refresh', onPress: refresh } : undefined}
    />
  );
}

function rowShape(view: BaseItemDto, items: readonly BaseItemDto[] = []) {
  if (view.CollectionType === 'music') return 'square';
  return shapeForList(items, view.CollectionType === 'homevideos' ? 'thumb' : 'poster');
}

/** Keeps its place until its turn to be drawn. */
function LatestRow({ view, isTurn }: { view: BaseItemDto; isTurn: boolean }) {
  const latest = useLatest(view.Id ?? '');
  const waits = !isTurn && !!latest.data?.length;
  const openItem = useOpenItem();
  return (
    <ItemRow
      title={`Recently added in ${view.Name || 'Library'}`}
      items={waits ? undefined : latest.data}
      shape={rowShape(view, latest.data)}
      isLoading={latest.isPending || waits}
      error={waits ? null : latest.error}
      onRetry={latest.refetch}
      onSeeAll={() => openItem(view)}
    />
  );
}
