import { getApi } from '@/accounts/client';
import { type Session, useSessionStore } from '@/accounts/session';
import { setCustomPrefs } from '@/api/prefs';
import { createSerialRunner } from '@/net/gates';
import { isOffline, useOnlineStore } from '@/net/reachability';
import { onAppState } from '@/platform/appState';
import { bindSession } from '../binding';
import { warn } from '../errors';
import { iptvState, scopeId, useIptvStore } from '../store';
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
const PUSH_AFTER_MS = 3000;
const PULL_EVERY_MS = 30_000;
/** While a film plays, its place is saved every ten seconds. The server hears of it about once a minute. */
const WATCHED_EVERY_MS = 60_000;
const WATCHED_AFTER_MS = 12_000;

type Kind = 'pull' | 'push';
let pending: Kind | null = null;
let pulledAt = 0;

const runner = createSerialRunner(async () => {
  const kind = pending ?? 'push';
  pending = null;
  await cycle(kind).catch((failure) => warn('account sync failed', failure));
});

function pull(): void {
  pending = 'pull';
  pulledAt = Date.now();
  void runner.request();
}

function push(): void {
  pending ??= 'push';
  void runner.request();
}

/** For screens and moments at which the user may expect news from another device. */
export function syncSoon(): void {
  const isRecent = Math.abs(Date.now() - pulledAt) < PULL_EVERY_MS;
  if (useSessionStore.getState().session && !isRecent) pull();
}

// A cycle

async function cycle(kind: Kind): Promise<void> {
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

// What starts a cycle

/** One run, some time after the last call. */
function createDelay(run: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const clear = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  return {
    clear,
    start(ms: number): void {
      clear();
      timer = setTimeout(() => {
        timer = undefined;
        run();
      }, ms);
    },
    isRunning: () => timer !== undefined,
  };
}

let isStarted = false;

/** Starts once and for good. */
export function startIptvSync(): void {
  if (isStarted) return;
  isStarted = true;
  bindSession();
  const changed = createDelay(push);
  let toldAt = 0;
  const watched = createDelay(() => {
    toldAt = Date.now();
    push();
  });

  useIptvStore.subscribe(({ scope, providers, lists }, before) => {
    if (scope !== before.scope) return;
    if (providers !== before.providers || lists !== before.lists) changed.start(PUSH_AFTER_MS);
  });
  useVodStore.subscribe(({ vodLists }, before) => {
    if (vodLists === before.vodLists) return;
    const isRecent = Math.abs(Date.now() - toldAt) < WATCHED_EVERY_MS;
    watched.start(isRecent ? WATCHED_AFTER_MS : PUSH_AFTER_MS);
  });
  useSessionStore.subscribe(({ session }, { session: before }) => {
    if (session?.serverId === before?.serverId && session?.userId === before?.userId) return;
    changed.clear();
    watched.clear();
    runner.reset();
    pending = null;
    if (session) pull();
  });
  useOnlineStore.subscribe(({ reachable }, before) => {
    if (reachable && !before.reachable) pull();
  });
  onAppState((state) => {
    if (state === 'active') return syncSoon();
    // Timers stop behind other apps, and the app may be ended there.
    if (!changed.isRunning() && !watched.isRunning()) return;
    changed.clear();
    watched.clear();
    push();
  });
  if (useSessionStore.getState().session) pull();
}
