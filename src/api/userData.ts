import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { timeNow } from '@/accounts/clock';
import { unreadableError } from '@/accounts/errors';
import { keepPlayed, keepUserData } from '@/downloads/userData';
import { clearOutboxFor, noteMark, outboxSize } from '@/outbox/outbox';
import { allTurns, inTurn } from '@/outbox/turns';
import { SHOW_TYPES } from './itemTypes';
import { fetchItems } from './lists';

/** The server marks the episodes of a series one by one. */
const SHOW_TIMEOUT_MS = 120_000;

/** The server answers a change with the item's new state. Whatever else comes is not its word. */
export function checkUserData(answer: unknown): void {
  if (typeof (answer as UserItemDataDto | null)?.Played !== 'boolean') throw unreadableError();
}

/** What the server has. Lists and pages show what it has yet to hear, too. */
export async function getUserData(
  api: ApiClient,
  userId: string,
  itemId: string,
): Promise<Partial<UserItemDataDto>> {
  const query = { userId, ids: [itemId], enableImages: false };
  const { Items } = await api.get<{ Items?: BaseItemDto[] }>('/Items', query);
  return Items?.[0]?.UserData ?? {};
}

export async function setFavorite(
  api: ApiClient,
  userId: string,
  itemId: string,
  favourite: boolean,
): Promise<void> {
  const path = `/UserFavoriteItems/${pathId(itemId)}`;
  const answer = await inTurn(path, () =>
    favourite ? api.post(path, undefined, { userId }) : api.delete(path, { userId }),
  );
  checkUserData(answer);
  keepUserData(userId, [{ Id: itemId, UserData: { IsFavorite: favourite } }]);
}

/** Comes after the reports of all that was watched before. `type`: of what holds several titles. */
export async function setPlayed(
  api: ApiClient,
  userId: string,
  itemId: string,
  played: boolean,
  type?: BaseItemDto['Type'],
): Promise<void> {
  const path = `/UserPlayedItems/${pathId(itemId)}`;
  const options = SHOW_TYPES.includes(type) ? { timeout: SHOW_TIMEOUT_MS } : undefined;
  const at = timeNow(api.key?.serverId ?? undefined);
  const mark = async () => {
    const answer = played
      ? await api.post(path, undefined, { userId }, options)
      : await api.delete(path, { userId }, options);
    noteMark(userId, itemId, at);
    return answer;
  };
  checkUserData(await inTurn(itemId, mark, allTurns()));
  // A place that still waits to be sent would undo it.
  clearOutboxFor(userId, itemId, at);
  keepPlayed(userId, itemId, played);
  // A title doesn't tell the collections that it is in.
  if (type !== 'BoxSet' || !outboxSize()) return;
  const titles = await fetchItems(api, '/Items', { userId, parentId: itemId }).catch(() => []);
  for (const { Id = '' } of titles) clearOutboxFor(userId, Id, at);
}

/** Removes the item's files from the server's disk. */
export const deleteItem = async (api: ApiClient, itemId: string): Promise<void> => {
  await api.change('delete', `/Items/${pathId(itemId)}`);
};
