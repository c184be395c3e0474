import { isOwnedBy } from '@/downloads/lists';
import { nextPlace } from '@/downloads/queue';
import { downloadsState, putRecord } from '@/downloads/store';
import { askedAgain, transition } from '@/downloads/transition';
import { currentAccount, whileSignedIn } from '@/extensions/context';
import { resolveFile } from '@/extensions/media/resolveFile';
import { mediaItemId } from '@/extensions/media/source';
import { ExtensionError } from '@/extensions/requests';
import { getExtension } from '@/extensions/store';
import { askToNotify } from './askToNotify';
import { startDownloads } from './downloads';
import { type ExtensionDownloadRequest, newExtensionRecord } from './extensionRecord';
import { downloadManager } from './manager';

/**
 * Brings a film or song of an extension onto the device. Tells whether its file is still made. Throws an `ExtensionError` to
 * say why not.
 */
export async function downloadExtensionMedia(
  request: ExtensionDownloadRequest,
): Promise<{ preparing: boolean }> {
  const account = currentAccount();
  if (!account) throw new ExtensionError('Sign in to download.');
  const isSameUser = whileSignedIn();
  const { extension: extId, mediaId, download, option } = request;
  const resolved = await resolveFile({ extId, download, option });
  if (!isSameUser()) return { preparing: false };
  startDownloads();
  void askToNotify();
  const id = mediaItemId(extId, mediaId);
  const { records } = downloadsState();
  const known = records[id];
  if (known && !isOwnedBy(known, `${account.serverId}.${account.userId}`))
    throw new ExtensionError('Another account on this device has saved this title. Delete it there first.');
  if (known) {
    putRecord(askedAgain(known));
  } else {
    const now = Date.now();
    const record = newExtensionRecord(request, {
      ...account,
      baseUrl: getExtension(extId)?.manifest.baseUrl ?? '',
      order: nextPlace(records),
      now,
    });
    putRecord(
      'preparing' in resolved ? transition(record, { kind: 'prepare', ...resolved.preparing, now }) : record,
    );
  }
  downloadManager.tick();
  return { preparing: downloadsState().records[id]?.state === 'preparing' };
}
