import { refresh, resetList } from '../channels';
import { iptvFiles } from '../files';
import { guideOwner } from '../guides';
import { resolveActive } from '../merged';
import { dropProgrammeIndex } from '../programmes/ledger';
import { saveSnapshot, setActiveProvider } from '../providerSet';
import { removeProvider } from '../providers';
import { dictionary, type IptvProvider, type ProviderSecrets, without } from '../records';
import { writeSecrets } from '../secrets';
import { iptvState, saveLists, setEntry, setIptvState } from '../store';
import { dropCatalogue } from '../vod/cacheFiles';
import { saveVodLists, showVodLists } from '../vod/store';
import type { IptvSyncPlan } from './plan';

// Carrying out what came from the server. Whatever is kept in the stores and keys changes at once, so that nothing the
// user does meanwhile is lost; files that must go are waited for afterwards.

export function applySynced(plan: IptvSyncPlan): Promise<unknown> {
  const { activeId } = iptvState();
  const files = plan.removed.map(removeProvider);
  for (const [id, secrets] of Object.entries(plan.secrets)) writeSecrets(id, secrets);
  const inUse = plan.reload.filter((id) => iptvState().data[id]);
  files.push(...plan.reload.map(dropSource));
  if (plan.providers !== iptvState().providers) saveSnapshot(plan.providers);
  for (const [id, lists] of Object.entries(plan.lists)) {
    setEntry('lists', id, lists);
    saveLists(id, lists);
  }
  for (const [id, lists] of Object.entries(plan.vod)) {
    showVodLists(id, lists);
    saveVodLists(id, lists);
  }
  const { order, startWith } = plan.providers;
  const twin = activeId && plan.folded[activeId];
  const active = resolveActive(twin || iptvState().activeId, startWith ?? null, order);
  if (active !== iptvState().activeId) setActiveProvider(active);
  for (const id of inUse) void refresh(id);
  return Promise.all(files);
}

/** Without `secrets` the login stays. */
export type SharedUpsert = { record: IptvProvider; secrets: ProviderSecrets | null; reload: boolean };

export async function applyShared(
  upserts: readonly SharedUpsert[],
  removed: readonly string[],
): Promise<void> {
  const files = removed.map(removeProvider);
  const inUse: string[] = [];
  for (const { record, secrets, reload } of upserts) {
    if (secrets) writeSecrets(record.id, secrets);
    if (!reload) continue;
    if (iptvState().data[record.id]) inUse.push(record.id);
    files.push(dropSource(record.id));
  }
  if (upserts.length) {
    const { providers, order } = iptvState().providers;
    const records = upserts.map(({ record }) => ({ [record.id]: record }));
    const added = upserts.flatMap(({ record: { id } }) => (order.includes(id) ? [] : id));
    saveSnapshot({ providers: dictionary(providers, ...records), order: [...order, ...added] });
  }
  for (const id of inUse) void refresh(id);
  await Promise.all(files);
}

/** The provider has another address or login now: its channels, films and guide are others. */
async function dropSource(id: string): Promise<void> {
  guideOwner.reset(id);
  resetList(id);
  const { data, guides, guideNames, guideStatus } = iptvState();
  setIptvState({
    data: without(data, id),
    guides: without(guides, id),
    guideNames: without(guideNames, id),
    guideStatus: without(guideStatus, id),
  });
  await Promise.all([dropProgrammeIndex(id), dropCatalogue(id), iptvFiles.remove(id)]);
}
