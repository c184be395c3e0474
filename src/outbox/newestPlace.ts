import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { outboxStore } from './outbox';
import { isOnlyALook, isOutdated, withPlace } from './rules';

/**
 * The items as the user left them: what the server couldn't be told yet counts where it is newer than what the
 * server knows. Every item that comes from a server goes through this.
 */
export function withNewestPlaces<T extends BaseItemDto>(userId: string, items: T[]): T[] {
  const waiting = outboxStore.read().filter((entry) => entry.userId === userId && !isOnlyALook(entry));
  if (!waiting.length) return items;
  const byItem = new Map(waiting.map((entry) => [entry.itemId, entry]));
  return items.map((item) => {
    const entry = byItem.get(item.Id ?? '');
    return entry && !isOutdated(entry, item.UserData) ? withPlace(item, entry) : item;
  });
}

/** Where a title starts and what its page shows. */
export const withNewestPlace = <T extends BaseItemDto>(userId: string, item: T): T =>
  withNewestPlaces(userId, [item])[0] ?? item;
