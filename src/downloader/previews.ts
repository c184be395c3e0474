import { localExtraUri } from '@/downloads/lookups';
import type { DownloadRecord } from '@/downloads/records';
import { sizeOf } from '@/platform/files';
import { pickTrickplay, type TrickplayInfo } from '@/playback/trickplay';

// The small pictures that show at the seek bar lie beside the film, as many to a file as the server has on a sheet.

export function previewSheets({ item, mediaSourceId }: DownloadRecord) {
  const info = pickTrickplay(item.Trickplay, mediaSourceId);
  if (!info) return null;
  const length = Math.ceil(info.count / (info.tileWidth * info.tileHeight));
  return { info, files: Array.from({ length }, (_, sheet) => `trickplay-${sheet}.jpg`) };
}

/** Null unless all of them are on the device. */
export async function savedPreviews(record: DownloadRecord): Promise<TrickplayInfo | null> {
  const sheets = previewSheets(record);
  if (!sheets) return null;
  const { info, files } = sheets;
  for (const file of files) if (!(await sizeOf(`${record.dir}/${file}`))) return null;
  return { ...info, sheets: files.map((file) => localExtraUri(record, file)) };
}
