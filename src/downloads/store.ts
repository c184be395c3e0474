import { create } from 'zustand';
import { storage } from '@/accounts/stores';
import { Changes } from '@/settings/changes';
import type { DownloadCollection, DownloadCollections, DownloadRecord, DownloadRecords } from './records';
import {
  changedParts,
  currentText,
  type DownloadSnapshot,
  legacyText,
  loadSnapshots,
  withChanges,
  withOwners,
} from './snapshots';

const STORE_KEY = 'downloads.records';
const STORE_KEY_V3 = 'downloads.records.v3';
/** What could not be read is kept here, for whoever can. */
const KEPT = '.unreadable';
const SAVE_AFTER_MS = 2000;

const changes = new Changes('downloads.changes', writeList);

function load(): DownloadSnapshot {
  const [legacy, current] = [STORE_KEY, STORE_KEY_V3].map((key) => storage.getString(key));
  const snapshot = loadSnapshots(legacy, current);
  if (snapshot.damaged)
    for (const [key, text] of [
      [STORE_KEY, legacy],
      [STORE_KEY_V3, current],
    ] as const)
      if (text !== undefined) write(key + KEPT, text);
  return withOwners(withChanges(snapshot, changes.read(legacy)));
}

/** Every change makes new maps and new records, whose keys keep their order. */
export const useDownloadsStore = create<DownloadSnapshot>(load);

export const downloadsState = useDownloadsStore.getState;

// Saving

function write(key: string, text: string): boolean {
  try {
    storage.set(key, text);
    return true;
  } catch {
    return false;
  }
}

let pending: ReturnType<typeof setTimeout> | undefined;
let warned = false;
/** The list as it was last saved. */
let saved = downloadsState();

/** For this version and for earlier ones. */
function writeList(): string | null {
  const now = downloadsState();
  const legacy = legacyText(now.records, now.collections);
  const isWritten =
    write(STORE_KEY_V3, currentText(now.records, now.collections)) && write(STORE_KEY, legacy);
  if (isWritten) saved = now;
  return isWritten ? legacy : null;
}

/** `whole`: what changed must be there together or not at all. */
function saveNow(whole = false): void {
  clearTimeout(pending);
  pending = undefined;
  const now = downloadsState();
  const isSaved = whole ? changes.writeAll() : changes.put(changedParts(saved, now));
  if (isSaved) saved = now;
  // What the user deletes makes room, and must not be back after a restart.
  else persist();
  if (!isSaved && !warned) console.warn('[downloads] the device refused to save the list of downloads');
  warned = !isSaved;
}

/** Saves at once, or within two seconds of the first change that may wait. */
export function persist(now = false): void {
  if (now) saveNow();
  else pending ??= setTimeout(saveNow, SAVE_AFTER_MS);
}

// Changes

export function putRecord(record: DownloadRecord, now = true): void {
  useDownloadsStore.setState(({ records }) => ({ records: { ...records, [record.itemId]: record } }));
  persist(now);
}

export function putRecords(changed: readonly DownloadRecord[], now = true): void {
  if (!changed.length) return;
  useDownloadsStore.setState(({ records }) => ({
    records: { ...records, ...Object.fromEntries(changed.map((record) => [record.itemId, record])) },
  }));
  persist(now);
}

/** How far a download has come isn't worth a save: its file tells that at the next start. */
export function showProgress(id: string, change: (record: DownloadRecord) => DownloadRecord): void {
  const record = downloadsState().records[id];
  const next = record && change(record);
  if (next && next !== record)
    useDownloadsStore.setState(({ records }) => ({ records: { ...records, [id]: next } }));
}

/** Null without such a record. A change that gives the same record back changes and saves nothing. */
export function patchRecord(
  id: string,
  change: (record: DownloadRecord) => DownloadRecord,
  now = true,
): DownloadRecord | null {
  const record = downloadsState().records[id];
  if (!record) return null;
  const next = change(record);
  if (next !== record) putRecord(next, now);
  return next;
}

/** Takes records out of their collections too. One without members goes: those come back. */
export function dropRecords(ids: readonly string[]): DownloadCollection[] {
  const dropped = new Set(ids);
  const { records, collections } = downloadsState();
  const kept = Object.fromEntries(Object.entries(records).filter(([id]) => !dropped.has(id)));
  const gone: DownloadCollection[] = [];
  const left = Object.entries(collections).flatMap(([id, collection]) => {
    const itemIds = collection.itemIds.filter((itemId) => kept[itemId]);
    if (!itemIds.length) gone.push(collection);
    if (itemIds.length === collection.itemIds.length && itemIds.length) return [[id, collection]];
    return itemIds.length ? [[id, { ...collection, itemIds }]] : [];
  });
  useDownloadsStore.setState({ records: kept, collections: Object.fromEntries(left) });
  persist(true);
  return gone;
}

export function putCollection(collection: DownloadCollection, now = true): void {
  useDownloadsStore.setState(({ collections }) => ({
    collections: { ...collections, [collection.id]: collection },
  }));
  persist(now);
}

/** For a server that was set up anew, whose items have other ids now. */
export function replaceDownloads(records: DownloadRecords, collections: DownloadCollections): void {
  useDownloadsStore.setState({ records, collections });
  saveNow(true);
}

type Lists = Pick<DownloadSnapshot, 'records' | 'collections'>;
type Rekeyed = 'missing' | 'exists' | 'moved';

/** The server answered for an item under another id: its download begins anew there. */
function rekeySnapshot(
  { records, collections }: Lists,
  oldId: string,
  newId: string,
  dir: string,
): Lists & { result: Rekeyed } {
  const old = records[oldId];
  if (!old || !newId || newId === oldId) return { records, collections, result: 'missing' };
  const exists = !!records[newId];
  const { [oldId]: _, ...others } = records;
  const moved: DownloadRecord = {
    ...old,
    itemId: newId,
    item: { ...old.item, Id: newId },
    group: old.group.type === 'Single' && old.group.id === oldId ? { ...old.group, id: newId } : old.group,
    dir,
    mediaSourceId: old.mediaSourceId === oldId ? newId : old.mediaSourceId,
    bytesDone: 0,
    bytesTotal: null,
    validator: null,
    speed: 0,
    progressAt: null,
  };
  const rename = (collection: DownloadCollection): DownloadCollection =>
    collection.itemIds.includes(oldId)
      ? { ...collection, itemIds: [...new Set(collection.itemIds.map((id) => (id === oldId ? newId : id)))] }
      : collection;
  return {
    records: exists ? others : { ...others, [newId]: moved },
    collections: Object.fromEntries(Object.entries(collections).map(([id, it]) => [id, rename(it)])),
    result: exists ? 'exists' : 'moved',
  };
}

export function rekeyRecord(oldId: string, newId: string, dir: string): Rekeyed {
  const { result, records, collections } = rekeySnapshot(downloadsState(), oldId, newId, dir);
  if (result !== 'missing') replaceDownloads(records, collections);
  return result;
}
