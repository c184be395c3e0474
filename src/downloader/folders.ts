import { isDeletable } from '@/downloads/paths';
import type { DownloadRecord } from '@/downloads/records';
import { downloadsState } from '@/downloads/store';
import { remove } from '@/platform/files';
import { partOf } from './engine';

const removals = new Map<string, Promise<void>>();

/** Before a download begins: its folder may be on its way out with an earlier one. */
export const folderIsFree = (dir: string): Promise<void> => removals.get(dir) ?? Promise.resolve();

/** Deletes what was saved for something that has no record any more, once nobody writes there. */
export function removeFiles(
  it: Pick<DownloadRecord, 'dir'> & { mediaFile?: string },
  isQuiet: Promise<unknown> = Promise.resolve(),
): Promise<void> {
  const { dir, mediaFile } = it;
  // Films of the first version can lie beside others.
  const others = Object.values(downloadsState().records).filter((other) => other.dir === dir);
  // Since its server was set up anew, the same download may have another id.
  const isKept = others.some((other) => other.mediaFile === mediaFile);
  const file = mediaFile && !isKept && `${dir}/${mediaFile}`;
  const paths = isDeletable(dir) && !others.length ? [dir] : file ? [file, partOf(file)] : [];
  const removal = Promise.all([folderIsFree(dir), isQuiet])
    .then(async () => {
      for (const path of paths) await remove(path);
    })
    .finally(() => {
      if (removals.get(dir) === removal) removals.delete(dir);
    });
  removals.set(dir, removal);
  return removal;
}
