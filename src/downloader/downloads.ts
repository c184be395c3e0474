import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { isOwnedBy } from '@/downloads/lists';
import { downloadsSupported, findDownload } from '@/downloads/lookups';
import { downloadsState } from '@/downloads/store';
import { addDownload } from './add';
import { askToNotify } from './askToNotify';
import { downloadManager } from './manager';
import { keepDownloading, showNotices } from './notice';

// By these the app starts and steers downloads. What is there already tell the look-ups of `downloads`.

let started = false;

/** Starts the downloads once; a later call changes nothing. */
export function startDownloads(): void {
  if (started || !downloadsSupported) return;
  started = true;
  void downloadManager.init();
  keepDownloading();
  showNotices((id) => void downloadManager.remove(id));
}

export const downloads = {
  /** Queues an item, or all that a container holds, and tells the user. Without a quality, the settings' one counts. */
  async download(item: BaseItemDto, { quality }: { quality?: number } = {}): Promise<void> {
    if (!downloadsSupported || !item.Id) return;
    startDownloads();
    void askToNotify();
    await addDownload(item, quality);
    downloadManager.tick();
  },
  pause: (id: string): Promise<void> => downloadManager.pause(id),
  resume: (id: string): Promise<void> => downloadManager.resume(id),
  retry: (id: string): void => downloadManager.retry(id),
  /** Takes a download off the device, finished or not. */
  remove: (id: string): Promise<void> => downloadManager.remove(id),
  /** All of a collection, a show or an album. */
  removeGroup: (id: string): Promise<void> => downloadManager.removeGroup(id),
  pauseAll: (): Promise<void> => downloadManager.pauseAll(),
  resumeAll: (): Promise<void> => downloadManager.resumeAll(),
  /** To another place among the unfinished ones. */
  move: (id: string, index: number): void => downloadManager.move(id, index),
  downloadAgain: (ids: readonly string[]): void => downloadManager.downloadAgain(ids),
};

/**
 * For players, before they look for the file: false when one of these finished downloads has lost it. The server plays it
 * then, and the user is offered to download it again.
 */
export async function checkDownloadedFiles(ids: readonly string[]): Promise<boolean> {
  const records = ids.flatMap((id) => findDownload(id) ?? []);
  const finished = records.flatMap(({ itemId, state }) => (state === 'completed' ? itemId : []));
  if (!finished.length || !downloadsSupported) return true;
  const missing = await downloadManager.checkFiles(finished);
  if (missing.length) downloadManager.offerDownloadAgain(missing);
  return !missing.length;
}

/** To be told of downloads that were just moved to a server set up anew, by their old ids. */
export const leaveOldServer = (ids: readonly string[]): Promise<void> => downloadManager.leave(ids);

export async function removeServerDownloads(serverId: string): Promise<void> {
  const records = Object.values(downloadsState().records).filter((record) => record.serverId === serverId);
  await downloadManager.remove(...records.map(({ itemId }) => itemId));
}

/** What the signed-in account has of an extension, finished or not. */
function extensionDownloads(extId: string): string[] {
  const { session } = useSessionStore.getState();
  const account = session && `${session.serverId}.${session.userId}`;
  return Object.values(downloadsState().records)
    .filter(
      (record) => isOwnedBy(record, account) && 'extId' in record.source && record.source.extId === extId,
    )
    .map(({ itemId }) => itemId);
}

export const extensionDownloadCount = (extId: string): number => extensionDownloads(extId).length;
export const removeExtensionDownloads = (extId: string): Promise<void> =>
  downloadManager.remove(...extensionDownloads(extId));
