import { create } from 'zustand';
import { setAnswerHandler, setNetworkErrorHandler } from '@/accounts/client';
import { describeError, offlineError } from '@/accounts/errors';
import { doubtHomes } from '@/accounts/gatekeeper';
import type { Key } from '@/accounts/keys';
import { useSessionStore } from '@/accounts/session';
import { wait } from '@/basics/wait';
import { onAppState } from '@/platform/appState';
import { onNetworkChange } from '@/platform/network';
import { answersLate, checkConnection, connectionOf, forgetOtherConnections } from './connection';

const TICK_MS = 10_000;
const CHECK_EVERY_MS = 120_000;
const CHECK_EVERY_OFFLINE_MS = 30_000;
const REPORT_IGNORED_MS = 5000;
const PATIENCE_OFFLINE_MS = 2000;
/** After a loss: most are hiccups, over long before the next regular check. */
const RECHECK_PAUSES_MS = [1000, 2000, 4000, 8000];

type OnlineState = {
  /** Whether the session's server is there; null while nobody knows, as before the first check of an account. */
  reachable: boolean | null;
  checkedAt: number;
  /** Grows with each loss of the connection, so that one loss can be told from the next. */
  offlineCount: number;
};

export const useOnlineStore = create<OnlineState>()(() => ({
  reachable: null,
  checkedAt: 0,
  offlineCount: 0,
}));

export const isOffline = (): boolean => useOnlineStore.getState().reachable === false;

const MOMENT_MS = 1500;
const useShownLoss = create(() => ({ isLost: false }));
let moment: ReturnType<typeof setTimeout> | undefined;
useOnlineStore.subscribe(({ reachable }, before) => {
  if (reachable === before.reachable) return;
  clearTimeout(moment);
  const show = () => useShownLoss.setState({ isLost: reachable === false });
  if (before.reachable && !reachable) moment = setTimeout(show, MOMENT_MS);
  else show();
});

/** For screens. Between two networks a phone has none for a moment, and no row should jump for that. */
export const useOffline = (): boolean => useShownLoss(({ isLost }) => isLost);

const sessionServer = () => useSessionStore.getState().session?.serverId;

function note(reachable: boolean): void {
  const { offlineCount } = useOnlineStore.getState();
  const isLost = !reachable && !isOffline();
  useOnlineStore.setState({
    reachable,
    checkedAt: Date.now(),
    offlineCount: isLost ? offlineCount + 1 : offlineCount,
  });
  if (isLost) void recheckSoon();
}

/** Grows with each sign of life, and when the device may have moved: older checks can't say any more that nobody is there. */
let news = 0;

/**
 * Whether the session's server is there. One that says nothing may only be slow: for as long as it is waited for, nobody
 * knows.
 */
export async function checkServer(): Promise<boolean> {
  const serverId = sessionServer();
  if (serverId === undefined) return true;
  const before = news;
  let answers = await checkConnection(serverId);
  if (!answers && connectionOf(serverId).checking) {
    if (useOnlineStore.getState().reachable && news === before) useOnlineStore.setState({ reachable: null });
    answers = await answersLate(serverId);
  }
  if (sessionServer() === serverId && (answers || news === before)) note(answers);
  return answers;
}

/** The same for somebody who waits for what broke off: a server that says nothing is as good as gone, until it answers. */
export async function answersNow(): Promise<boolean> {
  const serverId = sessionServer();
  const answers = await checkConnection(serverId);
  if (serverId !== undefined && sessionServer() === serverId) note(answers);
  return answers;
}

async function recheckSoon(): Promise<void> {
  const serverId = sessionServer();
  const { offlineCount } = useOnlineStore.getState();
  const isSameLoss = () =>
    sessionServer() === serverId && isOffline() && useOnlineStore.getState().offlineCount === offlineCount;
  if (serverId !== undefined && (await answersLate(serverId)) && isSameLoss()) return note(true);
  for (const pause of RECHECK_PAUSES_MS) {
    await wait(pause);
    if (!isSameLoss()) return;
    await checkServer();
  }
}

