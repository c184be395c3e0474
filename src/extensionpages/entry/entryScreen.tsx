import { type QueryKey, useQuery } from '@tanstack/react-query';
import { Stack } from 'expo-router';
import { useApi } from '@/accounts/session';
import { queryClient } from '@/api/cache';
import { PageSkeleton } from '@/details/scaffold';
import { requestFor, templateContext } from '@/extensions/context';
import { entryDetailKey, fetchDetail } from '@/extensions/feeds';
import type { InstalledExtension } from '@/extensions/records';
import { refreshExtension } from '@/extensions/refreshes';
import { safeText } from '@/extensions/safeText';
import { getExtension, useExtensions } from '@/extensions/store';
import { usePageParams } from '@/navigation/params';
import { FadeInAfterLoad } from '@/ui/skeletons';
import { EmptyState } from '@/ui/states';
import { extensionProblem } from '../pages/pageScreen';
import { type EntryRoute, parseEntryRoute } from '../pages/rules';
import { EntryBody } from './entryBody';
import { useDetailActions } from './useDetailActions';

/** What an extension tells about one of its entries. */
export function ExtensionEntryRoute() {
  const params = usePageParams<{ ext?: string; entry?: string; detail?: string; title?: string }>();
  const ext = useExtensions(({ list }) => list.find(({ manifest }) => manifest.id === params.ext));
  const problem = extensionProblem(ext);
  const route = ext && !problem ? parseEntryRoute(params, ext.manifest.baseUrl) : null;
  if (ext && route) return <Entry key={route.detail} ext={ext} route={route} />;
  return (
    <>
      <Stack.Screen options={{ title: '' }} />
      {problem ?? (
        <EmptyState
          icon="square.grid.2x2"
          title="This entry cannot be opened"
          message={`${ext?.manifest.name} sent a link the app does not open.`}
        />
      )}
    </>
  );
}

function loadDetail(shown: InstalledExtension, detail: string) {
  const ext = getExtension(shown.manifest.id) ?? shown;
  const request = () => requestFor(ext, { method: 'GET', path: detail }, templateContext(ext));
  return fetchDetail(request, ext.manifest.baseUrl);
}

function Entry({ ext, route }: { ext: InstalledExtension; route: EntryRoute }) {
  const { scope } = useApi();
  const { extId, detail, title = '' } = route;
  const queryKey: QueryKey = entryDetailKey(scope, extId, detail);
  const { data, dataUpdatedAt, error, isFetching, refetch } = useQuery({
    queryKey,
    queryFn: () => loadDetail(ext, detail),
    retry: 1,
  });
  const { toggles, press } = useDetailActions({
    ext,
    queryKey,
    updatedAt: dataUpdatedAt,
    refreshEntry: () => void queryClient.invalidateQueries({ queryKey }),
    refreshPage: () => void refreshExtension(extId),
  });
  if (data) return <EntryBody ext={ext} page={data} toggles={toggles} onPress={press} />;
  const hasFailed = !!error && !isFetching;
  return (
    <>
      <Stack.Screen options={{ title }} />
      <FadeInAfterLoad loading={!hasFailed}>
        {hasFailed ? (
          <EmptyState
            icon="exclamationmark.triangle"
            title="This entry did not load"
            message={safeText(error, `${ext.manifest.name} did not answer.`)}
            action={{ title: 'Try again', onPress: () => void refetch() }}
          />
        ) : (
          <PageSkeleton />
        )}
      </FadeInAfterLoad>
    </>
  );
}
