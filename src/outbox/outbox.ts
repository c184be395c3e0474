import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AccountScope } from '@/accounts/book';
import { notBefore, timeNow } from '@/accounts/clock';
import { readJson, writeJson } from '@/accounts/stores';
import {
  isOnlyALook,
  keyOf,
  migrateOutbox,
  ON_ITS_WAY_MS,
  OUTBOX_SCHEMA_VERSION,
  type OutboxStore,
  type PlayedProgressEntry,
  type ProgressEvent,
  record,
} from './rules';

// Played progress that the server did not take waits here until it can be sent.

const STORAGE_KEY = 'downloads.outbox';

export const outboxStore: OutboxStore = {
  read() {
    const entries = migrateOutbox(readJson<unknown>(STORAGE_KEY, null));
    for (const { at, serverId } of entries) notBefore(at, serverId);
    return entries;
  },
  write: (entries) => writeJson(STORAGE_KEY, { schemaVersion: OUTBOX_SCHEMA_VERSION, entries }),
};

/**
 * Keeps the place for an app that is closed before the server has heard of it. Earlier reports may still be on their way
 * then: they must not come after it.
 */
export const keepPlace = (event: ProgressEvent): void =>
  outboxStore.write(record(outboxStore.read(), event, Date.now() + ON_ITS_WAY_MS));

/** Keeps the place until the server has heard of it. Gives what is to show of it, if that is more than a look. */
export function recordPlace(event: ProgressEvent): PlayedProgressEntry | null {
  const entries = record(outboxStore.read(), event);
  outboxStore.write(entries);
  const added = entries.at(-1);
  return added?.at === event.at && !isOnlyALook(added) ? added : null;
}

/**
 * Keeps the user's mark, in place of the place that waits, until the server has it: the app may be closed before.
 * Returns what takes that back.
 */
export function keepMark(scope: AccountScope, item: BaseItemDto, played: boolean): () => void {
  const [itemId, folders, at] = [item.Id ?? '', foldersOf(item), timeNow(scope.serverId)];
  const mark = { ...scope, itemId, folders, played, positionTicks: 0, at };
  const isOfItem = (entry: PlayedProgressEntry) => keyOf(entry) === keyOf(mark);
  const entries = outboxStore.read();
  const others = entries.filter((entry) => !isOfItem(entry));
  try {
    outboxStore.write(record(others, mark, Date.now() + ON_ITS_WAY_MS));
  } catch {
    return () => {};
  }
  return () => {
    const now = outboxStore.read();
    if (now.some((entry) => isOfItem(entry) && entry.at === mark.at))
      outboxStore.write([...now.filter((entry) => !isOfItem(entry)), ...entries.filter(isOfItem)]);
  };
}

/** When the user marked something here that the server has heard of. */
const marks = new Map<string, number>();
export const noteMark = (userId: string, itemId: string, at: number): void => {
  marks.set(`${userId}|${itemId}`, at);
};

/** What has rested in the player since before is no place any more. `ids`: of the item and of what it belongs to. */
export const isMarkedSince = (userId: string, ids: readonly string[], at: number): boolean =>
  ids.some((id) => (marks.get(`${userId}|${id}`) ?? 0) > at);

/** What the item belongs to, for an entry of it. */
export const foldersOf = ({ SeriesId, SeasonId, AlbumId }: BaseItemDto): string[] =>
  [SeriesId, SeasonId, AlbumId].filter((id) => typeof id === 'string');

/** What waits for the item, maybe a newer mark than the one that was lost, needn't wait longer. False when nothing does. */
export function sendSoon(scope: AccountScope, itemId: string): boolean {
  const entries = outboxStore.read();
  const waiting = entries.find((entry) => keyOf(entry) === keyOf({ ...scope, itemId }));
  if (waiting) outboxStore.write(entries.map((it) => (it === waiting ? { ...it, nextTryAt: 0 } : it)));
  return waiting !== undefined;
}

/** The server has heard how things stood at that time, of the item or of the whole series or album. */
export function clearOutboxFor(userId: string, itemId: string, at: number): void {
  const entries = outboxStore.read();
  const others = entries.filter(
    (it) => it.at > at || it.userId !== userId || (it.itemId !== itemId && !it.folders?.includes(itemId)),
  );
  if (others.length < entries.length) outboxStore.write(others);
}

/** For an entry of the item. While one waits already, the item shows that, and not what the server said. */
export function unplayedDateOf(scope: AccountScope, { Id = '', UserData }: BaseItemDto): number | undefined {
  if (UserData?.Played !== false) return undefined;
  const waiting = outboxStore.read().find((it) => keyOf(it) === keyOf({ ...scope, itemId: Id }));
  return waiting ? waiting.unplayedDate : Date.parse(UserData.LastPlayedDate ?? '') || 0;
}

/** The waiting position in ticks: 0 when played, null when nothing waits. */
export const outboxPosition = (serverId: string, userId: string, itemId: string): number | null =>
  outboxStore.read().find((it) => it.serverId === serverId && it.userId === userId && it.itemId === itemId)
    ?.positionTicks ?? null;

export const outboxSize = (): number => outboxStore.read().length;
