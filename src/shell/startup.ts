import { useEffect } from 'react';
import { storage } from '@/accounts/stores';
import { applyLiteQueryCache } from '@/api/cache';
import { startDiagLog } from '@/basics/diag';
import { setNoAccountOpen } from '@/navigation/offlineMode';
import { mediaCapabilities } from '@/playback/deviceProfile';
import { loadPlayer } from '@/player/load';
import { services } from '@/registry/faces';
import { useLite } from '@/settings/lite';
import { installTogether } from '@/together/controllers';
import { nearbySupported } from '@/together/support';
import { playVideoOnDemand } from '@/video/onDemand';
import { startOfflineServices } from './offlineServices';
import { renewAccount } from './renewAccount';

playVideoOnDemand(async () => (await loadPlayer()).videoSession());
installTogether('syncPlay', async () =>
  (await import('@/togetherplay/serverGroup/controller')).syncPlayController(),
);
if (nearbySupported)
  installTogether('nearby', async () =>
    (await import('@/togetherplay/nearby/controller')).nearbyController(),
  );

/** The first title then starts at once. */
const PREFETCH_AFTER_MS = 4000;

/** Starts the services of the app, or those of an account. Returns what ends them. */
function begin(signedIn: boolean): () => void {
  const begun = services.list().filter((service) => service.signedIn === signedIn);
  const stops = begun.map(({ start }) => start());
  return () => {
    for (const stop of stops) stop?.();
  };
}

/**
 * Starts the services of the app. This runs anew for each account: what must start only once sees to that itself.
 */
export function useStartup(signedIn: boolean): void {
  useEffect(() => {
    if (signedIn) setNoAccountOpen(false);
  }, [signedIn]);

  useEffect(() => startDiagLog(storage), []);
  useEffect(() => begin(false), []);

  const lite = useLite();
  useEffect(() => applyLiteQueryCache(lite), [lite]);

  useEffect(() => {
    if (!signedIn) return;
    startOfflineServices();
    void renewAccount();
    const stop = begin(true);
    const prefetch = setTimeout(() => {
      void loadPlayer().catch(() => {});
      // A device takes a moment to say what it can decode.
      mediaCapabilities();
    }, PREFETCH_AFTER_MS);
    return () => {
      stop();
      clearTimeout(prefetch);
    };
  }, [signedIn]);
}
