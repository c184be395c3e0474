import { isNum, isObject } from '@/sync/stamped';
import { migrateFirst } from './firstVersion';
import { readCollection, readRecord } from './readRecord';
import {
  DOWNLOAD_SCHEMA_VERSION,
  type DownloadCollection,
  type DownloadCollections,
  type DownloadRecord,
  type DownloadRecords,
} from './records';

// Saved are two texts: the current form, and a copy without extension media for versions before those.

export const LEGACY_SCHEMA_VERSION = 2;

export type DownloadSnapshot = {
  records: DownloadRecords;
  collections: DownloadCollections;
  /** Something stored could not be read. Files without a record may then belong to somebody. */
  damaged: boolean;
};
const EMPTY: DownloadSnapshot = { records: {}, collections: {}, damaged: false };

// Writing. Few records change between two saves: the text of each is kept with it.

type RecordText = { source: string; rest: string };
const recordTexts = new WeakMap<DownloadRecord, RecordText>();
const collectionTexts = new WeakMap<DownloadCollection, string>();

function textOf(record: DownloadRecord): RecordText {
  const known = recordTexts.get(record);
  if (known) return known;
  const { schemaVersion, source, ...rest } = record;
  const stored = rest.state === 'preparing' ? { ...rest, state: 'queued', retryAt: rest.retryAt ?? 0 } : rest;
  const text = { source: `"source":${JSON.stringify(source)},`, rest: JSON.stringify(stored).slice(1) };
  recordTexts.set(record, text);
  return text;
}

function collectionText(collection: DownloadCollection): string {
  const text = collectionTexts.get(collection) ?? JSON.stringify(collection);
  collectionTexts.set(collection, text);
  return text;
}

const member = (id: string, text: string) => `${JSON.stringify(id)}:${text}`;
const snapshotText = (version: number, records: string[], collections: string[]) =>
  `{"schemaVersion":${version},"records":{${records.join()}},"collections":{${collections.join()}}}`;

export function currentText(records: DownloadRecords, collections: DownloadCollections): string {
  return snapshotText(
    DOWNLOAD_SCHEMA_VERSION,
    Object.entries(records).map(([id, record]) => {
      const { source, rest } = textOf(record);
      return member(id, `{"schemaVersion":${DOWNLOAD_SCHEMA_VERSION},${source}${rest}`);
    }),
    Object.entries(collections).map(([id, collection]) => member(id, collectionText(collection))),
  );
}

export function legacyText(records: DownloadRecords, collections: DownloadCollections): string {
  const isLeftOut = (id: string) => records[id]?.source.kind === 'extension';
  return snapshotText(
    LEGACY_SCHEMA_VERSION,
    Object.entries(records).flatMap(([id, record]) =>
      isLeftOut(id) ? [] : [member(id, `{"schemaVersion":${LEGACY_SCHEMA_VERSION},${textOf(record).rest}`)],
    ),
    Object.entries(collections).flatMap(([id, collection]) => {
      if (!collection.itemIds.some(isLeftOut)) return [member(id, collectionText(collection))];
      const itemIds = collection.itemIds.filter((itemId) => !isLeftOut(itemId));
      return itemIds.length ? [member(id, JSON.stringify({ ...collection, itemIds }))] : [];
    }),
  );
}

// Reading

const isKnown = (value: unknown): boolean =>
  Array.isArray(value) ||
  (isObject(value) && isNum(value.schemaVersion) && [1, 2, 3].includes(value.schemaVersion));

/** Takes what stands under both keys; undefined where nothing does. */
export function loadSnapshots(legacy: string | undefined, current: string | undefined): DownloadSnapshot {
  const found = [legacy, current].map((text) => (text === undefined ? EMPTY : readSnapshot(text)));
  const damaged = found.some((it) => !it || it.damaged);
  const [old, fresh = null] = found;
  if (!old || legacy === undefined) return { ...(fresh ?? EMPTY), damaged };
  // An older version may have run meanwhile: what it can hold, it knows better.
  const extensions = Object.entries(fresh?.records ?? {}).filter(
    ([id, { source }]) => source.kind === 'extension' && !old.records[id],
  );
  const records = { ...old.records, ...Object.fromEntries(extensions) };
  return { records, collections: old.collections, damaged };
}

/** Null for what nobody can read. */
function readSnapshot(text: string): DownloadSnapshot | null {
  try {
    const value: unknown = JSON.parse(text);
    return isKnown(value) ? migrateSnapshot(value) : null;
  } catch {
    return null;
  }
}

/** One stored value of any version. */
export function migrateSnapshot(value: unknown): DownloadSnapshot {
  if (Array.isArray(value)) return migrateFirst(value);
  if (!isObject(value)) return { ...EMPTY, damaged: true };
  if (value.schemaVersion === 1)
    return Array.isArray(value.records) ? migrateFirst(value.records) : { ...EMPTY, damaged: true };

  const schema = value.schemaVersion === LEGACY_SCHEMA_VERSION ? LEGACY_SCHEMA_VERSION : null;
  const stored = (part: unknown) => (isObject(part) ? Object.values(part) : []);
  const records = stored(value.records).map((it) => readRecord(it, schema));
  const collections = stored(value.collections).map(readCollection);
  return {
    records: byId(records, ({ itemId }) => itemId),
    collections: byId(collections, ({ id }) => id),
    damaged: records.includes('unreadable') || collections.includes('unreadable'),
  };
}

function byId<T extends object>(read: (T | string)[], idOf: (it: T) => string): Record<string, T> {
  return Object.fromEntries(read.flatMap((it) => (typeof it === 'string' ? [] : [[idOf(it), it]])));
}
