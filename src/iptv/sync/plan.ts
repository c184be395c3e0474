/*
 * Works out what a device must write to match a merged record, and writes nothing itself.
 * Providers, their order and logins are settled first, because the lists are then built for the
 * providers in that order. Only what differs from the local state goes into the plan. Its meta
 * holds the merged stamps and belongs with the data: kept without it, the old meta would make the
 * next observe take the applied changes for the user's own.
 */
import { isSame } from '@/sync/same';
import { type StampedMap, sortedAlive, stampsOf } from '@/sync/stamped';
import { canStartWith } from '../providerSet';
import {
  type ChannelLists,
  type ChannelSnap,
  dictionary,
  EMPTY_LISTS,
  type IptvProvider,
  type ProviderSecrets,
  type ProviderSnapshot,
} from '../records';
import { EMPTY_VOD_LISTS } from '../vod/lists';
import type { VodLists, VodPosition } from '../vod/records';
import { hashOf } from './observe';
import {
  hasLogin,
  type LocalSyncState,
  ownIds,
  type Stamps,
  type SyncBlob,
  type SyncedProvider,
  type SyncMeta,
  syncedProvider,
  syncedSecrets,
} from './records';

/** What a device must change to be as the merged record says. */
export type IptvSyncPlan = {
  /** The device's own snapshot when nothing of it changes. */
  providers: ProviderSnapshot;
  /** Logins to write. */
  secrets: Record<string, ProviderSecrets>;
  /** Their source is another one now: what was saved of their channels and guide must go. */
  reload: string[];
  /**
   * Folded twins are among them, since the merge marks them as removed.
   */
  removed: string[];
  /**
   * Only providers whose lists differ have an entry, here and in the next field.
   */
  lists: Record<string, ChannelLists>;
  vod: Record<string, VodLists>;
  /** Removed because another provider has the same login: which one. */
  folded: SyncBlob['folded'];
  /**
   * Can be new even when nothing else in the plan is.
   */
  meta: SyncMeta;
};

export function planApply(local: LocalSyncState, merged: SyncBlob, meta: SyncMeta): IptvSyncPlan {
  const { providers, secrets, reload } = planProviders(local, merged);
  const lists = dictionary<ChannelLists>();
  const vod = dictionary<VodLists>();
  const positions = dictionary<Stamps>();
  for (const id of providers.order) {
    // A provider new to this device is compared with empty lists, so it gets no entry unless
    // something came for it.
    const channels = listsFrom(merged.favourites[id], merged.recents[id], local.lists[id] ?? EMPTY_LISTS);
    if (!isSame(channels, local.lists[id] ?? EMPTY_LISTS)) lists[id] = channels;
    const before = local.vod[id] ?? EMPTY_VOD_LISTS;
    // The favourites of a folded twin come in first; compared with the untouched lists below, they
    // count as a change even when no position does.
    const titles = vodFrom(merged.positions[id], withFolded(before, id, local, merged));
    if (!isSame(titles, before)) vod[id] = titles;
    // Only stamps that are removals or have a saved position are noted. A live stamp without one
    // would look to observeList like an entry the user had removed.
    positions[id] = dictionary();
    for (const [key, stamp] of Object.entries(stampsOf(merged.positions[id])))
      if (stamp.del || titles.positions[key]) positions[id][key] = stamp;
  }
  const hashes = dictionary<string>();
  for (const id of ownIds(providers)) {
    const record = providers.providers[id] as IptvProvider;
    // Hashed with the login as it will be after the plan: the one to write, else the stored one. A
    // hash of the old login would make the next look stamp the provider as changed.
    const synced = syncedProvider(record, secrets[id] ?? local.secrets[id]);
    if (synced) hashes[id] = hashOf(synced);
  }
  // Built from the planned order, so stamps of removed providers are dropped with them.
  const stampsFor = (of: SyncBlob['favourites' | 'recents']) =>
    dictionary(Object.fromEntries(providers.order.map((id) => [id, stampsOf(of[id])])));
  // The settings noted are those this device really gets, with the merged times. A start choice it
  // can't follow is noted as null, so observeSettings sees no change and gives it no new stamp.
  return {
    providers,
    secrets,
    reload,
    removed: local.providers.order.filter((id) => !providers.providers[id]),
    lists,
    vod,
    folded: merged.folded,
    meta: {
      ...meta,
      seeded: true,
      providers: stampsOf(merged.providers),
      providerHashes: hashes,
      settings: {
        ...merged.settings,
        order: ownIds(providers),
        startWith: providers.startWith ?? null,
      },
      favourites: stampsFor(merged.favourites),
      recents: stampsFor(merged.recents),
      positions,
    },
  };
}

