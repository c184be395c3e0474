import { startReachability, useOnlineStore } from '@/net/reachability';
import { flushOutbox, flushWholeOutbox } from '@/outbox/sending';

const FLUSH_EVERY_MS = 120_000;

let started = false;

/** Brings what was watched offline to its servers, for the life of the app and whoever is signed in. */
export function startOfflineServices(): void {
  if (started) return;
  started = true;
  startReachability();
  useOnlineStore.subscribe(({ reachable }, before) => {
    if (reachable && !before.reachable) void flushWholeOutbox();
  });
  void flushOutbox();
  setInterval(() => void flushOutbox(), FLUSH_EVERY_MS);
}
