import { own } from '@/basics/guards';
import type { SkipMode } from '@/settings/skip';
import { isSame } from '@/sync/same';
import { canonical, hashText, mergeStamped, type StampedMap, stampsOf } from '@/sync/stamped';
import type { ExtensionManifest } from '../format/manifest';
import { type AccountExtensions, type InstalledExtension, SECRET_MARK, type SettingValue } from '../records';
import { secretsOf } from '../secrets';
import { EMPTY_EXT_BLOB, type ExtBlob, type ExtSyncMeta, type SyncedExtension } from './records';

// Extensions follow their user: the last change on any device wins, and a removal is remembered for a month.

const MAX_EXTENSIONS = 200;
const MAX_SKIP = 1000;
/** On its first look a device stamps what it has this low: only what the server lacks is added. */
const FIRST = 1;

export type LocalExtensions = Pick<AccountExtensions, 'list' | 'values' | 'skip'>;
type Settings = Record<string, SettingValue>;

const hashOf = (value: unknown) => hashText(canonical(value));

// What this device has

function syncedSettings(manifest: ExtensionManifest, values: Settings | undefined): Settings {
  const secrets = new Set(secretsOf(manifest));
  return Object.fromEntries(
    Object.entries(values ?? {}).filter(([key, value]) => !secrets.has(key) && value !== SECRET_MARK),
  );
}

const syncedForm = (
  { manifestUrl, manifest, enabled, grants, installedAt, tab, phoneTab }: InstalledExtension,
  values: AccountExtensions['values'],
): SyncedExtension => ({
  manifestUrl,
  enabled,
  grants: {
    itemPath: grants.itemPath === true,
    jellyfinToken: grants.jellyfinToken === true,
    playback: grants.playback === true,
    downloads: grants.downloads === true,
  },
  settings: syncedSettings(manifest, own(values, manifest.id)),
  addedAt: installedAt,
  ...(tab && { tab }),
  ...(phoneTab && { phoneTab }),
});

const localForms = ({ list, values }: LocalExtensions): Record<string, SyncedExtension> =>
  Object.fromEntries(list.map((installed) => [installed.manifest.id, syncedForm(installed, values)]));

type Noted = { stamps: StampedMap<never>; hashes: Record<string, string> };

function observeValues(
  before: Noted,
  values: Readonly<Record<string, unknown>>,
  stampOf: (key: string, hash: string) => number,
  now: number,
): Noted {
  const stamps = stampsOf(before.stamps);
  const hashes = { ...before.hashes };
  let isChanged = false;
  for (const [key, value] of Object.entries(values)) {
    const hash = hashOf(value);
    const stamp = stamps[key];
    if (stamp && !stamp.del && own(hashes, key) === hash) continue;
    stamps[key] = { at: stampOf(key, hash) };
    hashes[key] = hash;
    isChanged = true;
  }
  for (const [key, { at, del }] of Object.entries(before.stamps)) {
    if (del || Object.hasOwn(values, key)) continue;
    stamps[key] = { at: Math.max(now, at + 1), del: true };
    delete hashes[key];
    isChanged = true;
  }
  return isChanged ? { stamps, hashes } : before;
}

/** Stamps what the user has changed here since the last look. The same meta when that is nothing. */
export function observe(meta: ExtSyncMeta, local: LocalExtensions, now: number): ExtSyncMeta {
  const { seeded, seen } = meta;
  const later = (stamps: StampedMap<never>, key: string) => Math.max(now, (stamps[key]?.at ?? 0) + 1);
  const extensions = { stamps: stampsOf(meta.extensions), hashes: meta.hashes };
  const skip = { stamps: stampsOf(meta.skip), hashes: meta.skipHashes };
  const stampOf = (id: string, hash: string) => {
    if (!seeded) return FIRST;
    const known = extensions.stamps[id];
    const offer = own(seen, id);
    // Installed as it was offered, it is no change that other devices would have to hear of.
    const isAsOffered = offer?.hash === hash && offer.at > (known?.at ?? 0) && (!known || known.del);
    return isAsOffered ? offer.at : later(extensions.stamps, id);
  };
  const nextExtensions = observeValues(extensions, localForms(local), stampOf, now);
  const nextSkip = observeValues(skip, local.skip, (key) => (seeded ? later(skip.stamps, key) : FIRST), now);
  if (seeded && nextExtensions === extensions && nextSkip === skip) return meta;
  return {
    ...meta,
    seeded: true,
    extensions: nextExtensions.stamps,
    hashes: nextExtensions.hashes,
    skip: nextSkip.stamps,
    skipHashes: nextSkip.hashes,
  };
}

function withValues<T>(stamps: StampedMap<never>, values: Readonly<Record<string, T>>): StampedMap<T> {
  const map: StampedMap<T> = stampsOf(stamps);
  for (const [key, { at, del }] of Object.entries(stamps)) {
    const val = own(values, key);
    if (!del && val !== undefined) map[key] = { at, val };
  }
  return map;
}

export const localBlob = (meta: ExtSyncMeta, local: LocalExtensions): ExtBlob => ({
  ...EMPTY_EXT_BLOB,
  extensions: withValues(meta.extensions, localForms(local)),
  skip: withValues(meta.skip, local.skip),
});

// Where this device and the server meet

/** The oldest removals are forgotten first, and nothing that is there. */
function capMarkers<T>(map: StampedMap<T>, max: number): StampedMap<T> {
  const excess = Object.keys(map).length - max;
  const gone = Object.entries(map)
    .filter(([, { del }]) => del)
    .sort(([, x], [, y]) => x.at - y.at);
  for (const [key] of gone.slice(0, Math.max(0, excess))) delete map[key];
  return map;
}

