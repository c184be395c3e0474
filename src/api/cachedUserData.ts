import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { Query } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import { recordPlace } from '@/outbox/outbox';
import { type ProgressEvent, withPlace } from '@/outbox/rules';
import { drawBehind } from './behindPlayer';
import { changeCachedItem, queriesOf } from './cachedItems';

/**
 * Shows a change of the user's data of an item on every screen at once, before the server has it. Returns what
 * takes it back, except where the item was loaded or changed again since.
 */
export function showUserData(scope: AccountScope, id: string, changed: Partial<UserItemDataDto>): () => void {
  const before = new Map<Query, { UserData: BaseItemDto['UserData']; loadedAt: number }>();
  changeCachedItem(queriesOf(scope), id, (item, query) => {
    before.set(query, { UserData: item.UserData, loadedAt: query.state.dataUpdatedAt });
    return { ...item, UserData: { ...item.UserData, ...changed } as UserItemDataDto };
  });
  return () =>
    changeCachedItem(before.keys(), id, (item, query) => {
      const was = before.get(query);
      const isOurs = Object.entries(changed).every(
        ([key, value]) => item.UserData?.[key as keyof UserItemDataDto] === value,
      );
      return was?.loadedAt === query.state.dataUpdatedAt && isOurs
        ? { ...item, UserData: was.UserData }
        : item;
    });
}

/** Keeps the place until the server has heard of it, and shows it wherever the item stands. */
export function addToOutbox(event: ProgressEvent): void {
  const added = recordPlace(event);
  if (added)
    drawBehind(() => changeCachedItem(queriesOf(event), event.itemId, (item) => withPlace(item, added)));
}
