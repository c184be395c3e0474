import { isNum, isObject } from '@/basics/guards';
import { type DownloadRecord, type DownloadState, newRecord } from './records';
import type { DownloadSnapshot } from './snapshots';

// The first version kept a plain list of films.

const STATES: Partial<Record<string, DownloadState>> = {
  queued: 'queued',
  downloading: 'queued',
  paused: 'paused',
  failed: 'failed',
  done: 'completed',
};

const text = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);

/** Folder and file behind the address that was stored. */
function relativeDir(localPath: string | undefined, itemId: string): { dir: string; file: string } {
  const own = `downloads/${itemId}`;
  if (!localPath) return { dir: own, file: '' };
  const path = localPath.replace(/^file:\/\//, '');
  const at = path.indexOf('/downloads/');
  const pieces = (at < 0 ? `${own}/${path.slice(path.lastIndexOf('/') + 1)}` : path.slice(at + 1)).split('/');
  return { file: pieces.pop() ?? '', dir: pieces.join('/') };
}

function migrate(entry: Record<string, unknown>, order: number): DownloadRecord | null {
  const itemId = text(entry.itemId);
  const serverId = text(entry.serverId);
  if (entry.schemaVersion !== 1 || !itemId || serverId === undefined) return null;
  const state = STATES[text(entry.state) ?? ''] ?? 'failed';
  const { dir, file } = relativeDir(text(entry.localPath), itemId);
  const isLost = state === 'completed' && !file;
  const name = text(entry.title) ?? 'Download';
  const createdAt = Date.parse(text(entry.createdAt) ?? '') || null;
  return newRecord({
    itemId,
    source: { kind: 'jellyfin' },
    serverId,
    userId: '',
    kind: 'video',
    item: { Id: itemId, Name: name, ServerId: serverId },
    group: { id: itemId, name, type: 'Single' },
    sort: 0,
    state: isLost ? 'failed' : state,
    bytesTotal: isNum(entry.bytesTotal) ? entry.bytesTotal : null,
    bytesDone: isNum(entry.bytesDone) ? entry.bytesDone : 0,
    error: isLost ? 'Download again' : null,
    dir,
    mediaFile: file,
    order,
    createdAt: createdAt ?? 0,
    completedAt: state === 'completed' ? createdAt : null,
  });
}

export function migrateFirst(entries: readonly unknown[]): DownloadSnapshot {
  const records = entries.map((entry, place) => (isObject(entry) ? migrate(entry, place) : null));
  return {
    records: Object.fromEntries(records.flatMap((record) => (record ? [[record.itemId, record]] : []))),
    collections: {},
    damaged: records.includes(null),
  };
}
