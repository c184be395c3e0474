import { router } from 'expo-router';
import { extensionOrigin } from '@/downloader/extensionOrigin';
import { installOrigin } from '@/downloader/origins';
import { refreshAccountFacts } from '@/extensions/context';
import { resumeTasks } from '@/extensions/flows/followTask';
import { connectExtensions } from '@/extensions/host';
import { installFromAccount } from '@/extensions/install/request';
import { startUpdateChecks } from '@/extensions/install/updates';
import { extensionsState } from '@/extensions/store';
import { startExtensionSync } from '@/extensions/sync/runner';
import { openOver } from '@/navigation/goTo';
import { listenForShares } from '@/platform/sharedText';
import { playerState } from '@/playback/store';
import { toast } from '@/ui/toast';
import { homeRowOf } from './homeSection';
import { followContributions } from './registrations';

/** The first screen needs no more than the entries in its menus. */
const LOOK_AFTER_MS = 4000;

let isFollowing = false;

/** What the extensions add, and what a device looks for by itself. Begins anew with each account. */
export function startExtensions(): () => void {
  if (!isFollowing) {
    isFollowing = true;
    connectExtensions({
      toast: (text, icon) => toast(text, { icon }),
      openConsent: () => openOver('extension-install'),
    });
    followContributions(homeRowOf);
    installOrigin('extension', extensionOrigin);
  }
  if (extensionsState().list.length) void refreshAccountFacts();
  resumeTasks();
  const stops = [listenForShares((text) => router.navigate({ pathname: '/share', params: { text } }))];
  const timer = setTimeout(() => {
    startExtensionSync((offers) => {
      // No question comes up over a film.
      if (playerState().presentation === 'full') return false;
      void installFromAccount(offers);
      return true;
    });
    stops.push(startUpdateChecks());
  }, LOOK_AFTER_MS);
  return () => {
    clearTimeout(timer);
    for (const stop of stops) stop();
  };
}
