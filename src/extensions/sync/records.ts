import type { CustomPrefs } from '@/api/prefs';
import { isNum, isObject } from '@/basics/guards';
import { SKIP_MODES, type SkipMode } from '@/settings/skip';
import { chunkCodec } from '@/sync/chunks';
import { readStampedMap, type StampedMap } from '@/sync/stamped';
import type { ExtensionGrants } from '../permissions';
import { isReplaceableTab, type ReplaceableTab, SECRET_MARK, type SettingValue } from '../records';

// What of a user's extensions lies on the server, for their other devices: a long text among the display preferences.

export type SyncedExtension = {
  manifestUrl: string;
  enabled: boolean;
  grants: ExtensionGrants;
  /** Secrets stay on their device. */
  settings: Record<string, SettingValue>;
  addedAt: number;
  tab?: string;
  phoneTab?: ReplaceableTab;
};

const SCHEMA_VERSION = 1;

export type ExtBlob = {
  schemaVersion: typeof SCHEMA_VERSION;
  extensions: StampedMap<SyncedExtension>;
  skip: StampedMap<SkipMode>;
};

/** What a device notes about itself, to find out later what the user has changed. */
export type ExtSyncMeta = {
  schemaVersion: typeof SCHEMA_VERSION;
  /** Before its first look a device knows nothing: what the server holds wins. */
  seeded: boolean;
  /** The server may not have all of it yet. */
  dirty: boolean;
  extensions: StampedMap<never>;
  hashes: Record<string, string>;
  skip: StampedMap<never>;
  skipHashes: Record<string, string>;
  /** What was offered here already, and declined or installed. */
  seen: Record<string, { added: number; at: number; hash?: string }>;
};

export const EMPTY_EXT_BLOB: ExtBlob = { schemaVersion: SCHEMA_VERSION, extensions: {}, skip: {} };
export const EMPTY_EXT_META: ExtSyncMeta = {
  schemaVersion: SCHEMA_VERSION,
  seeded: false,
  dirty: false,
  extensions: {},
  hashes: {},
  skip: {},
  skipHashes: {},
  seen: {},
};

const MAX_TEXT = 400_000;
const MAX_READ = { extensions: 400, skip: 2000 };
const MAX_URL = 2048;

// Reading

function readSynced(_id: string, value: unknown): SyncedExtension | null {
  if (!isObject(value)) return null;
  const { manifestUrl, enabled, grants, settings, addedAt, tab, phoneTab } = value;
  const isUrl = typeof manifestUrl === 'string' && /^https?:\/\/\S+$/i.test(manifestUrl);
  if (!isUrl || manifestUrl.length > MAX_URL) return null;
  const granted = isObject(grants) ? grants : {};
  return {
    manifestUrl,
    enabled: enabled !== false,
    grants: {
      itemPath: granted.itemPath === true,
      jellyfinToken: granted.jellyfinToken === true,
      playback: granted.playback !== false,
      downloads: granted.downloads !== false,
    },
    settings: Object.fromEntries(
      Object.entries(isObject(settings) ? settings : {}).filter(
        (entry): entry is [string, SettingValue] =>
          entry[1] !== SECRET_MARK && ['string', 'boolean'].includes(typeof entry[1]),
      ),
    ),
    addedAt: isNum(addedAt) ? addedAt : 0,
    ...(typeof tab === 'string' && tab && { tab }),
    ...(isReplaceableTab(phoneTab) && { phoneTab }),
  };
}

const readSkip = (key: string, value: unknown): SkipMode | null =>
  (key.includes(':') && SKIP_MODES.find((mode) => mode === value)) || null;

/** Without the keys whose value doesn't read. */
function whole<T>(map: StampedMap<T>): StampedMap<T> {
  for (const [key, { del, val }] of Object.entries(map)) if (!del && val === undefined) delete map[key];
  return map;
}

function migrateExtBlob(stored: unknown): ExtBlob | null {
  if (!isObject(stored) || !isNum(stored.schemaVersion) || stored.schemaVersion < 1) return null;
  return {
    schemaVersion: SCHEMA_VERSION,
    extensions: whole(readStampedMap(stored.extensions, readSynced, MAX_READ.extensions)),
    skip: whole(readStampedMap(stored.skip, readSkip, MAX_READ.skip)),
  };
}

export function migrateExtMeta(stored: unknown): ExtSyncMeta {
  if (!isObject(stored)) return EMPTY_EXT_META;
  const stamps = (map: unknown) => readStampedMap<never>(map, () => null, Number.POSITIVE_INFINITY);
  const texts = (map: unknown) =>
    Object.fromEntries(
      Object.entries(isObject(map) ? map : {}).filter(
        (entry): entry is [string, string] => typeof entry[1] === 'string',
      ),
    );
  return {
    schemaVersion: SCHEMA_VERSION,
    seeded: stored.seeded === true,
    dirty: stored.dirty === true,
    extensions: stamps(stored.extensions),
    hashes: texts(stored.hashes),
    skip: stamps(stored.skip),
    skipHashes: texts(stored.skipHashes),
    seen: Object.fromEntries(
      Object.entries(isObject(stored.seen) ? stored.seen : {}).flatMap(([id, offer]) => {
        if (!isObject(offer) || !isNum(offer.added) || !isNum(offer.at)) return [];
        const { added, at, hash } = offer;
        return [[id, { added, at, ...(typeof hash === 'string' && { hash }) }]];
      }),
    ),
  };
}

// The server's texts

const codec = chunkCodec('ext');

export function decodeExtBlob(prefs: CustomPrefs): ExtBlob | null {
  try {
    return migrateExtBlob(JSON.parse(codec.decode(prefs) ?? 'null'));
  } catch {
    return null;
  }
}

/** Null when it is longer than the server is asked to keep. */
export function extBlobText(blob: ExtBlob): string | null {
  const text = JSON.stringify(blob);
  return text.length > MAX_TEXT ? null : text;
}

export const withExtBlob = (prefs: CustomPrefs, text: string): CustomPrefs => codec.withText(prefs, text);
