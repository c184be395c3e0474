import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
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
 * takes it back.
 */
export function showUserData(scope: AccountScope, id: string, changed: Partial<UserItemDataDto>): () => void {
  const apply = (change: Change) => {
    for (const { queryKey, state } of queryClient.getQueryCache().findAll({ queryKey: scopeKey(scope) })) {
      const next = changeWithin(state.data, id, change);
      if (next !== state.data)
        queryClient.setQueryData(queryKey, next, { updatedAt: state.dataUpdatedAt || undefined });
    }
  };
  const before = new Map<UserItemDataDto, UserItemDataDto | undefined>();
  apply((item) => {
    const UserData = { ...item.UserData, ...changed } as UserItemDataDto;
    before.set(UserData, item.UserData);
    return { ...item, UserData };
  });
  // What was loaded since is newer than both.
  return () =>
    apply((item) =>
      item.UserData && before.has(item.UserData) ? { ...item, UserData: before.get(item.UserData) } : item,
    );
}
