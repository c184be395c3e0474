import { useEffect } from 'react';
import { storage } from '@/accounts/stores';
import { applyLiteQueryCache } from '@/api/cache';
import '@/audio/port';
import { startDownloads } from '@/downloads/port';
import { setChannelLiteCheck, startIptvSync } from '@/iptv/port';
import { setNoAccountOpen } from '@/navigation/offlineMode';
import { startDiagLog } from '@/playback/diag';
import { audioPlayback } from '@/playback/players';
import { startRemoteTarget } from '@/remote/port';
import { liteNow, useLite } from '@/settings/lite';
import { usePlaybackSettings } from '@/settings/playback';
import { loadSavedRoom } from '@/together/port';
import { startOtaChecks, startUpdateChecks } from '@/updates/port';
import { setLiteCheck, setPassthroughCheck } from '@/video/buffers';
import { startOfflineServices } from './offlineServices';
import { prefetchVideo } from './videoOnDemand';

const PREFETCH_AFTER_MS = 4000;

/**
 * Starts the services of the app. This runs anew for each account: what must start only once sees to that itself.
 */
export function useStartup(signedIn: boolean): void {
  useEffect(() => {
    if (signedIn) setNoAccountOpen(false);
  }, [signedIn]);

  useEffect(() => {
    startDownloads();
    startUpdateChecks();
    startOtaChecks();
    const stopLog = startDiagLog(storage);
    setChannelLiteCheck(liteNow);
    setLiteCheck(liteNow);
    setPassthroughCheck(() => usePlaybackSettings.getState().audioPassthrough);
    return stopLog;
  }, []);

  const lite = useLite();
  useEffect(() => applyLiteQueryCache(lite), [lite]);
  useEffect(loadSavedRoom, []);

  useEffect(() => {
    if (!signedIn) return;
    startOfflineServices();
    audioPlayback().restore();
    startIptvSync();
    startRemoteTarget();
    const prefetch = setTimeout(prefetchVideo, PREFETCH_AFTER_MS);
    return () => clearTimeout(prefetch);
  }, [signedIn]);
}