/** An answer to the account's own request says more than any probe. */
function noteAnswer(key: Key): void {
  const { session } = useSessionStore.getState();
  if (session?.key !== key) return;
  news++;
  if (useOnlineStore.getState().reachable) return;
  const wasOffline = isOffline();
  note(true);
  if (wasOffline) void checkConnection(session.serverId);
}

/** Also true after the clock was set back: the last check may seem to lie ahead. */
function isOlderThan(ms: number, { checkedAt }: { checkedAt: number }): boolean {
  const age = Date.now() - checkedAt;
  return age < 0 || age >= ms;
}

/** Also for the server of an account that isn't in front: its downloads go on, and it may answer elsewhere by now. */
export function reportNetworkError(serverId = sessionServer()): void {
  const isOther = serverId !== undefined && serverId !== sessionServer();
  const last = isOther ? connectionOf(serverId) : useOnlineStore.getState();
  if (isOlderThan(REPORT_IGNORED_MS + 1, last)) void (isOther ? checkConnection(serverId) : checkServer());
}

/** The device may be in another home by now. */
function lookAround(): void {
  news++;
  doubtHomes();
  forgetOtherConnections(sessionServer());
  void checkServer();
}

let started = false;

/** Keeps an eye on the session's server for the life of the app. */
export function startReachability(): void {
  if (started) return;
  started = true;
  void checkServer();
  setNetworkErrorHandler((key) => reportNetworkError(key?.serverId ?? undefined));
  setAnswerHandler(noteAnswer);
  watchNetwork();
  useSessionStore.subscribe(({ session }, { session: before }) => {
    if (session?.key === before?.key) return;
    const isSame = session?.serverId === before?.serverId && session?.userId === before?.userId;
    // What waits for a lost server must hear that it is back.
    if (!isSame || !isOffline()) useOnlineStore.setState({ reachable: null, checkedAt: 0 });
    void checkServer();
  });
  onAppState((state) => {
    if (state === 'active') lookAround();
  });
  setInterval(() => {
    const every = isOffline() ? CHECK_EVERY_OFFLINE_MS : CHECK_EVERY_MS;
    if (isOlderThan(every, useOnlineStore.getState())) void checkServer();
  }, TICK_MS);
}

function watchNetwork(): void {
  let told = false;
  try {
    onNetworkChange(() => {
      // The first call only tells what the network is.
      if (told) lookAround();
      told = true;
    });
  } catch {
    // The other occasions for a check remain.
  }
}

export function isNetworkError(error: unknown): boolean {
  const { kind } = describeError(error);
  return kind === 'offline' || kind === 'timeout' || kind === 'unreadable';
}

/** A long list may take minutes, but nobody waits as long for a server that is gone. If it answers, it's asked anew. */
function unlessLost<T>(answer: Promise<T>): Promise<T> {
  let end = () => {};
  const lost = new Promise<never>((_, reject) => {
    let patience: ReturnType<typeof setTimeout> | undefined;
    const look = () => {
      if (isOffline()) patience ??= setTimeout(() => reject(offlineError()), PATIENCE_OFFLINE_MS);
      else patience = void clearTimeout(patience);
    };
    const unsubscribe = useOnlineStore.subscribe(look);
    end = () => {
      unsubscribe();
      clearTimeout(patience);
    };
    look();
  });
  return Promise.race([answer, lost]).finally(end);
}

/** The server's answer, or the device's own copy while the server can't be reached. */
export async function serverOrLocal<T>(server: () => Promise<T>, local: () => T | null): Promise<T> {
  const known = isOffline() ? local() : null;
  if (known !== null) return known;
  try {
    return await unlessLost(server());
  } catch (error) {
    if (!isNetworkError(error)) throw error;
    reportNetworkError();
    const copy = local();
    if (copy === null) throw error;
    return copy;
  }
}
