import { useSessionStore } from '@/accounts/session';
import { isSomethingAwaited, refetchFailed, refetchFailedInTime } from '@/api/askAgain';
import { flushOutbox, flushWholeOutbox } from '@/api/sendOutbox';
import { isOffline, reportNetworkError, startReachability, useOnlineStore } from '@/net/reachability';
import { ON_ITS_WAY_MS } from '@/outbox/rules';
import { currentAppState } from '@/platform/appState';

const FLUSH_EVERY_MS = 120_000;
const LOOK_EVERY_MS = 5000;

let started = false;

/** Catches up with servers that are back, for the life of the app and whoever is signed in. */
export function startOfflineServices(): void {
  if (started) return;
  started = true;
  startReachability();
  useOnlineStore.subscribe(({ reachable }, before) => {
    if (!reachable || before.reachable) return;
    refetchFailed();
    void flushWholeOutbox();
  });
  useSessionStore.subscribe(({ session }, { session: before }) => {
    if (session?.key === before?.key && session?.serverUrl !== before?.serverUrl) refetchFailed();
  });
  setInterval(() => {
    // Music and downloads keep the time running while nobody looks at a page.
    if (currentAppState() === 'background') return;
    if (!isOffline()) refetchFailedInTime();
    else if (isSomethingAwaited()) reportNetworkError();
  }, LOOK_EVERY_MS);
  void flushOutbox();
  // What was on its way when the app was closed has arrived by now.
  setTimeout(() => void flushOutbox(), ON_ITS_WAY_MS);
  setInterval(() => void flushOutbox(), FLUSH_EVERY_MS);
}
