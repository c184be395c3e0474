import type { CustomPrefs } from '@/api/prefs';
import { hashText } from '@/sync/stamped';
import { mergeBlobs } from './merge';
import { localBlob, observe } from './observe';
import { type IptvSyncPlan, planApply } from './plan';
import { type LocalSyncState, ownIds, type SyncMeta, syncedProvider } from './records';
import { blobText, codec, decodeBlob, isEmptyBlob, isWritten } from './text';

export type Meeting = {
  /** What the device must change; null when it is as it should be. */
  plan: IptvSyncPlan | null;
  meta: SyncMeta;
  /** The server's texts as they are to be: the same ones when they say it already. */
  prefs: CustomPrefs;
  isTooLong: boolean;
};

/** Device and server come to the same state. */
export function meet(local: LocalSyncState, before: SyncMeta, prefs: CustomPrefs, now: number): Meeting {
  const found = codec.decode(prefs);
  const meta = observe(before, local, now);
  if (found && meta === before && meta.agreedOn === hashText(found) && isWhole(local, meta))
    return { plan: null, meta, prefs, isTooLong: false };

  const server = decodeBlob(found);
  const merged = mergeBlobs(localBlob(meta, local), server, now);
  const plan = planApply(local, merged, meta);
  const isKnown = server ? isWritten(merged, server) : isEmptyBlob(merged);
  const text = isKnown ? found : blobText(merged, server);
  return {
    plan,
    meta: { ...plan.meta, agreedOn: text && hashText(text) },
    prefs: isKnown || text === null ? prefs : codec.withText(prefs, text),
    isTooLong: !isKnown && text === null,
  };
}

/** No login is missing here, and no provider has come since whose lists may wait on the server. */
const isWhole = ({ providers, secrets }: LocalSyncState, meta: SyncMeta): boolean =>
  providers.order.every((id) => meta.favourites[id]) &&
  ownIds(providers).every((id) => {
    const record = providers.providers[id];
    return record && syncedProvider(record, secrets[id]);
  });
