/*
 * Compares what the device holds with the stamps of its last look. Changes get new stamps and
 * missing things a removal mark, in a new meta that must be kept for the next look, or the same
 * changes would be found again. Providers, settings and the three lists of each provider go
 * through helpers that give back the very object they got when nothing changed, so sameness is
 * told by reference. From that meta and the same local state the last function then builds the
 * record that is merged with the server's.
 */
import { canonical, hashText, type StampedMap } from '@/sync/stamped';
import { MAX_FAVOURITES, MAX_RECENTS } from '../lists';
import { canStartWith } from '../providerSet';
import { dictionary } from '../records';
import { MAX_POSITIONS } from '../vod/lists';
import {
  type ListKind,
  type LocalSyncState,
  ownIds,
  type Stamps,
  SYNC_SCHEMA_VERSION,
  type SyncBlob,
  type SyncedProvider,
  type SyncMeta,
  type SyncSettings,
  syncedProvider,
} from './records';

// Finds out what the user changed on this device since it last looked, and stamps it.

/** On its first look a device stamps what it has this low: the server's things win, and only what is new is added. */
const FIRST_PROVIDER = 1;
/**
 * High enough to count down from: the first three favourites get 1,000,000, 999,999 and 999,998,
 * still far below a stamp of today's clock.
 */
const FIRST_FAVOURITE = 1_000_000;

/**
 * The login is part of it, so a new password is a change. Channel count and refresh time are not,
 * so a refresh is none.
 */
export const hashOf = (provider: SyncedProvider): string => hashText(canonical(provider));

/** The same meta when nothing changed. */
export function observe(meta: SyncMeta, local: LocalSyncState, now: number): SyncMeta {
  const providers = observeProviders(meta, local, now);
  const settings = observeSettings(meta, local, now);
  const favourites = dictionary<Stamps>();
  const recents = dictionary<Stamps>();
  const positions = dictionary<Stamps>();
  for (const id of local.providers.order) {
    const lists = local.lists[id];
    const known = (kind: ListKind) => meta[kind][id] ?? NONE;
    // Favourites are dated first, since observeList compares times; recents and places bring their
    // own.
    const hearts = withTimes(
      known('favourites'),
      lists?.favourites ?? [],
      meta.seeded ? now : FIRST_FAVOURITE,
    );
    const watched = (lists?.recents ?? []).map(({ id: channel, at }): Dated => [channel, at]);
    const places = Object.entries(local.vod[id]?.positions ?? {}).map(([key, { at }]): Dated => [key, at]);
    favourites[id] = observeList(known('favourites'), hearts, now, MAX_FAVOURITES);
    recents[id] = observeList(known('recents'), watched, now, MAX_RECENTS);
    positions[id] = observeList(known('positions'), places, now, MAX_POSITIONS);
  }
  // Works by reference only. A helper that returned an equal copy would make every look a change.
  const isSame =
    meta.seeded &&
    providers.stamps === meta.providers &&
    settings === meta.settings &&
    isSameEach(meta.favourites, favourites) &&
    isSameEach(meta.recents, recents) &&
    isSameEach(meta.positions, positions);
  if (isSame) return meta;
  const { stamps, hashes } = providers;
  // With a change of its own the device no longer agrees with the server, so the remembered hash
  // goes.
  return {
    ...meta,
    seeded: true,
    agreedOn: null,
    providers: stamps,
    providerHashes: hashes,
    settings,
    favourites,
    recents,
    positions,
  };
}

/**
 * One shared empty map, so that a provider without stamps compares as the same object. It must not
 * be written to; observeList copies before it writes.
 */
const NONE: Stamps = dictionary();
const isSameEach = (before: Readonly<Record<string, Stamps>>, after: Record<string, Stamps>) =>
  Object.keys(before).every((id) => id in after) &&
  Object.keys(after).every((id) => after[id] === (before[id] ?? NONE));

function observeProviders(meta: SyncMeta, local: LocalSyncState, now: number) {
  const own = new Set(ownIds(local.providers));
  // Copies, because the meta passed in must stay as it was for the comparison by reference.
  const stamps = dictionary(meta.providers);
  const hashes = dictionary(meta.providerHashes);
  let isChanged = false;
  for (const id of own) {
    const record = local.providers.providers[id];
    const provider = record && syncedProvider(record, local.secrets[id]);
    // Not the user took its login away: the server gives it back.
    if (!provider) continue;
    const known = stamps[id];
    const hash = hashOf(provider);
    if (known && !known.del && hashes[id] === hash) continue;
    // Later than the known stamp even when this clock is behind: known 5000 and now 4000 give
    // 5001. Otherwise the older record would win over the change.
    stamps[id] = { at: meta.seeded ? Math.max(now, (known?.at ?? 0) + 1) : FIRST_PROVIDER };
    hashes[id] = hash;
    isChanged = true;
  }
  // Stamped but no longer among the device's own: removed here. One that only lacks its login is
  // still in the set and gets no mark.
  for (const [id, { at, del }] of Object.entries(stamps)) {
    if (del || own.has(id)) continue;
    stamps[id] = { at: Math.max(now, at + 1), del: true };
    delete hashes[id];
    isChanged = true;
  }
  return isChanged ? { stamps, hashes } : { stamps: meta.providers, hashes: meta.providerHashes };
}

