import { readJson } from '@/accounts/stores';
import { isObject, own } from '@/basics/guards';
import { onAppState } from '@/platform/appState';
import { keep } from '@/settings/keep';
import { isSame } from '@/sync/same';
import { whileSignedIn } from '../context';
import type { ExtensionManifest } from '../format/manifest';
import { host } from '../host';
import { urlOnOrigin } from '../origin';
import { secretsOf } from '../secrets';
import { extensionsState, getExtension, upsertExtension } from '../store';
import { loadManifest } from './loadManifest';
import { clearUpdatePending, markUpdatePending } from './pending';
import { prefill } from './prefill';

const CHECK_EVERY_MS = 15 * 60_000;
/** For which version each account was last told that its consent is needed. */
const TOLD_KEY = 'extensions.updateToasts.v1';

type UpdatePlan = { kind: 'consent' | 'apply' | 'none'; newPermissions: string[] };

/** The user's token or secrets would go to another server than the one that the user agreed to. */
function movesSecrets(installed: ExtensionManifest, next: ExtensionManifest): boolean {
  if (urlOnOrigin(installed.baseUrl, next.baseUrl)) return false;
  return (
    next.permissions.includes('jellyfinToken') ||
    secretsOf(installed).length > 0 ||
    secretsOf(next).length > 0
  );
}

/** An update that asks for nothing new is put in place without a word. */
export function updatePlan(installed: ExtensionManifest, next: ExtensionManifest): UpdatePlan {
  const newPermissions = next.permissions.filter((name) => !installed.permissions.includes(name));
  if (newPermissions.length || movesSecrets(installed, next)) return { kind: 'consent', newPermissions };
  return { kind: isSame(installed, next) ? 'none' : 'apply', newPermissions };
}

export async function applyManifestUpdate(extId: string, manifest: ExtensionManifest): Promise<void> {
  const installed = getExtension(extId);
  if (!installed || manifest.id !== extId) return;
  const record = { ...installed, manifest };
  upsertExtension(record);
  clearUpdatePending(extensionsState().account, extId);
  // One that is off hears nothing of the user until it is on again.
  if (record.enabled) await prefill(record);
}

function tellOnce(account: string, { id, name }: ExtensionManifest, version: string): void {
  const stored = readJson<unknown>(TOLD_KEY, null);
  const told = isObject(stored) ? stored : {};
  const key = `${account}\0${id}`;
  if (own(told, key) === version) return;
  host.toast(`${name} has an update that needs your OK. See Settings, Extensions.`, 'arrow.down.circle');
  keep(TOLD_KEY, { ...told, [key]: version });
}

/** Reads the manifest of each extension again, one after the other. One that fails is tried again next time. */
export async function checkForUpdates(): Promise<void> {
  const { account, list } = extensionsState();
  const isSignedIn = whileSignedIn();
  if (!account) return;
  for (const { manifest, manifestUrl } of list) {
    try {
      const { manifest: next } = await loadManifest(manifestUrl);
      if (!isSignedIn()) return;
      // The user may have updated it meanwhile.
      const installed = getExtension(manifest.id)?.manifest;
      if (!installed || next.id !== installed.id) continue;
      const { kind } = updatePlan(installed, next);
      if (kind === 'apply') await applyManifestUpdate(installed.id, next);
      if (kind === 'consent') {
        markUpdatePending(account, installed.id, next.version);
        tellOnce(account, installed, next.version);
      }
    } catch {}
    if (!isSignedIn()) return;
  }
}

/** Begins anew with each account. */
export function startUpdateChecks(): () => void {
  let checkedAt = Number.NEGATIVE_INFINITY;
  let isChecking = false;
  const check = async () => {
    if (isChecking || Date.now() - checkedAt < CHECK_EVERY_MS) return;
    checkedAt = Date.now();
    isChecking = true;
    await checkForUpdates();
    isChecking = false;
  };
  void check();
  const timer = setInterval(check, CHECK_EVERY_MS);
  const stopFollowing = onAppState((state) => {
    if (state === 'active') void check();
  });
  return () => {
    clearInterval(timer);
    stopFollowing();
  };
}
