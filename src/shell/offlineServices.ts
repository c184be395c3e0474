import { startDownloads } from '@/downloads/port';
import { flushExtensionReports } from '@/extensions/port';
import { startReachability, useOnlineStore } from '@/net/reachability';
import { flushOutbox, hasOtherAccountEntries } from '@/outbox/outbox';

const FLUSH_EVERY_MS = 120_000;

function sendExtensionReports(): void {
  flushExtensionReports().catch((failure: unknown) =>
    console.warn('[extensions] reports were not sent', failure instanceof Error ? failure.name : 'error'),
  );
}

function flush(): void {
  void flushOutbox();
  sendExtensionReports();
}

let started = false;

/** Brings what was watched offline to its servers, for the life of the app and whoever is signed in. */
export function startOfflineServices(): void {
  if (started) return;
  started = true;
  startReachability();
  startDownloads();
  useOnlineStore.subscribe(({ reachable }, before) => {
    if (reachable && !before.reachable) flush();
  });
  flush();
  setInterval(() => {
    if (hasOtherAccountEntries()) void flushOutbox();
    sendExtensionReports();
  }, FLUSH_EVERY_MS);
}
