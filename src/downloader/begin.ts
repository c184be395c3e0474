import type { DownloadRecord } from '@/downloads/records';
import { patchRecord } from '@/downloads/store';
import { remove, writeText } from '@/platform/files';
import { type DownloadEngine, partOf } from './engine';
import { folderIsFree, removeFiles } from './folders';
import { originOf } from './origins';
import { canResume } from './plans';
import { apply, find } from './steps';

/** Starts the transfer of a download, unless it was paused or removed while the server was asked. */
export async function beginTransfer(
  record: DownloadRecord,
  engine: DownloadEngine,
  onMoved: (id: string) => void,
): Promise<void> {
  let before = find(record.itemId);
  const prepared = await originOf(record)?.prepare(record, (id) => {
    void removeFiles(record);
    onMoved(id);
    before = find(id);
  });
  if (!before || !prepared) return;
  if ('retryAfter' in prepared) {
    apply(record.itemId, { kind: 'prepare', ...prepared, now: Date.now() });
    return;
  }
  const { plan, facts, headers = {} } = prepared;
  const { itemId, dir, mediaFile } = before;
  const isWanted = () => find(itemId)?.state === 'downloading';
  if (!isWanted()) return;

  await folderIsFree(dir);
  const goesOn = canResume(before, plan);
  if (!goesOn) {
    for (const name of new Set([mediaFile, plan.file]))
      if (name) for (const file of [`${dir}/${name}`, partOf(`${dir}/${name}`)]) await remove(file);
  }
  // Only now that no bytes of another file are left, and at once where there were some.
  const fresh = goesOn ? {} : { bytesDone: 0, validator: null };
  patchRecord(itemId, (it) => ({ ...it, ...facts, ...fresh }), !goesOn && !!mediaFile);
  await writeText(`${dir}/item.json`, JSON.stringify(facts.item));
  if (!isWanted()) return;
  await engine.start({
    id: itemId,
    url: plan.url,
    headers,
    path: `${dir}/${plan.file}`,
    ...(goesOn && { resume: { expectedBytes: facts.bytesTotal, validator: before.validator ?? null } }),
  });
}
