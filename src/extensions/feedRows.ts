import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiAccess } from '@/accounts/session';
import { getItemsByIds } from '@/api/lists';
import { requestFor, templateContext } from './context';
import type { ExtensionEntry, FeedPage } from './entries';
import { type FeedParams, fetchFeedPage, type LoadedFeedPage } from './feeds';
import { getExtension } from './store';

/** An entry of an extension, with the server's own title that it stands for. */
export type FeedRow = { entry: ExtensionEntry; item?: BaseItemDto };

export type FeedRowPage = LoadedFeedPage<FeedRow> & Pick<FeedPage, 'message' | 'action'>;

/** What the tiles show. */
const FIELDS = ['PrimaryImageAspectRatio'] as const;

function rowsOf(entries: readonly ExtensionEntry[], items: readonly BaseItemDto[]): FeedRow[] {
  const known = new Map(items.map((item) => [item.Id, item]));
  return entries.flatMap((entry) => {
    const item = entry.itemId ? known.get(entry.itemId) : undefined;
    return item || entry.title ? { entry, ...(item && { item }) } : [];
  });
}

/** One page of a list. The server is asked once for all its titles; those that it doesn't know are left out. */
export async function loadFeedPage(
  { api, userId }: Pick<ApiAccess, 'api' | 'userId'>,
  { extId, feed }: { extId: string; feed: string },
  { cursor, query }: FeedParams,
): Promise<FeedRowPage> {
  const ext = getExtension(extId);
  if (!ext) return { rows: [], next: null, cursor };
  const { baseUrl, contributes } = ext.manifest;
  const request = () => requestFor(ext, { method: 'GET', path: feed }, templateContext(ext));
  const { entries, next, message, action } = await fetchFeedPage(request, baseUrl, { cursor, query });
  const ids = entries.flatMap(({ itemId }) => itemId || []);
  const items = ids.length ? await getItemsByIds(api, userId, ids, FIELDS).catch(() => []) : [];
  const panel = contributes.panels?.find(({ id }) => id === action?.panel);
  return {
    rows: rowsOf(entries, items),
    next,
    cursor,
    ...(message && { message }),
    ...(action && panel && { action }),
  };
}
