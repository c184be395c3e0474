import type { AccountScope } from '@/accounts/book';
import { getApi } from '@/accounts/client';
import { type Session, useSessionStore } from '@/accounts/session';
import { setCustomPrefs } from '@/api/prefs';
import { isOffline } from '@/net/reachability';
import { PUSH_AFTER_MS, SyncDriver, type SyncKind } from '@/sync/driver';
import { bindSession } from '../binding';
import { warn } from '../errors';
import { removeSecrets } from '../secrets';
import { iptvState, loadProviders, scopeId, useIptvStore } from '../store';
import { useVodStore } from '../vod/store';
import { applySynced } from './apply';
import { loadMeta, readLocal, saveMeta } from './device';
import { meet } from './meet';
import { observe } from './observe';
import { planIsEmpty } from './plan';
import type { SyncMeta } from './records';
import { isKnownAdmin, PREFS_CLIENT, pullShared, runShares } from './sharing';

// The user's providers, favourites and places in films follow to every device of the account: a pull looks what the
// others changed, a push only goes to the server when something changed here.

const SYNC_PREFS_ID = 'quorvane-iptv';
/** While a film plays, its place is saved every ten seconds. The server hears of it about once a minute. */
const WATCHED_EVERY_MS = 60_000;
const WATCHED_AFTER_MS = 12_000;

const driver = new SyncDriver((kind) => cycle(kind).catch((failure) => warn('account sync failed', failure)));

/** For screens and moments at which the user may expect news from another device. */
export const syncSoon = (): void => driver.soon();

/** Before the account is signed out. Another device may have written over what the server was told. */
export const syncLast = (): Promise<void> => cycle('last');

/**
 * After a sign-out, on a device that may be given away: the server gives the logins back to whoever signs in again. What
 * it hasn't heard of stays.
 */
export function forgetLogins(account: AccountScope): void {
  const { dirty, agreedOn } = loadMeta(account);
  if (dirty || !agreedOn) return;
  for (const id of loadProviders(account).order) removeSecrets(id, scopeId(account));
}

// A cycle

async function cycle(kind: SyncKind | 'last'): Promise<void> {
  const { session } = useSessionStore.getState();
  if (!session) return;
  bindSession();
  const isCurrent = () => iptvState().scope === scopeId(session);
  if (!isCurrent()) return;
  const { dirty } = noteChanges(session);
  if ((kind === 'push' && !dirty) || isOffline()) return;
  const isChanged = await exchange(session, isCurrent);
  if (kind === 'pull' && isCurrent()) await pullShared();
  if (!isCurrent()) return;
  if (kind === 'pull') void runShares(false);
  else if (isChanged && isKnownAdmin(session)) void runShares(true);
}

/** Also without a connection: a change counts from the time at which it was made. */
function noteChanges(account: Session): SyncMeta {
  const before = loadMeta(account);
  const seen = observe(before, readLocal(), Date.now());
  if (seen === before) return before;
  const meta = { ...seen, dirty: true };
  saveMeta(account, meta);
  return meta;
}

/**
 * Tells whether the server's record was changed. Nothing is waited for between reading it, changing what is here and
 * writing it: no change that the user makes meanwhile can be lost.
 */
async function exchange(account: Session, isCurrent: () => boolean): Promise<boolean> {
  let isChanged = false;
  let files: Promise<unknown> | undefined;
  const { serverUrl, key, userId } = account;
  await setCustomPrefs(getApi(serverUrl, key), userId, SYNC_PREFS_ID, PREFS_CLIENT, (prefs) => {
    if (!isCurrent()) throw new Error('The account was changed.');
    const local = readLocal();
    const { plan, meta, prefs: wanted, isTooLong } = meet(local, loadMeta(account), prefs, Date.now());
    if (!plan) return prefs;
    if (!planIsEmpty(plan, local)) files = applySynced(plan);
    isChanged = wanted !== prefs;
    saveMeta(account, { ...meta, dirty: isChanged || isTooLong });
    if (isTooLong) throw new Error('too large');
    return wanted;
  });
  const told = loadMeta(account);
  if (told.dirty && isCurrent()) saveMeta(account, { ...told, dirty: false });
  await files;
  return isChanged;
}

/** Starts once and for good. */
export function startIptvSync(): void {
  bindSession();
  if (!driver.start()) return;
  let toldAt = 0;
  useIptvStore.subscribe(({ scope, providers, lists }, before) => {
    if (scope !== before.scope) return;
    if (providers !== before.providers || lists !== before.lists) driver.changed('lists');
  });
  useVodStore.subscribe(({ vodLists, isWatching }, before) => {
    if (vodLists === before.vodLists && isWatching === before.isWatching) return;
    const isRecent = isWatching && Math.abs(Date.now() - toldAt) < WATCHED_EVERY_MS;
    driver.changed('places', isRecent ? WATCHED_AFTER_MS : PUSH_AFTER_MS, () => {
      toldAt = Date.now();
    });
  });
}
