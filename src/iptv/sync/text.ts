import { isNum, isObject } from '@/basics/guards';
import { chunkCodec } from '@/sync/chunks';
import { isSame } from '@/sync/same';
import { readStampedMap, type StampedMap } from '@/sync/stamped';
import { providerFrom, snapFrom } from '../readers';
import { dictionary } from '../records';
import { positionFrom, positionKey } from '../vod/lists';
import type { VodPosition } from '../vod/records';
import {
  EMPTY_META,
  hasLogin,
  type Stamps,
  SYNC_META_SCHEMA_VERSION,
  SYNC_SCHEMA_VERSION,
  type SyncBlob,
  type SyncedProvider,
  type SyncMeta,
  type SyncSettings,
  syncedSecrets,
} from './records';

// The record as it stands on the server: a long text among the user's display preferences.

const MAX_SYNC_CHARS = 1_600_000;
const MAX_PROVIDERS = 400;
const MAX_LISTS = 200;
/** Entries read of each list, removals among them. */
const MAX_READ = { favourites: 4000, recents: 300, positions: 1000 };

export const codec = chunkCodec('iptv');

// Writing

const withoutCopies = (lists: SyncBlob['favourites']): SyncBlob['favourites'] => {
  const bare = dictionary<SyncBlob['favourites'][string]>();
  for (const [id, list] of Object.entries(lists)) {
    const stamps: SyncBlob['favourites'][string] = dictionary();
    for (const [key, { at, del }] of Object.entries(list)) stamps[key] = del ? { at, del } : { at };
    bare[id] = stamps;
  }
  return bare;
};

/** What stays on the devices when all is too much, one after the other. The devices themselves lose nothing. */
const LEAVE_OUT: readonly ((blob: SyncBlob) => Partial<SyncBlob>)[] = [
  () => ({ positions: dictionary() }),
  () => ({ recents: dictionary() }),
  ({ favourites }) => ({ favourites: withoutCopies(favourites) }),
];
function shortened(blob: SyncBlob, leftOut: number): SyncBlob {
  const short = { ...blob, leftOut };
  for (const less of LEAVE_OUT.slice(0, leftOut)) Object.assign(short, less(short));
  return short;
}

const sizeOf = ({ favourites }: SyncBlob) =>
  Object.values(favourites).reduce((size, list) => size + Object.keys(list).length, 0);

/**
 * As much of a record as the server is given. Null when even the least is too long. What didn't fit into the server's
 * last one isn't tried again before there are fewer favourites: writing them all out takes longest.
 */
export function blobText(blob: SyncBlob, last: SyncBlob | null, limit = MAX_SYNC_CHARS): string | null {
  const from = last?.leftOut && sizeOf(blob) >= sizeOf(last) ? last.leftOut : 0;
  for (let leftOut = from; leftOut <= LEAVE_OUT.length; leftOut++) {
    const text = JSON.stringify(shortened(blob, leftOut));
    if (text.length <= limit) return text;
  }
  return null;
}

/** Has the server as much of this record as it would be given? */
export const isWritten = (blob: SyncBlob, server: SyncBlob): boolean =>
  isSame(shortened(blob, server.leftOut), server);

export const isEmptyBlob = ({ providers, favourites, recents, positions }: SyncBlob): boolean =>
  [providers, favourites, recents, positions].every((part) => !Object.keys(part).length);

// Reading