export function mergeBlobs(local: ExtBlob, server: ExtBlob | null, now: number): ExtBlob {
  const { extensions, skip } = server ?? EMPTY_EXT_BLOB;
  const merge = <T>(theirs: StampedMap<T>, ours: StampedMap<T>, max: number) =>
    capMarkers(mergeStamped(theirs, ours, now, Number.POSITIVE_INFINITY), max);
  return {
    ...EMPTY_EXT_BLOB,
    extensions: merge(extensions, local.extensions, MAX_EXTENSIONS),
    skip: merge(skip, local.skip, MAX_SKIP),
  };
}

export const isEmptyBlob = ({ extensions, skip }: ExtBlob): boolean =>
  !Object.keys(extensions).length && !Object.keys(skip).length;

/** An extension that the user has on another device. */
export type ExtensionOffer = {
  id: string;
  manifestUrl: string;
  added: number;
  at: number;
  val: SyncedExtension;
};

type SyncPlan = {
  remove: string[];
  update: Record<string, SyncedExtension>;
  offer: ExtensionOffer[];
  /** Null when nothing changes. */
  skip: Record<string, SkipMode> | null;
  meta: ExtSyncMeta;
};

export const planIsEmpty = ({ remove, update, skip }: SyncPlan): boolean =>
  !remove.length && !Object.keys(update).length && !skip;

/** What the merged state asks of this device. */
export function planApply(local: LocalExtensions, merged: ExtBlob, meta: ExtSyncMeta): SyncPlan {
  const forms = localForms(local);
  const remove: string[] = [];
  const update: SyncPlan['update'] = {};
  const offer: ExtensionOffer[] = [];
  const stamps = stampsOf<never>({});
  const hashes: Record<string, string> = {};
  for (const [id, { at, del, val }] of Object.entries(merged.extensions)) {
    const here = own(forms, id);
    if (del) {
      if (here) remove.push(id);
      stamps[id] = { at, del };
    } else if (here) {
      const wanted = val ?? here;
      if (!isSame(here, wanted)) update[id] = wanted;
      stamps[id] = { at };
      hashes[id] = hashOf(wanted);
    } else if (val && own(meta.seen, id)?.added !== val.addedAt)
      offer.push({ id, manifestUrl: val.manifestUrl, added: val.addedAt, at, val });
  }
  for (const id of Object.keys(forms)) {
    const stamp = own(meta.extensions, id);
    const hash = own(meta.hashes, id);
    if (!stamp || Object.hasOwn(merged.extensions, id)) continue;
    stamps[id] = stamp;
    if (hash !== undefined) hashes[id] = hash;
  }

  const skip: Record<string, SkipMode> = {};
  const skipHashes: Record<string, string> = {};
  const skipStamps = stampsOf<never>({});
  for (const [key, { at, del, val }] of Object.entries(merged.skip)) {
    const mode = del ? undefined : (val ?? own(local.skip, key));
    if (mode) {
      skip[key] = mode;
      skipHashes[key] = hashOf(mode);
    }
    if (del || mode) skipStamps[key] = del ? { at, del } : { at };
  }
  return {
    remove,
    update,
    offer,
    skip: isSame(skip, local.skip) ? null : skip,
    meta: { ...meta, seeded: true, extensions: stamps, hashes, skip: skipStamps, skipHashes },
  };
}

// Carrying it out

const placed = (
  { tab: _tab, phoneTab: _phoneTab, ...installed }: InstalledExtension,
  { enabled, addedAt, tab, phoneTab }: SyncedExtension,
): InstalledExtension => ({
  ...installed,
  enabled,
  installedAt: addedAt,
  ...(tab && { tab }),
  ...(phoneTab && { phoneTab }),
});

/** The device keeps its secrets, and takes all else over. */
function mergedSettings(
  manifest: ExtensionManifest,
  values: Settings | undefined,
  synced: Settings,
): Settings {
  const secrets = secretsOf(manifest).flatMap((key) => {
    const value = own(values, key);
    return value === undefined ? [] : [[key, value] as const];
  });
  return { ...syncedSettings(manifest, synced), ...Object.fromEntries(secrets) };
}

/** The removals of the plan come before. */
export function applyUpdates(local: LocalExtensions, { update, skip }: SyncPlan): LocalExtensions {
  const values = { ...local.values };
  const list = local.list.map((installed) => {
    const { id } = installed.manifest;
    const synced = own(update, id);
    if (!synced) return installed;
    values[id] = mergedSettings(installed.manifest, own(values, id), synced.settings);
    const { manifestUrl, grants } = synced;
    return { ...placed(installed, synced), manifestUrl, grants: { ...grants } };
  });
  return { list, values, skip: skip ?? local.skip };
}

export const markSeen = (meta: ExtSyncMeta, offers: readonly ExtensionOffer[]): ExtSyncMeta => ({
  ...meta,
  seen: {
    ...meta.seen,
    ...Object.fromEntries(offers.map(({ id, added, at, val }) => [id, { added, at, hash: hashOf(val) }])),
  },
});

/** An offered extension as it is on the other device. The grants are those that the user has just confirmed here. */
export const accountInstall = (
  installed: InstalledExtension,
  values: Settings | undefined,
  synced: SyncedExtension,
): { ext: InstalledExtension; values: Settings } => ({
  ext: placed(installed, synced),
  values: mergedSettings(installed.manifest, values, synced.settings),
});