/**
 * Providers are compared by reference, which holds because planProviders returns the known
 * snapshot when it changes nothing. A reload needs no check: it comes with a new record, and so
 * with a new snapshot.
 */
export const planIsEmpty = (plan: IptvSyncPlan, local: LocalSyncState): boolean =>
  plan.providers === local.providers &&
  !plan.removed.length &&
  [plan.secrets, plan.lists, plan.vod].every((changes) => !Object.keys(changes).length);

function planProviders(local: LocalSyncState, merged: SyncBlob) {
  const known = local.providers;
  const records = dictionary<IptvProvider>();
  const secrets = dictionary<ProviderSecrets>();
  const reload: string[] = [];
  // The merge leaves only live providers in this order, which is why the cast to a present value
  // holds.
  for (const id of merged.settings.order) {
    const { at, val } = merged.providers[id] as Required<SyncBlob['providers'][string]>;
    const planned = planProvider(id, val, known.providers[id], local.secrets[id] ?? {}, at);
    records[id] = planned.record;
    if (planned.secrets) secrets[id] = planned.secrets;
    if (planned.reload) reload.push(id);
  }
  // Own providers take the merged order; the others keep their places among them.
  const next = merged.settings.order.values();
  // Both this walk and the push below draw on one iterator. Known A,S,B with S shared and merged
  // B,C,A give B,S,C, and the push adds A. A place for which no id is left vanishes.
  const order = known.order.flatMap((id) => {
    const record = known.providers[id];
    const stays = record && (record.sharedBy || isWaiting(record, local, merged));
    if (!stays) return next.next().value ?? [];
    records[id] = record;
    return id;
  });
  order.push(...next);
  const wanted = merged.settings.startWith;
  const planned: ProviderSnapshot = {
    schemaVersion: known.schemaVersion,
    providers: records,
    order,
    startWith: canStartWith(wanted, { providers: records, order }) ? wanted : null,
  };
  // The records can be compared by reference: planProvider hands back the current one when nothing
  // in it differs.
  const isUnchanged =
    order.join() === known.order.join() &&
    planned.startWith === (known.startWith ?? null) &&
    order.every((id) => records[id] === known.providers[id]);
  return { providers: isUnchanged ? known : planned, secrets, reload };
}

