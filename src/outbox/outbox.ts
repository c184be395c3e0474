import { type AccountScope, findUser } from '@/accounts/book';
import { type ApiClient, getApi } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { tokenFor, useSessionStore } from '@/accounts/session';
import { readJson, writeJson } from '@/accounts/stores';
import { getItem } from '@/api/browse';
import { queryClient, queryKeys } from '@/api/cache';
import { updatePlayState } from '@/api/playback';
import { getCurrentUser } from '@/api/server';
import { setPlayed } from '@/api/userData';
import { checkConnection, connectionOf } from '@/net/connection';
import { isOffline } from '@/net/reachability';
import {
  flushByAccount,
  keyOf,
  migrateOutbox,
  OUTBOX_SCHEMA_VERSION,
  type OutboxStore,
  type OutboxTransport,
  type PlayedProgressEntry,
  type ProgressEvent,
  record,
} from './rules';

// Played progress that the server did not take waits here until it can be sent.

const STORAGE_KEY = 'downloads.outbox';

export const outboxStore: OutboxStore = {
  read: () => migrateOutbox(readJson<unknown>(STORAGE_KEY, null)),
  write: (entries) => writeJson(STORAGE_KEY, { schemaVersion: OUTBOX_SCHEMA_VERSION, entries }),
};

export const addToOutbox = (event: ProgressEvent): void =>
  outboxStore.write(record(outboxStore.read(), event));

const findEntry = (serverId: string, userId: string, itemId: string) =>
  outboxStore.read().find((entry) => keyOf(entry) === keyOf({ serverId, userId, itemId }));

export function clearOutboxFor(serverId: string, userId: string, itemId: string): void {
  const entry = findEntry(serverId, userId, itemId);
  if (entry) outboxStore.write(outboxStore.read().filter((it) => keyOf(it) !== keyOf(entry)));
}

/** The waiting position in ticks: 0 when played, null when nothing waits. */
export const outboxPosition = (serverId: string, userId: string, itemId: string): number | null =>
  findEntry(serverId, userId, itemId)?.positionTicks ?? null;

export const outboxSize = (): number => outboxStore.read().length;

export function hasOtherAccountEntries(): boolean {
  const { session } = useSessionStore.getState();
  return outboxStore
    .read()
    .some(({ serverId, userId }) => serverId !== session?.serverId || userId !== session.userId);
}

// Sending

async function send(api: ApiClient, entry: PlayedProgressEntry): Promise<boolean> {
  const { userId, itemId, at, played } = entry;
  try {
    const { UserData } = await getItem(api, userId, itemId);
    // The server keeps whatever comes last: what was watched elsewhere since must not be undone.
    if (UserData?.LastPlayedDate && Date.parse(UserData.LastPlayedDate) > at) return false;
    await updatePlayState(api, userId, itemId, entry);
    return true;
  } catch (error) {
    if (describeError(error).kind !== 'forbidden') throw error;
    // Outside the hours in which the account may use the server, this fails as well: it is tried again later.
    await getCurrentUser(api);
    if (played) await setPlayed(api, userId, itemId, true);
    return played;
  }
}

/** The address at which another saved account's server can be reached now. */
async function addressFor({ serverId }: AccountScope): Promise<string | null> {
  const { session } = useSessionStore.getState();
  if (session?.serverId === serverId) return isOffline() ? null : session.serverUrl;
  return (await checkConnection(serverId)) ? connectionOf(serverId).url : null;
}

async function accountTransport(account: AccountScope): Promise<OutboxTransport | null> {
  const token = findUser(useSessionStore.getState().accounts, account) && tokenFor(account);
  const address = token && (await addressFor(account));
  if (!address) return null;
  const api = getApi(address, token);
  return { send: (entry) => send(api, entry) };
}

let running: Promise<number> | null = null;

/** Sends what waits, also for other saved accounts. Gives the number of entries sent. */
export function flushOutbox(): Promise<number> {
  running ??= flushAll().finally(() => {
    running = null;
  });
  return running;
}

async function flushAll(): Promise<number> {
  const results = await flushByAccount(outboxStore, accountTransport, {
    now: Date.now,
    classify: (error) => (describeError(error).kind === 'notFound' ? 'drop' : 'retry'),
  });
  for (const { account, sent } of results) if (sent) refresh(account);
  return results.reduce((sum, { sent }) => sum + sent, 0);
}

function refresh(account: AccountScope): void {
  const all = queryKeys.all(account);
  for (const kind of ['resume', 'nextUp', 'item'])
    void queryClient.invalidateQueries({ queryKey: [...all, kind] });
}
