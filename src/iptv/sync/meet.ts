import type { CustomPrefs } from '@/api/prefs';
import { isSame } from '@/sync/same';
import { mergeBlobs } from './merge';
import { localBlob, observe } from './observe';
import { type IptvSyncPlan, planApply } from './plan';
import type { LocalSyncState, SyncMeta } from './records';
import { blobText, codec, decodeChunks, isEmptyBlob } from './text';

/** What a device must change, and the server's texts as they are to be: the same ones when they say it already. */
export type Meeting = { plan: IptvSyncPlan; prefs: CustomPrefs; isTooLong: boolean };

/** Device and server come to the same state. */
export function meet(local: LocalSyncState, meta: SyncMeta, prefs: CustomPrefs, now: number): Meeting {
  const server = decodeChunks(prefs);
  const seen = observe(meta, local, now);
  const merged = mergeBlobs(localBlob(seen, local), server, now);
  const plan = planApply(local, merged, seen);
  const isNews = server ? !isSame(merged, server) : !isEmptyBlob(merged);
  const written = isNews ? blobText(merged) : null;
  // What the server isn't given for its length is no news at the next look.
  const isWritten = !!written && !isSame(written.blob, server);
  return {
    plan,
    prefs: isWritten ? codec.withText(prefs, written.text) : prefs,
    isTooLong: isNews && !written,
  };
}
