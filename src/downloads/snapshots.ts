import { isNum, isObject } from '@/basics/guards';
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

const LEGACY_SCHEMA_VERSION = 2;

export type DownloadSnapshot = {
  records: DownloadRecords;
  collections: DownloadCollections;
  /** The list was lost, or something in it can't be read: there may be files whose records are missing. */
  damaged: boolean;
};
const EMPTY: DownloadSnapshot = { records: {}, collections: {}, damaged: false };

// Writing. Few records change between two saves: the text of each is kept with it, and all are joined at once.

type RecordText = { current: string; legacy: string; rest: string };
const recordTexts = new WeakMap<DownloadRecord, RecordText>();
const collectionTexts = new WeakMap<DownloadCollection, string>();

function textOf(record: DownloadRecord): RecordText {
  const known = recordTexts.get(record);
  if (known) return known;
  const { schemaVersion, source, ...rest } = record;
  const stored = rest.state === 'preparing' ? { ...rest, state: 'queued', retryAt: rest.retryAt ?? 0 } : rest;
  const text = {
    current: `{"schemaVersion":${DOWNLOAD_SCHEMA_VERSION},"source":${JSON.stringify(source)},`,
    legacy: `{"schemaVersion":${LEGACY_SCHEMA_VERSION},`,
    rest: JSON.stringify(stored).slice(1),
  };
  recordTexts.set(record, text);
  return text;
}

function collectionText(collection: DownloadCollection): string {
  const text = collectionTexts.get(collection) ?? JSON.stringify(collection);
  collectionTexts.set(collection, text);
  return text;
}

const headOf = (version: number) => `{"schemaVersion":${version},"records":{`;
const member = (id: string, text: string) => `${JSON.stringify(id)}:${text}`;

function snapshotText(
  version: number,
  records: readonly DownloadRecord[],
  head: 'current' | 'legacy',
  collections: readonly DownloadCollection[],
): string {
  const pieces = [headOf(version)];
  for (const record of records) {
    const text = textOf(record);
    pieces.push(pieces.length > 1 ? ',' : '', member(record.itemId, text[head]), text.rest);
  }
  pieces.push('},"collections":{', collections.map((it) => member(it.id, collectionText(it))).join(), '}}');
  return pieces.join('');
}

export const currentText = (records: DownloadRecords, collections: DownloadCollections): string =>
  snapshotText(DOWNLOAD_SCHEMA_VERSION, Object.values(records), 'current', Object.values(collections));

export function legacyText(records: DownloadRecords, collections: DownloadCollections): string {
  const isLeftOut = (id: string) => records[id]?.source.kind === 'extension';
  const left = Object.values(collections).flatMap((collection) => {
    if (!collection.itemIds.some(isLeftOut)) return [collection];
    const itemIds = collection.itemIds.filter((itemId) => !isLeftOut(itemId));
    return itemIds.length ? [{ ...collection, itemIds }] : [];
  });
  const kept = Object.values(records).filter(({ itemId }) => !isLeftOut(itemId));
  return snapshotText(LEGACY_SCHEMA_VERSION, kept, 'legacy', left);
}

// Between two whole texts each record and collection that changes is saved by itself

const RECORD = 'record ';
const COLLECTION = 'collection ';

/** What differs, by name, as JSON: null for what went. */
export function changedParts(
  before: DownloadSnapshot,
  now: DownloadSnapshot,
): [name: string, text: string][] {
  const recordText = (record: DownloadRecord) => textOf(record).current + textOf(record).rest;
  return [
    ...changedIn(RECORD, before.records, now.records, recordText),
    ...changedIn(COLLECTION, before.collections, now.collections, collectionText),
  ];
}

function changedIn<T>(
  kind: string,
  before: Readonly<Record<string, T>>,
  now: Readonly<Record<string, T>>,
  textOfPart: (part: T) => string,
): [string, string][] {
  if (before === now) return [];
  const changed = Object.entries(now).filter(([id, part]) => before[id] !== part);
  const gone = Object.keys(before).filter((id) => !now[id]);
  return [
    ...changed.map(([id, part]): [string, string] => [kind + id, textOfPart(part)]),
    ...gone.map((id): [string, string] => [kind + id, 'null']),
  ];
}

export function withChanges(
  snapshot: DownloadSnapshot,
  changes: readonly [name: string, part: unknown][],
): DownloadSnapshot {
  if (!changes.length) return snapshot;
  const records: Record<string, DownloadRecord> = { ...snapshot.records };
  const collections: Record<string, DownloadCollection> = { ...snapshot.collections };
  let { damaged } = snapshot;
  for (const [name, part] of changes) {
    const isRecord = name.startsWith(RECORD);
    const read = isRecord ? readRecord(part, null) : readCollection(part);
    if (part !== null && read === 'unreadable') damaged = true;
    else if (typeof read === 'string')
      delete (isRecord ? records : collections)[name.slice((isRecord ? RECORD : COLLECTION).length)];
    else if ('itemIds' in read) collections[read.id] = read;
    else records[read.itemId] = read;
  }
  return { records, collections, damaged };
}

/** Collections of older versions don't say who saved them: whoever saved their titles. */
export function withOwners(snapshot: DownloadSnapshot): DownloadSnapshot {
  const { records, collections } = snapshot;
  const owned = Object.values(collections).map((it) =>
    it.userId ? it : { ...it, userId: records[it.itemIds[0] ?? '']?.userId ?? '' },
  );
  return { ...snapshot, collections: byId(owned, ({ id }) => id) };
}

// Reading

const isKnown = (value: unknown): boolean =>
  Array.isArray(value) ||
  (isObject(value) && isNum(value.schemaVersion) && [1, 2, 3].includes(value.schemaVersion));

/** Without extension media the current text has nothing that the legacy one hasn't, if this version wrote it to its end. */
const saysNoMore = (current: string): boolean =>
  current.startsWith(headOf(DOWNLOAD_SCHEMA_VERSION)) &&
  current.endsWith('}}') &&
  !current.includes('"kind":"extension"');

/** Takes what stands under both keys; undefined where nothing does. */
export function loadSnapshots(legacy: string | undefined, current: string | undefined): DownloadSnapshot {
  // Before the first download there are no files either.
  if (legacy === undefined && current === undefined) return { ...EMPTY, damaged: true };
  const read = (text: string | undefined) => (text === undefined ? EMPTY : readSnapshot(text));
  const old = read(legacy);
  // The first screen waits for this: a long list is read once.
  const isEnough = legacy !== undefined && old !== null && current !== undefined && saysNoMore(current);
  const fresh = isEnough ? EMPTY : read(current);
  const damaged = !old || old.damaged || !fresh || fresh.damaged;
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
function migrateSnapshot(value: unknown): DownloadSnapshot {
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
