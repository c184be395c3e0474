import type { BaseItemDto, ItemFields } from '@jellyfin/sdk/lib/generated-client/models';
import { normalizeId } from '@/accounts/addresses';
import type { ApiClient, Query, RequestOptions } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { keepUserData } from '@/downloads/userData';
import { withNewestPlaces } from '@/outbox/newestPlace';
import { idBatches } from './idBatches';
import { withPlainOverview } from './overview';

// What list requests ask for, and the shape of their answers

export const ITEM_FIELDS: readonly ItemFields[] = [
  'PrimaryImageAspectRatio',
  'ChildCount',
  'Trickplay',
  'CanDelete',
  'ProviderIds',
];

export const LIST_OPTIONS = {
  fields: ITEM_FIELDS,
  enableImageTypes: ['Primary', 'Thumb', 'Backdrop'],
  imageTypeLimit: 1,
  enableUserData: true,
} satisfies Query;

/** A long playlist takes a small server its time, as does a big library one that still gathers its statistics. */
export const LONG_LIST = { timeout: 120_000 };

/** Songs and the files of a book, as they follow each other. */
export const DISC_ORDER = ['ParentIndexNumber', 'IndexNumber', 'SortName'];

export type ItemPage = { items: BaseItemDto[]; total: number; startIndex: number };

type QueryResult = { Items?: unknown; TotalRecordCount?: number; StartIndex?: number } | null;

/** All lists of items come in here. Of another shape, an answer isn't the server's. */
export function itemsIn(list: unknown, { userId }: Query): BaseItemDto[] {
  if (!Array.isArray(list) || !list.every((it) => typeof it === 'object' && it !== null))
    throw unreadableError();
  const items = withNewestPlaces(String(userId), list.map(withPlainOverview));
  keepUserData(String(userId), items);
  return items;
}

/** Nobody reads how many there are in all, and to count them takes the server as long as to find them. */
export async function fetchItems(
  api: ApiClient,
  path: string,
  query: Query,
  options?: RequestOptions,
): Promise<BaseItemDto[]> {
  const answer = await api.get<QueryResult>(path, { ...query, enableTotalRecordCount: false }, options);
  return itemsIn(answer?.Items, query);
}

export async function fetchPage(
  api: ApiClient,
  path: string,
  query: Query,
  options?: RequestOptions,
): Promise<ItemPage> {
  const answer = await api.get<QueryResult>(path, query, options);
  const items = itemsIn(answer?.Items, query);
  return { items, total: answer?.TotalRecordCount ?? items.length, startIndex: answer?.StartIndex ?? 0 };
}

/**
 * The server pages playlists first and then takes out other people's private ones, so a page can come back
 * nearly empty. They are asked for without paging, and the whole answer is the only page.
 */
export async function fetchPlaylists(
  api: ApiClient,
  query: Query,
  options?: RequestOptions,
): Promise<ItemPage> {
  const items = await fetchItems(api, '/Items', { ...query, includeItemTypes: ['Playlist'] }, options);
  return { items, total: items.length, startIndex: 0 };
}

export const BEST_FIRST = {
  sortBy: ['CommunityRating', 'SortName'],
  sortOrder: ['Descending', 'Ascending'],
} satisfies Query;

export async function getItemsByIds(
  api: ApiClient,
  userId: string,
  ids: readonly string[],
  fields = ITEM_FIELDS,
): Promise<BaseItemDto[]> {
  const query = { userId, ...LIST_OPTIONS, fields };
  const requests = idBatches(ids).map((batch) => fetchItems(api, '/Items', { ...query, ids: batch }));
  return (await Promise.all(requests)).flat();
}

/** The server answers in an order of its own, and names an item once that was asked for twice. */
export function orderByIds(items: readonly BaseItemDto[], ids: readonly string[]): BaseItemDto[] {
  const byId = new Map(items.flatMap((item) => (item.Id ? [[normalizeId(item.Id), item] as const] : [])));
  return ids.flatMap((id) => byId.get(normalizeId(id)) ?? []);
}
