import { own } from '@/basics/guards';
import { type ExtensionGrants, GRANT_KEYS, type GrantKey } from '../permissions';
import type { InstalledExtension } from '../records';
import { extensionsState, upsertExtension, useExtensions } from '../store';
import { accountInstall } from '../sync/merge';
import type { InstallCandidate } from './loadManifest';
import { clearUpdatePending } from './pending';
import { prefill } from './prefill';

/** The permissions that have a switch on the page that asks for consent. */
export const SWITCHED_GRANTS = ['jellyfinToken', 'playback', 'downloads'] as const satisfies GrantKey[];
export type GrantSwitches = Partial<Record<GrantKey, boolean>>;

/** An update keeps what the user chose; what it asks for anew has to be switched on. */
function initialGrants({ manifest, installed, fromAccount }: InstallCandidate): ExtensionGrants {
  const synced = installed ? undefined : fromAccount?.grants;
  const initial = (key: GrantKey) => {
    if (installed && key !== 'itemPath') return installed.grants[key];
    return synced?.[key] ?? true;
  };
  const grants = GRANT_KEYS.map((key) => [key, manifest.permissions.includes(key) && initial(key)]);
  return Object.fromEntries(grants) as ExtensionGrants;
}

export function chosenGrants(candidate: InstallCandidate, switches: GrantSwitches = {}): ExtensionGrants {
  const grants = initialGrants(candidate);
  for (const key of SWITCHED_GRANTS)
    grants[key] = (switches[key] ?? grants[key]) && candidate.manifest.permissions.includes(key);
  return grants;
}

const installEntry = (
  { manifestUrl, manifest, installed }: InstallCandidate,
  grants: ExtensionGrants,
  now: number,
): InstalledExtension => ({
  manifestUrl,
  manifest,
  enabled: true,
  grants,
  installedAt: installed?.installedAt ?? now,
  ...(installed?.tab && { tab: installed.tab }),
  ...(installed?.phoneTab && { phoneTab: installed.phoneTab }),
});

export async function install(candidate: InstallCandidate, grants: ExtensionGrants): Promise<void> {
  let record = installEntry(candidate, grants, Date.now());
  const { id } = record.manifest;
  const { account, values, list } = extensionsState();
  if (candidate.fromAccount && !candidate.installed) {
    const made = accountInstall(record, own(values, id), candidate.fromAccount);
    record = made.ext;
    useExtensions.setState({
      list: [...list.filter(({ manifest }) => manifest.id !== id), record],
      values: { ...values, [id]: made.values },
    });
  } else upsertExtension(record);
  clearUpdatePending(account, id);
  await prefill(record);
}
