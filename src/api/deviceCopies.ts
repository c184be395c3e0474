import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import type { QueryFunctionContext, QueryKey } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import { downloadedChildren, downloadedTitles } from '@/downloads/shelf';
import { serverOrLocal, useOnlineStore } from '@/net/reachability';
import { withNewestPlaces } from '@/outbox/newestPlace';
import { outboxStore } from '@/outbox/outbox';
import { isMakeshift, noteMakeshift } from './askAgain';
import { queryClient, queryKeys } from './cache';
import { SHOW_TYPES } from './itemTypes';
import type { ItemPage } from './lists';

// What was taken along answers for the server while that can't be reached.

const serverOrDevice = <T>(
  queryKey: QueryKey,
  server: () => Promise<T>,
  device: () => T | null,
): Promise<T> =>
  serverOrLocal(server, () => {
    const copy = device();
    if (copy !== null) noteMakeshift(queryKey);
    return copy;
  });

/** The device has less of it, of a show with a few saved episodes hardly a name: the rest stays as the server told it. */
function withTold(queryKey: QueryKey, copies: BaseItemDto[]): BaseItemDto[] {
  const data = queryClient.getQueryData<BaseItemDto | BaseItemDto[]>(queryKey) ?? [];
  const told = new Map([data].flat().map((item) => [item.Id, item]));
  return copies.map((copy) => {
    const known = told.get(copy.Id);
    return { ...known, ...copy, UserData: copy.UserData ?? known?.UserData };
  });
}

/** For a query of one item or several. Until it's known whether the server is there, the copy shows. */
export function orDevice<T extends BaseItemDto | BaseItemDto[]>(
  queryKey: QueryKey,
  userId: string,
  server: () => Promise<T>,
  find: () => T | null,
) {
  const device = () => {
    const copy = find();
    if (copy === null) return null;
    const items = withNewestPlaces(userId, withTold(queryKey, [copy].flat()));
    return (Array.isArray(copy) ? items : items[0]) as T;
  };
  return {
    queryFn: () => serverOrDevice(queryKey, server, device),
    placeholderData: () => (useOnlineStore.getState().reachable ? undefined : (device() ?? undefined)),
  };
}

/** For a page of a list. What was loaded of it before is more than what the device has. `favourites`: whether it holds no other. */
export const pageOrDevice = (
  { client, queryKey, pageParam }: QueryFunctionContext<QueryKey, number>,
  types: readonly BaseItemKind[],
  favourites: boolean,
  server: () => Promise<ItemPage>,
): Promise<ItemPage> =>
  serverOrDevice(queryKey, server, () => {
    const isKnown = client.getQueryData(queryKey) !== undefined && !isMakeshift(queryKey);
    const saved = pageParam > 0 || isKnown ? [] : downloadedTitles(types);
    const items = favourites ? saved.filter(({ UserData }) => UserData?.IsFavorite) : saved;
    return items.length ? { items, total: items.length, startIndex: 0 } : null;
  });

const isSpecial = ({ ParentIndexNumber }: BaseItemDto) => ParentIndexNumber === 0;

/** What a show, season or collection goes on with: where the server last said, if that is here, too. */
export function nextOnDevice(scope: AccountScope, { Id, Type }: BaseItemDto): BaseItemDto | null {
  const saved = SHOW_TYPES.includes(Type) ? (downloadedChildren(Id) ?? []) : [];
  const titles = withNewestPlaces(scope.userId, [
    ...saved.filter((title) => !isSpecial(title)),
    ...saved.filter(isSpecial),
  ]);
  const [told] = queryClient.getQueryData<BaseItemDto[]>(queryKeys.nextUp(scope, Id)) ?? [];
  const from = titles.findIndex((title) => title.Id === told?.Id);
  // Of a series it goes on behind the last episode that was seen, whatever was left out before.
  const seen = outboxStore.read().filter(({ userId, played }) => played && userId === scope.userId);
  const last = titles.findLastIndex(
    (title) => Type === 'Series' && !isSpecial(title) && seen.some(({ itemId }) => itemId === title.Id),
  );
  const isNew = ({ UserData }: BaseItemDto) => !UserData?.Played;
  return titles.slice(Math.max(0, from, last + 1)).find(isNew) ?? titles.find(isNew) ?? titles[0] ?? null;
}
