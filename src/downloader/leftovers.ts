import { wait } from '@/basics/wait';
import { COLLECTIONS, ROOT } from '@/downloads/paths';
import type { DownloadRecord } from '@/downloads/records';
import { downloadsState, patchRecord, showProgress } from '@/downloads/store';
import { transition } from '@/downloads/transition';
import { move, namesIn, remove, sizeOf } from '@/platform/files';
import { partOf } from './engine';
import { isMp4, seekable, tellsLength } from './finish';
import { isWholeFile } from './plans';
import { restoreRecords } from './restore';

// What earlier runs left on the disk, and what became of it.

/** With thousands of files the app must stay usable in between. */
const PAUSE_EVERY = 20;

/** How far an unfinished download has come. True when its file is whole and only the rest is to be done. */
export async function recover(record: DownloadRecord): Promise<boolean> {
  const { itemId, dir, mediaFile, method, bytesTotal } = record;
  if (!mediaFile) return false;
  const path = `${dir}/${mediaFile}`;
  const part = partOf(path);
  const size = await sizeOf(path);
  // How much a conversion comes to is a guess until the end, which a full device may have failed to note down. Its own
  // length tells whether all of it is there.
  if (isWholeFile(size, record) || (size && method === 'transcode' && tellsLength(record))) return true;
  // Earlier versions gave a file its name before it was whole.
  if (size) await (method === 'original' ? move(path, part) : remove(path));
  const arrived = await sizeOf(part);
  if (arrived && arrived === bytesTotal) {
    await move(part, path);
    return true;
  }
  const bytesDone = method === 'original' ? arrived : 0;
  showProgress(itemId, (it) => (it.bytesDone === bytesDone ? it : { ...it, bytesDone }));
  return false;
}

/** Removes the folders of downloads and collections that are no more, unless it's the list that is. */
export async function cleanOrphans(): Promise<void> {
  const { records, collections, damaged } = downloadsState();
  if (damaged) return restoreRecords();
  const known = new Set([COLLECTIONS, ...Object.values(records).map(({ dir }) => dir.split('/')[1])]);
  const shelves = new Set(Object.values(collections).map(({ dir }) => dir.split('/').at(-1)));
  for (const name of (await namesIn(ROOT)).folders) if (!known.has(name)) await remove(`${ROOT}/${name}`);
  for (const name of (await namesIn(`${ROOT}/${COLLECTIONS}`)).folders)
    if (!shelves.has(name)) await remove(`${ROOT}/${COLLECTIONS}/${name}`);
}

/** Gives the finished downloads among these whose file is gone, and marks them so. */
export async function findMissing(
  records: readonly DownloadRecord[],
  isBusy: (id: string) => boolean,
): Promise<string[]> {
  const missing: string[] = [];
  for (const [place, { itemId, dir, mediaFile, state }] of records.entries()) {
    if (state !== 'completed' || !mediaFile || isBusy(itemId)) continue;
    if (place % PAUSE_EVERY === PAUSE_EVERY - 1) await wait();
    if (await sizeOf(`${dir}/${mediaFile}`)) continue;
    if (patchRecord(itemId, (it) => transition(it, { kind: 'missing' }))?.state === 'failed')
      missing.push(itemId);
  }
  return missing;
}

/** Earlier versions left converted films in which no player can seek. */
export async function mendFilms(records: readonly DownloadRecord[]): Promise<void> {
  for (const record of records) {
    const { itemId, dir, mediaFile, state, bytesDone } = record;
    if (state !== 'completed' || !isMp4(record)) continue;
    await wait();
    const path = `${dir}/${mediaFile}`;
    await seekable(path);
    const bytes = await sizeOf(path);
    if (bytes && bytes !== bytesDone)
      patchRecord(itemId, (it) => ({ ...it, bytesDone: bytes, bytesTotal: bytes }));
  }
}
