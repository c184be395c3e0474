import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { findServer } from '@/accounts/book';
import { useSessionStore } from '@/accounts/session';
import { folderOf, ROOT } from '@/downloads/paths';
import { readRecord } from '@/downloads/readRecord';
import { DOWNLOAD_SCHEMA_VERSION, type DownloadRecord } from '@/downloads/records';
import { downloadsState, putRecords } from '@/downloads/store';
import { namesIn, readText, sizeOf } from '@/platform/files';
import { groupFor, mediaKindOf, sortFor } from './items';
import { savedSubtitles } from './plans';

// A dead battery can cost the device the list of downloads. Beside each file lies what there is to know of it.

/** Makes the missing records of files that are whole. */
export async function restoreRecords(): Promise<void> {
  const known = new Set(Object.values(downloadsState().records).map(({ dir }) => dir));
  const found: DownloadRecord[] = [];
  for (const name of (await namesIn(ROOT)).folders) {
    const record = known.has(`${ROOT}/${name}`) ? null : await recordIn(`${ROOT}/${name}`);
    if (record && !downloadsState().records[record.itemId]) found.push(record);
  }
  putRecords(found);
}

async function recordIn(dir: string): Promise<DownloadRecord | null> {
  const { files } = await namesIn(dir);
  const mediaFile = files.find((file) => /^media\.\w+$/.test(file));
  const text = await readText(`${dir}/item.json`);
  if (!mediaFile || !text) return null;
  try {
    const item = JSON.parse(text) as BaseItemDto;
    const { Id: itemId = '', ServerId: serverId } = item;
    if (folderOf(itemId) !== dir) return null;
    const [source] = item.MediaSources ?? [];
    const bytes = await sizeOf(`${dir}/${mediaFile}`);
    const record = readRecord(
      {
        schemaVersion: DOWNLOAD_SCHEMA_VERSION,
        itemId,
        dir,
        mediaFile,
        item,
        state: 'completed',
        serverId: findServer(useSessionStore.getState().accounts, serverId ?? '')?.id ?? serverId,
        kind: mediaKindOf(item),
        group: groupFor(item),
        sort: sortFor(item),
        bytesTotal: bytes,
        bytesDone: bytes,
        mediaSourceId: source?.Id,
        method: source?.Size && source.Size !== bytes ? 'transcode' : 'original',
        images: {
          primary: files.find((file) => file === 'primary.jpg'),
          backdrop: files.find((file) => file === 'backdrop.jpg'),
        },
        subtitles: source && savedSubtitles(source).filter(({ file }) => files.includes(file)),
        hasLyrics: files.includes('lyrics.json'),
      },
      DOWNLOAD_SCHEMA_VERSION,
    );
    return typeof record === 'string' ? null : record;
  } catch {
    return null;
  }
}
