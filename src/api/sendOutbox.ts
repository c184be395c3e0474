import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { accessFor, useSessionStore } from '@/accounts/session';
import { checkConnection, connectionOf } from '@/net/connection';
import { isNetworkError, isOffline } from '@/net/reachability';
import { outboxStore } from '@/outbox/outbox';
import {
  flushByAccount,
  isOutdated,
  isSame,
  type OutboxTransport,
  type PlayedProgressEntry,
  wake,
} from '@/outbox/rules';
import { inTurn } from '@/outbox/turns';
import { getItem } from './browse';
import { queryClient, queryKeys } from './cache';
import { reportPlaybackStopped, updatePlayState } from './playback';
import { getCurrentUser } from './server';
import { forgetTold, leftPlaying } from './toldPlaying';
import { setPlayed } from './userData';

/** False when there is nothing to tell: the server knows better, or has been told meanwhile. */
const send = (api: ApiClient, entry: PlayedProgressEntry): Promise<boolean> =>
  inTurn(entry.itemId, async () => {
    const { userId, itemId } = entry;
    if (!outboxStore.read().some((it) => isSame(it, entry))) return false;
    const { UserData } = await getItem(api, userId, itemId);
    // What was watched elsewhere since must not be undone.
    if (isOutdated(entry, UserData)) return false;
    await updatePlayState(api, userId, itemId, entry);
    return true;
  });

/** The server's own word that an item is gone; a proxy that answers 404 for it sends no record. */
const isGone = (error: unknown) => {
  const { status, data } = (error as { response?: { status?: number; data?: unknown } }).response ?? {};
  return (
    status === 404 && typeof data === 'object' && data !== null && 'status' in data && data.status === 404
  );
};

/** What the server refuses for good is given up, but only while it knows this account. */
async function sendOrGiveUp(api: ApiClient, entry: PlayedProgressEntry, isRefused = false): Promise<boolean> {
  try {
    return await send(api, entry);
  } catch (error) {
    const isForbidden = describeError(error).kind === 'forbidden';
    if (!isForbidden && !isGone(error)) throw error;
    // Outside the hours in which the account may use the server, this fails as well.
    const { Id } = await getCurrentUser(api);
    if (Id !== entry.userId) throw error;
    // What stands between may have refused this one request.
    if (isForbidden && !isRefused) return sendOrGiveUp(api, entry, true);
    if (!isForbidden || !entry.played) return false;
    await setPlayed(api, entry.userId, entry.itemId, true);
    return true;
  }
}

async function isReached({ serverId }: AccountScope): Promise<boolean> {
  if (useSessionStore.getState().session?.serverId === serverId) return !isOffline();
  // Of a slow one only an earlier check has heard, after its end.
  return (await checkConnection(serverId)) || connectionOf(serverId).status === 'connected';
}

async function accountTransport(account: AccountScope): Promise<OutboxTransport | null> {
  const api = accessFor(account)?.api;
  if (!api || !(await isReached(account))) return null;
  return { send: (entry) => sendOrGiveUp(api, entry) };
}

let running: Promise<number> | null = null;

/** Sends what is due, also for other saved accounts. Gives the number of entries sent. */
export function flushOutbox(): Promise<number> {
  running ??= flushAll().finally(() => {
    running = null;
  });
  return running;
}

/** For the moment when a server is back: what failed before doesn't wait any longer. */
export async function flushWholeOutbox(): Promise<number> {
  await running?.catch(() => {});
  const entries = outboxStore.read();
  if (entries.some(({ nextTryAt }) => nextTryAt > 0)) outboxStore.write(wake(entries));
  return flushOutbox();
}

/** Of the place nothing is said here: that is in the outbox, or the server had it. */
async function endLeftPlaying(): Promise<void> {
  const left = leftPlaying();
  const api = left && accessFor(left)?.api;
  if (!api || !(await isReached(left))) return;
  const { itemId } = left;
  await inTurn(itemId, async () => {
    if (leftPlaying()?.itemId !== itemId) return;
    await reportPlaybackStopped(api, { ItemId: itemId, Failed: true });
    forgetTold(itemId);
  });
}

async function flushAll(): Promise<number> {
  // What fails has another try with the next round.
  await endLeftPlaying().catch(() => {});
  const results = await flushByAccount(outboxStore, accountTransport, {
    now: Date.now,
    isOffline: isNetworkError,
  });
  for (const { account, sent } of results) if (sent) refresh(account);
  return results.reduce((sum, { sent }) => sum + sent, 0);
}

function refresh(account: AccountScope): void {
  const all = queryKeys.all(account);
  for (const kind of ['resume', 'nextUp', 'item'])
    void queryClient.invalidateQueries({ queryKey: [...all, kind] });
}
