import { confirmDestructive } from '@/actions/confirm';
import { extensionDownloadCount, removeExtensionDownloads } from '@/downloader/downloads';
import { whileSignedIn } from '@/extensions/context';
import type { ExtensionManifest } from '@/extensions/format/manifest';
import { removeExtension } from '@/extensions/store';
import { goBack } from '@/navigation/goTo';

/** Asks first, and asks apart whether what was downloaded goes along. */
export async function removeWithQuestions({ id, name }: ExtensionManifest): Promise<void> {
  const isSame = whileSignedIn();
  const message = 'Its buttons, Home rows and pages go away. Nothing changes on its server.';
  if (!(await confirmDestructive(`Remove ${name}?`, message, 'Remove')) || !isSame()) return;
  const count = extensionDownloadCount(id);
  if (count > 0) {
    const isOne = count === 1;
    const wanted = await confirmDestructive(
      isOne ? 'Delete its 1 download too?' : `Delete its ${count} downloads too?`,
      isOne
        ? `The download of ${name} on this device is removed. Keep it to watch it later.`
        : `The downloads of ${name} on this device are removed. Keep them to watch them later.`,
      'Delete',
      'Keep',
    );
    if (!isSame()) return;
    if (wanted) await removeExtensionDownloads(id);
    if (!isSame()) return;
  }
  removeExtension(id);
  goBack();
}
