import {
  type DownloadCollection,
  type DownloadCollections,
  type DownloadRecord,
  type DownloadRecords,
  fraction,
  isFileMissing,
} from './records';

/** What screens show of a download. */
export type DownloadStatus = {
  state: 'none' | 'queued' | 'downloading' | 'paused' | 'failed' | 'completed';
  /** From 0 to 1, in hundredths. */
  progress?: number;
  /** It was finished, and its file is gone. */
  missing?: true;
};

export const NO_DOWNLOAD: DownloadStatus = { state: 'none' };

const hundredths = (value: number) => Math.round(value * 100) / 100;

function recordStatus(record: DownloadRecord | undefined): DownloadStatus {
  if (!record) return NO_DOWNLOAD;
  if (record.state === 'completed') return { state: 'completed' };
  if (isFileMissing(record)) return { state: 'failed', progress: 0, missing: true };
  if (record.state === 'preparing') return { state: 'queued', progress: 0 };
  return { state: record.state, progress: hundredths(fraction(record)) };
}

const membersOf = (collection: DownloadCollection | undefined, records: DownloadRecords) =>
  (collection?.itemIds ?? []).flatMap((id) => records[id] ?? []);

function jointStatus(members: readonly DownloadRecord[]): DownloadStatus {
  if (!members.length) return NO_DOWNLOAD;
  if (members.every(({ state }) => state === 'completed')) return { state: 'completed' };
  const progress = hundredths(members.reduce((sum, it) => sum + fraction(it), 0) / members.length);
  const states = (['downloading', 'queued', 'failed'] as const).filter((it) =>
    members.some(({ state }) => state === it),
  );
  return { state: states[0] ?? 'paused', progress };
}

/** How many members there are, and how many of them are finished. */
export function collectionCounts(
  collection: DownloadCollection | undefined,
  records: DownloadRecords,
): { done: number; total: number } | null {
  const members = membersOf(collection, records);
  const done = members.filter(({ state }) => state === 'completed').length;
  return members.length ? { done, total: members.length } : null;
}

/** The status of an item's download, or of the downloaded collection of that id. `files`: how many make up the item. */
export function statusOf(
  id: string,
  { records, collections }: { records: DownloadRecords; collections: DownloadCollections },
  files = 1,
): DownloadStatus {
  if (!records[id]) return jointStatus(membersOf(collections[id], records));
  if (files <= 1) return recordStatus(records[id]);
  // The first file gives such a title its id. One that was taken alone isn't the title.
  const parts = Object.values(records).filter(({ group }) => group.id === id);
  return parts.length < files ? NO_DOWNLOAD : jointStatus(parts);
}

/** How many downloads are under way, else "!" when one has failed. */
export function downloadsBadge(records: DownloadRecords): string | null {
  let active = 0;
  let failed = false;
  for (const id in records) {
    const state = records[id]?.state;
    if (state === 'downloading' || state === 'queued' || state === 'preparing') active += 1;
    else if (state === 'failed') failed = true;
  }
  return active ? String(active) : failed ? '!' : null;
}
