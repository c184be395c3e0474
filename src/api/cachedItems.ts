import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { Query } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import { queryClient, scopeKey } from './cache';

/** Null takes the item out of its list. */
type Change = (item: BaseItemDto) => BaseItemDto | null;

/** Changes an item wherever a request's data holds it: alone, in a list, in pages or in sections. */
function changeWithin(data: unknown, id: string, change: Change): unknown {
  if (Array.isArray(data)) {
    const next = data.map((part) => changeWithin(part, id, change));
    return next.some((part, at) => part !== data[at]) ? next.filter((part) => part !== null) : data;
  }
  if (typeof data !== 'object' || data === null) return data;
  const item = data as BaseItemDto;
  if (item.Id) return item.Id === id ? change(item) : data;
  for (const key of ['pages', 'items', 'Items']) {
    const part = (data as Record<string, unknown>)[key];
    const next = changeWithin(part, id, change);
    if (next !== part) return { ...data, [key]: next };
  }
  return data;
}

export const queriesOf = (scope: AccountScope): Query[] =>
  queryClient.getQueryCache().findAll({ queryKey: scopeKey(scope) });

/** Changes an item on every screen at once. */
export function changeCachedItem(
  queries: Iterable<Query>,
  id: string,
  change: (item: BaseItemDto, query: Query) => BaseItemDto,
): void {
  for (const query of queries) {
    const { data, dataUpdatedAt: updatedAt, fetchMeta } = query.state;
    const next = changeWithin(data, id, (item) => change(item, query));
    if (next === data) continue;
    queryClient.setQueryData(query.queryKey, next, { updatedAt });
    // A further page brings those before it back as they were when it was asked for.
    if (fetchMeta) query.promise?.then(() => changeCachedItem([query], id, change)).catch(() => {});
  }
}

/** Takes an item that is gone out of every list that shows it. */
export function dropCachedItem(scope: AccountScope, id: string): void {
  for (const query of queriesOf(scope)) {
    const { data, dataUpdatedAt: updatedAt } = query.state;
    const next = changeWithin(data, id, () => null);
    if (next && next !== data) queryClient.setQueryData(query.queryKey, next, { updatedAt });
  }
}
