import { useSessionStore } from '@/accounts/session';
import { isTV } from '@/platform/device';
import { fileAddress, readText } from '@/platform/files';
import { transfers } from '@/platform/transfers';
import { savedId } from './links';
import { onServer } from './lists';
import type { DownloadCollection, DownloadRecord } from './records';
import { downloadsState } from './store';

// What pictures, lists and players ask of the downloads. Nothing here knows how they got onto the device.

export const downloadsSupported: boolean = !isTV && transfers !== null;

type Id = string | null | undefined;

/** In any state. A catalog song is found by both of its ids. */
export function findDownload(id: Id): DownloadRecord | null {
  const { records } = downloadsState();
  return (id && (records[id] ?? records[savedId(id)])) || null;
}

export function finishedDownload(id: Id): DownloadRecord | null {
  const record = findDownload(id);
  return record?.state === 'completed' ? record : null;
}

/** The address of a finished download, for players. */
export function localFileFor(id: Id): string | null {
  const record = finishedDownload(id);
  return record?.mediaFile ? localExtraUri(record, record.mediaFile) : null;
}

/** The address of a file that was saved beside a download: a picture, lyrics, subtitles. */
export const localExtraUri = ({ dir }: Pick<DownloadRecord, 'dir'>, file: string): string =>
  fileAddress(`${dir}/${file}`);

/** The text of such a file; null when it isn't there. */
export const readLocalText = ({ dir }: Pick<DownloadRecord, 'dir'>, file: string): Promise<string | null> =>
  readText(`${dir}/${file}`);

export function localImageUri(
  holder: DownloadRecord | DownloadCollection | null | undefined,
  variant?: string,
): string | null {
  const { primary, backdrop } = holder?.images ?? {};
  // Of what was saved first only an episode has a wide picture: a film has its poster.
  const isWide = variant === 'backdrop' || (variant === 'landscape' && holder?.item.Type !== 'Episode');
  const name = isWide ? backdrop || primary : primary || backdrop;
  return holder && name ? localExtraUri(holder, name) : null;
}

export const activeServer = (): string | null => useSessionStore.getState().session?.serverId ?? null;

export function isOtherServerDownload(id: string): boolean {
  const { records, collections } = downloadsState();
  const holder = records[id] ?? collections[id];
  return !!holder && !onServer(holder, activeServer());
}