export function decodeBlob(text: string | null): SyncBlob | null {
  try {
    return migrateBlob(JSON.parse(text ?? 'null'));
  } catch {
    return null;
  }
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
/** Ids become names of files and keys on each device. */
export const isPlainId = (id: string): boolean => /^[\w-]+$/.test(id);

/** Null for one without a login: nobody can use it. */
export function readSyncedProvider(id: string, stored: unknown): SyncedProvider | null {
  const record = providerFrom(id, stored);
  if (!record || !isObject(stored)) return null;
  const { kind, name, server, userAgent, createdAt } = record;
  const texts = Object.entries(isObject(stored.secrets) ? stored.secrets : {}).filter(([, value]) =>
    isText(value),
  );
  const secrets = syncedSecrets(Object.fromEntries(texts));
  return hasLogin(kind, secrets) ? { kind, name, server, userAgent, createdAt, secrets } : null;
}

function readPosition(key: string, stored: unknown): VodPosition | null {
  const [saved] = positionFrom(stored);
  return saved && positionKey(saved.kind, saved.id) === key ? saved : null;
}

export function migrateBlob(stored: unknown): SyncBlob | null {
  if (!isObject(stored) || !isNum(stored.schemaVersion) || stored.schemaVersion < 1) return null;
  const providers = readStampedMap(stored.providers, readSyncedProvider, MAX_PROVIDERS);
  for (const [id, { del, val }] of Object.entries(providers))
    if (!isPlainId(id) || (!del && !val)) delete providers[id];
  const readLists = <T>(lists: unknown, read: (key: string, value: unknown) => T | null, limit: number) => {
    const known = dictionary<StampedMap<T>>();
    const ids = Object.keys(isObject(lists) ? lists : {}).filter(
      (id) => isPlainId(id) && !providers[id]?.del,
    );
    for (const id of ids.slice(0, MAX_LISTS))
      known[id] = readStampedMap((lists as Record<string, unknown>)[id], read, limit);
    return known;
  };
  const folded = dictionary<string>();
  for (const [id, other] of Object.entries(isObject(stored.folded) ? stored.folded : {}))
    if (providers[id]?.del && isText(other) && isPlainId(other)) folded[id] = other;
  return {
    schemaVersion: SYNC_SCHEMA_VERSION,
    providers,
    settings: readSettings(stored.settings, (id) => !!providers[id]?.val),
    favourites: readLists(stored.favourites, snapFrom, MAX_READ.favourites),
    recents: readLists(stored.recents, snapFrom, MAX_READ.recents),
    positions: readLists(stored.positions, readPosition, MAX_READ.positions),
    folded,
    leftOut: LEAVE_OUT[Number(stored.leftOut) - 1] ? Number(stored.leftOut) : 0,
  };
}

function readSettings(stored: unknown, isKnown: (id: string) => boolean): SyncSettings {
  const { at, order, startAt, startWith } = isObject(stored) ? stored : {};
  const changedAt = isNum(at) ? at : 0;
  return {
    at: changedAt,
    order: Array.isArray(order) ? order.filter((id) => isText(id) && isKnown(id)) : [],
    startAt: isNum(startAt) ? startAt : changedAt,
    startWith: isText(startWith) ? startWith : null,
  };
}

/** What doesn't read counts as a device that never looked: then the server's things win. */
export function migrateMeta(stored: unknown): SyncMeta {
  if (!isObject(stored)) return EMPTY_META;
  const readStamps = (stamps: unknown): Stamps =>
    readStampedMap<never>(stamps, () => null, Number.POSITIVE_INFINITY);
  const readLists = (lists: unknown) => {
    const known = dictionary<Stamps>();
    for (const [id, stamps] of Object.entries(isObject(lists) ? lists : {})) known[id] = readStamps(stamps);
    return known;
  };
  const hashes = Object.entries(isObject(stored.providerHashes) ? stored.providerHashes : {});
  return {
    schemaVersion: SYNC_META_SCHEMA_VERSION,
    seeded: stored.seeded === true,
    dirty: stored.dirty === true,
    agreedOn: isText(stored.agreedOn) ? stored.agreedOn : null,
    providers: readStamps(stored.providers),
    providerHashes: dictionary(
      Object.fromEntries(hashes.filter((hash): hash is [string, string] => isText(hash[1]))),
    ),
    settings: readSettings(stored.settings, () => true),
    favourites: readLists(stored.favourites),
    recents: readLists(stored.recents),
    positions: readLists(stored.positions),
  };
}
