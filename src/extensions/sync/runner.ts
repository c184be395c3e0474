import type { AccountScope } from '@/accounts/book';
import { getApi } from '@/accounts/client';
import { type Session, useSessionStore } from '@/accounts/session';
import { readJson } from '@/accounts/stores';
import { setCustomPrefs } from '@/api/prefs';
import { isOffline } from '@/net/reachability';
import { keep } from '@/settings/keep';
import { SyncDriver, type SyncKind } from '@/sync/driver';
import { isSame } from '@/sync/same';
import { useInstallRequest } from '../install/request';
import { accountKey, extensionsState, removeExtension, useExtensions } from '../store';
import {
  applyUpdates,
  type ExtensionOffer,
  isEmptyBlob,
  localBlob,
  markSeen,
  mergeBlobs,
  observe,
  planApply,
  planIsEmpty,
} from './merge';
import { decodeExtBlob, type ExtSyncMeta, extBlobText, migrateExtMeta, withExtBlob } from './records';

const PREFS = ['quorvane-extensions', 'quorvane'] as const;

const driver = new SyncDriver((kind) =>
  cycle(kind).catch((failure: unknown) =>
    console.warn('[extensions] account sync failed', failure instanceof Error ? failure.name : 'error'),
  ),
);
let offer: (offers: ExtensionOffer[]) => boolean = () => false;

const metaKey = ({ serverId, userId }: AccountScope) => `extensions.sync.${serverId}.${userId}`;
const loadMeta = (account: AccountScope): ExtSyncMeta =>
  migrateExtMeta(readJson<unknown>(metaKey(account), null));
const saveMeta = (account: AccountScope, meta: ExtSyncMeta) => keep(metaKey(account), meta);

async function cycle(kind: SyncKind): Promise<void> {
  const { session } = useSessionStore.getState();
  const isCurrent = () => !!session && extensionsState().account === accountKey(session);
  if (!session || !isCurrent()) return;
  // Also without a connection: a change counts from the time at which it was made.
  const before = loadMeta(session);
  const seen = observe(before, extensionsState(), Date.now());
  const meta = seen === before ? before : { ...seen, dirty: true };
  if (meta !== before) saveMeta(session, meta);
  if ((kind === 'push' && !meta.dirty) || isOffline()) return;

  const offers = await exchange(session, isCurrent);
  if (!isCurrent()) return;
  const told = { ...loadMeta(session), dirty: false };
  // While the user is asked something else, offers wait for a later look.
  const isFree = offers.length > 0 && !useInstallRequest.getState().entries.length;
  saveMeta(session, isFree && offer(offers) ? markSeen(told, offers) : told);
}

/**
 * Brings device and server to the same state, and gives what the device lacks. Nothing is waited for between reading the
 * server's record, changing what is here and writing it: no change that the user makes meanwhile can be lost.
 */
async function exchange(account: Session, isCurrent: () => boolean): Promise<ExtensionOffer[]> {
  let offers: ExtensionOffer[] = [];
  const { serverUrl, key, userId } = account;
  await setCustomPrefs(getApi(serverUrl, key), userId, ...PREFS, (prefs) => {
    if (!isCurrent()) return prefs;
    const now = Date.now();
    const meta = observe(loadMeta(account), extensionsState(), now);
    const server = decodeExtBlob(prefs);
    const merged = mergeBlobs(localBlob(meta, extensionsState()), server, now);
    const plan = planApply(extensionsState(), merged, meta);
    offers = plan.offer;
    saveMeta(account, { ...plan.meta, dirty: true });
    if (!planIsEmpty(plan)) {
      plan.remove.forEach(removeExtension);
      useExtensions.setState(applyUpdates(extensionsState(), plan));
    }
    if (server ? isSame(server, merged) : isEmptyBlob(merged)) return prefs;
    const text = extBlobText(merged);
    if (text === null) throw new RangeError('There are too many extensions for the server.');
    return withExtBlob(prefs, text);
  });
  return offers;
}

/**
 * Starts once and for good. `onOffer` hears what the user has on another device and not here; false lets it wait for a
 * later look.
 */
export function startExtensionSync(onOffer: typeof offer): void {
  offer = onOffer;
  if (!driver.start()) return;
  useExtensions.subscribe(({ account, list, values, skip }, before) => {
    if (account !== before.account) return;
    if (list !== before.list || values !== before.values || skip !== before.skip)
      driver.changed('extensions');
  });
}
