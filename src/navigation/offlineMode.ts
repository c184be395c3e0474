import { create } from 'zustand';
import { useSession } from '@/accounts/session';
import type { DownloadRecord } from '@/downloads/records';
import { useDownloadsStore } from '@/downloads/store';
import { useOnlineStore } from '@/net/reachability';
import { nearbySupported } from '@/together/support';

// Downloads and nearby rooms need no server: how they are reached without an account, and while the server is away.

/** While open, the player and the downloads can be used without an account. Never kept over a restart. */
export const useNoAccountStore = create(() => ({ open: false }));

export function setNoAccountOpen(open: boolean): void {
  if (useNoAccountStore.getState().open !== open) useNoAccountStore.setState({ open });
}

export type OfflineEntries = { downloads: boolean; joinNearby: boolean };
const NO_ENTRIES: OfflineEntries = { downloads: false, joinNearby: false };

function offlineEntries({
  signedIn,
  serverReachable,
  downloads,
  nearby,
}: {
  signedIn: boolean;
  serverReachable: boolean | null;
  downloads: number;
  nearby: boolean;
}): OfflineEntries {
  if (signedIn && serverReachable !== false) return NO_ENTRIES;
  return { downloads: downloads > 0, joinNearby: nearby };
}

const completedCount = (records: Readonly<Record<string, DownloadRecord>>): number =>
  Object.values(records).filter(({ state }) => state === 'completed').length;

/** What to offer now, with the number of finished downloads. */
export function useOfflineEntries(): OfflineEntries & { count: number } {
  const signedIn = useSession() !== null;
  const serverReachable = useOnlineStore(({ reachable }) => reachable);
  const count = useDownloadsStore(({ records }) => completedCount(records));
  return {
    ...offlineEntries({ signedIn, serverReachable, downloads: count, nearby: nearbySupported }),
    count,
  };
}
