import type { AccountScope } from '@/accounts/book';
import { readJson, writeJson } from '@/accounts/stores';
import { listsOf } from '../channels';
import { type ChannelLists, dictionary, type ProviderSecrets } from '../records';
import { readSecrets } from '../secrets';
import { iptvState } from '../store';
import type { VodLists } from '../vod/records';
import { loadVodLists, vodState } from '../vod/store';
import type { LocalSyncState, SyncMeta } from './records';
import { migrateMeta } from './text';

const metaKey = ({ serverId, userId }: AccountScope) => `iptv.sync.${serverId}.${userId}`;

export const loadMeta = (account: AccountScope): SyncMeta =>
  migrateMeta(readJson<unknown>(metaKey(account), null));
export const saveMeta = (account: AccountScope, meta: SyncMeta): void => writeJson(metaKey(account), meta);

/** What this device has of the bound user. */
export function readLocal(): LocalSyncState {
  const { providers } = iptvState();
  const secrets = dictionary<ProviderSecrets>();
  const lists = dictionary<ChannelLists>();
  const vod = dictionary<VodLists>();
  for (const id of providers.order) {
    secrets[id] = readSecrets(id);
    lists[id] = listsOf(id);
    vod[id] = vodState().vodLists[id] ?? loadVodLists(id);
  }
  return { providers, secrets, lists, vod };
}