/** A provider more or less is no new order or choice: it must not undo what was chosen elsewhere meanwhile. */
function observeSettings({ seeded, settings }: SyncMeta, local: LocalSyncState, now: number): SyncSettings {
  const order = ownIds(local.providers);
  const startWith = local.providers.startWith ?? null;
  // Only ids on both sides are compared. From a,b,c to a,c,d both give a,c, so the order keeps its
  // old stamp; a,b to b,a is a move.
  const before = settings.order.filter((id) => order.includes(id));
  const after = order.filter((id) => settings.order.includes(id));
  const isMoved = before.join() !== after.join();
  // The chosen provider can't be started with here any more, which isn't the user choosing
  // nothing. The stamp stays, and at equal stamps the server's choice wins.
  const isLost = !startWith && !canStartWith(settings.startWith, local.providers);
  const isOther = startWith !== settings.startWith && !isLost;
  if (startWith === settings.startWith && order.join() === settings.order.join()) return settings;
  // Before the first look 0: above the -1 of an empty server, and not above any stamp the server
  // has.
  const stamp = (at: number) => (seeded ? Math.max(now, at + 1) : 0);
  return {
    at: isMoved ? stamp(settings.at) : settings.at,
    order,
    startAt: isOther ? stamp(settings.startAt) : settings.startAt,
    startWith,
  };
}

type Dated = readonly [key: string, at: number];

/** Favourites have no time of their own. Each is newer than those below it, which keeps their order elsewhere. */
function withTimes(stamps: Stamps, ids: readonly string[], base: number): Dated[] {
  const dated: Dated[] = [];
  let newest = 0;
  // From the bottom up, so that a new entry can be put above the newest one below it.
  for (let place = ids.length - 1; place >= 0; place--) {
    const id = ids[place] as string;
    const known = stamps[id];
    // A known favourite keeps its time. One that is back after a removal goes past it: removed at
    // 2000, added by a clock at 1500, it gets 2001.
    const at = known && !known.del ? known.at : Math.max(base - place, newest + 1, (known?.at ?? 0) + 1);
    newest = Math.max(newest, at);
    dated.push([id, at]);
  }
  return dated;
}

function observeList(stamps: Stamps, entries: readonly Dated[], now: number, limit: number): Stamps {
  // Mostly nothing has changed, and thousands of entries are only looked at.
  let next: Stamps | null = null;
  // The copy is made at the first write only; without one the caller gets its own map back.
  const put = (key: string, stamp: Stamps[string]) => {
    next ??= dictionary(stamps);
    next[key] = stamp;
  };
  let oldest = Number.POSITIVE_INFINITY;
  let known = 0;
  for (const [key, at] of entries) {
    oldest = Math.min(oldest, at);
    const before = stamps[key];
    if (before && !before.del) known++;
    if (before && !before.del && before.at >= at) continue;
    // What was removed elsewhere by a clock ahead of this one is there again all the same.
    put(key, { at: before?.del ? Math.max(at, before.at + 1) : at });
  }
  // As many live stamps as listed ones found means that nothing is gone, and the search for
  // removals can be skipped.
  const live = Object.keys(stamps).filter((key) => !stamps[key]?.del);
  if (live.length === known) return next ?? stamps;

  const listed = new Set(entries.map(([key]) => key));
  const left = next ?? dictionary(stamps);
  // With a limit of 3 and entries at 50, 40 and 30, a missing one from 20 is just dropped; one
  // from 45 is marked as removed.
  for (const key of live) {
    if (listed.has(key)) continue;
    const { at } = stamps[key] as Stamps[string];
    // A full list loses its oldest entry by itself: nobody removed that.
    if (entries.length >= limit && at <= oldest) delete left[key];
    else left[key] = { at: Math.max(now, at + 1), del: true };
  }
  return left;
}

/** The device's things with their stamps. */
export function localBlob(meta: SyncMeta, local: LocalSyncState): SyncBlob {
  const providers: SyncBlob['providers'] = dictionary();
  // A provider whose login is missing here is left out, neither live nor removed, so the server's
  // record of it stays.
  for (const [id, stamp] of Object.entries(meta.providers)) {
    const record = local.providers.providers[id];
    const val = record && syncedProvider(record, local.secrets[id]);
    if (stamp.del) providers[id] = stamp;
    else if (val) providers[id] = { at: stamp.at, val };
  }
  const listsOf = <T>(kind: ListKind, copyOf: (id: string, key: string) => T | undefined) => {
    const lists = dictionary<StampedMap<T>>();
    for (const id of local.providers.order) {
      const stamps = meta[kind][id] ?? NONE;
      const keys = Object.keys(stamps);
      if (!keys.length) continue;
      const list: StampedMap<T> = dictionary();
      for (const key of keys) {
        const { at, del } = stamps[key] as Stamps[string];
        // A live entry without a copy travels as a bare stamp; planApply then looks for a copy on
        // the device.
        const val = del ? undefined : copyOf(id, key);
        if (del) list[key] = { at, del };
        else list[key] = val === undefined ? { at } : { at, val };
      }
      lists[id] = list;
    }
    return lists;
  };
  // Folds aren't known here: mergeBlobs carries on the server's and finds new ones itself.
  return {
    schemaVersion: SYNC_SCHEMA_VERSION,
    providers,
    settings: meta.settings,
    favourites: listsOf('favourites', (id, key) => local.lists[id]?.snaps[key]),
    recents: listsOf('recents', (id, key) => local.lists[id]?.snaps[key]),
    positions: listsOf('positions', (id, key) => local.vod[id]?.positions[key]),
    folded: dictionary(),
    leftOut: 0,
  };
}
