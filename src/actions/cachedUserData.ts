import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { Query } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import { queryClient, scopeKey } from '@/api/cache';

type Change = (item: BaseItemDto) => BaseItemDto;

/** Changes an item wherever a request's data holds it: alone, in a list, in pages or in sections. */
function changeWithin(data: unknown, id: string, change: Change): unknown {
  if (Array.isArray(data)) {
    const next = data.map((part) => changeWithin(part, id, change));
    return next.some((part, at) => part !== data[at]) ? next : data;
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

/**
 * Shows a change of the user's data of an item on every screen at once, before the server has it. Returns what
 * takes it back, except where the item was loaded or changed again since.
 */
export function showUserData(scope: AccountScope, id: string, changed: Partial<UserItemDataDto>): () => void {
  const before = new Map<Query, { UserData: BaseItemDto['UserData']; loadedAt: number }>();
  const changeAll = (queries: Iterable<Query>, change: (item: BaseItemDto, query: Query) => BaseItemDto) => {
    for (const query of queries) {
      const { data, dataUpdatedAt: updatedAt } = query.state;
      const next = changeWithin(data, id, (item) => change(item, query));
      if (next !== data) queryClient.setQueryData(query.queryKey, next, { updatedAt });
    }
  };
  changeAll(queryClient.getQueryCache().findAll({ queryKey: scopeKey(scope) }), (item, query) => {
    before.set(query, { UserData: item.UserData, loadedAt: query.state.dataUpdatedAt });
    return { ...item, UserData: { ...item.UserData, ...changed } as UserItemDataDto };
  });
  return () =>
    changeAll(before.keys(), (item, query) => {
      const was = before.get(query);
      const isOurs = Object.entries(changed).every(
        ([key, value]) => item.UserData?.[key as keyof UserItemDataDto] === value,
      );
      return was?.loadedAt === query.state.dataUpdatedAt && isOurs
        ? { ...item, UserData: was.UserData }
        : item;
    });
}
