import { useOnlineStore } from '@/net/reachability';
import { flushExtensionReports } from './reportOutbox';

const SEND_EVERY_MS = 120_000;

function send(): void {
  flushExtensionReports().catch((failure: unknown) =>
    console.warn('[extensions] reports were not sent', failure instanceof Error ? failure.name : 'error'),
  );
}

let started = false;

/** Tells the extensions what was played, for the life of the app and whoever is signed in. */
export function startExtensionReports(): void {
  if (started) return;
  started = true;
  useOnlineStore.subscribe(({ reachable }, before) => {
    if (reachable && !before.reachable) send();
  });
  send();
  setInterval(send, SEND_EVERY_MS);
}
