import { useState } from 'react';
import { whileSignedIn } from '@/extensions/context';
import { messageOf } from '@/extensions/host';
import { loadManifest } from '@/extensions/install/loadManifest';
import { requestInstall } from '@/extensions/install/request';
import { applyManifestUpdate, updatePlan } from '@/extensions/install/updates';
import type { InstalledExtension } from '@/extensions/records';
import { toast, toastWarning } from '@/ui/toast';

async function look({ manifest, manifestUrl }: InstalledExtension): Promise<void> {
  const isSame = whileSignedIn();
  const { id, name, version } = manifest;
  try {
    const { manifest: next } = await loadManifest(manifestUrl);
    if (!isSame()) return;
    if (next.id !== id) throw new Error('The address now serves another extension.');
    if (updatePlan(manifest, next).kind === 'consent') {
      void requestInstall([manifestUrl]);
      return;
    }
    await applyManifestUpdate(id, next);
    if (!isSame()) return;
    const told = next.version === version ? `${name} is up to date` : `${name} updated to ${next.version}`;
    toast(told, { icon: 'checkmark' });
  } catch (failure) {
    if (isSame()) toastWarning(messageOf(failure, 'The check failed.'));
  }
}

/** Looks for a new manifest at once. One that asks for more leads to the page that asks for consent. */
export function useUpdateCheck() {
  const [checking, setChecking] = useState(false);

  const check = async (installed: InstalledExtension) => {
    if (checking) return;
    setChecking(true);
    await look(installed);
    setChecking(false);
  };
  return { checking, check };
}