/** How one provider is to be: its own record when that stays, and a login when it has another one now. */
export function planProvider(
  id: string,
  { secrets: login, ...value }: SyncedProvider,
  current: IptvProvider | undefined,
  stored: ProviderSecrets,
  changedAt: number,
): { record: IptvProvider; secrets: ProviderSecrets | null; reload: boolean } {
  const { kind, name, server, userAgent, createdAt } = value;
  // The playlist's own guide is stripped before comparing; it isn't synced and would make every
  // such login look different.
  const isSameLogin = isSame(syncedSecrets(stored), login);
  // The name is no part of the source. A rename keeps the channel count and refresh time; a new
  // password, server or user agent resets them to 0 and null and asks for a reload.
  const isSameSource =
    isSameLogin && current?.kind === kind && current.server === server && current.userAgent === userAgent;
  const secrets = isSameLogin ? null : withOwnGuide(login, stored);
  // A provider new to this device has nothing saved that would have to go.
  const reload = !!current && !isSameSource;
  if (isSameSource && current.name === name && current.createdAt === createdAt)
    return { record: current, secrets, reload };
  const kept = isSameSource ? current : null;
  // Taken from the login that will be in place, so that hasGuide fits what is written.
  const { guideUrl, playlistGuideUrl } = secrets ?? stored;
  const record: IptvProvider = {
    id,
    kind,
    name,
    server,
    userAgent,
    createdAt,
    hasGuide: kind === 'xtream' || !!(guideUrl || playlistGuideUrl || kept?.hasGuide),
    updatedAt: current?.updatedAt ?? changedAt,
    refreshedAt: kept?.refreshedAt ?? null,
    channelCount: kept?.channelCount ?? 0,
  };
  return { record, secrets, reload };
}

/** The guide that a playlist names itself is known to this device only. */
const withOwnGuide = (
  login: SyncedProvider['secrets'],
  { playlistUrl, playlistGuideUrl }: ProviderSecrets,
): ProviderSecrets =>
  login.playlistUrl && login.playlistUrl === playlistUrl && playlistGuideUrl
    ? { ...login, playlistGuideUrl }
    : login;

/** Its login is missing here, and the server has none to give: it stays until the user signs in to it again. */
const isWaiting = ({ id, kind }: IptvProvider, local: LocalSyncState, merged: SyncBlob): boolean =>
  !merged.providers[id] && !hasLogin(kind, local.secrets[id] ?? {});

function listsFrom(
  favourites: StampedMap<ChannelSnap> | undefined,
  recents: StampedMap<ChannelSnap> | undefined,
  before: ChannelLists,
): ChannelLists {
  // Filled anew, so copies of channels that are in neither list any more are dropped.
  const snaps = dictionary<ChannelSnap>();
  const keep = (id: string, snap: ChannelSnap | undefined) => {
    // The device's own copy is from its own, newer list.
    const known = before.snaps[id] ?? snap;
    // Without a copy on either side the id still stays in its list.
    if (known) snaps[id] = known;
    return id;
  };
  return {
    schemaVersion: before.schemaVersion,
    favourites: sortedAlive(favourites).map(([id, { val }]) => keep(id, val)),
    recents: sortedAlive(recents).map(([id, { at, val }]) => ({ id: keep(id, val), at })),
    snaps,
  };
}

function vodFrom(merged: StampedMap<VodPosition> | undefined, before: VodLists): VodLists {
  const positions = dictionary<VodPosition>();
  for (const [key, { at, val }] of sortedAlive(merged)) {
    // An entry may come as a bare stamp; then the device's own position is used, and with neither
    // the title is left out.
    const saved = val ?? before.positions[key];
    // The position takes the merged stamp as its time. Were its own later, the next look would
    // stamp it again as a change.
    if (saved) positions[key] = saved.at === at ? saved : { ...saved, at };
  }
  return { ...before, positions };
}

/** Favourite films and series don't travel: those of a twin that goes here would be lost. */
function withFolded(before: VodLists, id: string, local: LocalSyncState, merged: SyncBlob): VodLists {
  // Read from the local state, where the twins' lists still are while the plan is being made.
  const twins = local.providers.order.filter((other) => merged.folded[other] === id);
  const added = twins.flatMap((twin) => local.vod[twin]?.favourites ?? []);
  if (!added.length) return before;
  const isKnown = (one: (typeof added)[number]) =>
    before.favourites.some(({ kind, id: title }) => kind === one.kind && title === one.id);
  // Where both have a title, the provider's own entry stays. The array is a new one, so the sort,
  // newest first, leaves the device's list as it is.
  const favourites = [...before.favourites, ...added.filter((one) => !isKnown(one))];
  return { ...before, favourites: favourites.sort((a, b) => b.at - a.at) };
}
