import {
  type ChannelLists,
  type ChannelSnap,
  dictionary,
  type IptvChannel,
  LISTS_SCHEMA_VERSION,
} from './records';

// Favourites, recently watched channels and the groups of one provider. What changes nothing gives the same record back.

export const FAVOURITES_GROUP = 'fav';
export const RECENTS_GROUP = 'recent';
export const ALL_GROUP = 'all';
const groupKey = (name: string): string => `g:${name}`;

export const MAX_FAVOURITES = 2000;
export const MAX_RECENTS = 30;

export type ChannelGroup = { key: string; label: string; count: number };

export function snapOf({
  id,
  name,
  group,
  logo,
  number,
  epgId,
  streamId,
}: IptvChannel | ChannelSnap): ChannelSnap {
  return {
    id,
    name,
    group,
    ...(logo && { logo }),
    ...(number !== undefined && { number }),
    ...(epgId && { epgId }),
    ...(streamId !== undefined && { streamId }),
  };
}

/** Only favourites and recents keep a copy of their channel. */
function withPrunedSnaps(
  favourites: ChannelLists['favourites'],
  recents: ChannelLists['recents'],
  snaps: ChannelLists['snaps'],
): ChannelLists {
  const kept = dictionary<ChannelSnap>();
  for (const id of [...favourites, ...recents.map((recent) => recent.id)]) {
    const snap = snaps[id];
    if (snap) kept[id] = snap;
  }
  return { schemaVersion: LISTS_SCHEMA_VERSION, favourites, recents, snaps: kept };
}

const withSnap = (snaps: ChannelLists['snaps'], id: string, snap: ChannelSnap | null | undefined) =>
  snap ? dictionary(snaps, { [id]: snap }) : snaps;

export const isFavourite = ({ favourites }: ChannelLists, id: string): boolean => favourites.includes(id);

export function toggleFavourite(lists: ChannelLists, id: string, snap?: ChannelSnap | null): ChannelLists {
  const { favourites, recents, snaps } = lists;
  return isFavourite(lists, id)
    ? withPrunedSnaps(
        favourites.filter((other) => other !== id),
        recents,
        snaps,
      )
    : withPrunedSnaps([id, ...favourites].slice(0, MAX_FAVOURITES), recents, withSnap(snaps, id, snap));
}

export function addRecent(
  { favourites, recents, snaps }: ChannelLists,
  id: string,
  at: number,
  snap?: ChannelSnap | null,
): ChannelLists {
  const others = recents.filter((recent) => recent.id !== id);
  // On a device whose clock is behind, too, the last one watched is the newest.
  const watchedAt = Math.max(at, (recents[0]?.at ?? 0) + 1);
  return withPrunedSnaps(
    favourites,
    [{ id, at: watchedAt }, ...others].slice(0, MAX_RECENTS),
    withSnap(snaps, id, snap),
  );
}

const isSameSnap = (a: ChannelSnap, b: ChannelSnap) =>
  a.name === b.name &&
  a.group === b.group &&
  a.logo === b.logo &&
  a.number === b.number &&
  a.epgId === b.epgId &&
  a.streamId === b.streamId;

/** Brings the copies up to date with a new list. */
export function withSnaps(lists: ChannelLists, channels: readonly IptvChannel[]): ChannelLists {
  const { favourites, recents, snaps } = lists;
  const listed = new Set([...favourites, ...recents.map(({ id }) => id)]);
  const fresh = dictionary<ChannelSnap>();
  for (const id of listed) {
    const channel = channelById(channels, id);
    if (!channel) continue;
    const snap = snapOf(channel);
    const known = snaps[id];
    if (!known || !isSameSnap(known, snap)) fresh[id] = snap;
  }
  const isChanged = Object.keys(fresh).length > 0 || Object.keys(snaps).some((id) => !listed.has(id));
  return isChanged ? withPrunedSnaps(favourites, recents, dictionary(snaps, fresh)) : lists;
}

type Tables = { byId: Map<string, IptvChannel>; groups: Map<string, IptvChannel[]> };
const tables = new WeakMap<readonly IptvChannel[], Tables>();

function addToTables({ byId, groups }: Tables, channels: readonly IptvChannel[]): void {
  for (const channel of channels) {
    byId.set(channel.id, channel);
    const group = groups.get(channel.group);
    if (group) group.push(channel);
    else groups.set(channel.group, [channel]);
  }
}

/** Goes through a list once, however often it is asked. */
function tablesOf(channels: readonly IptvChannel[]): Tables {
  const known = tables.get(channels);
  if (known) return known;
  const made: Tables = { byId: new Map(), groups: new Map() };
  addToTables(made, channels);
  tables.set(channels, made);
  return made;
}

const TABLE_STEP = 2000;

/** Before a long list shows: a screen that draws it would have to go through all of it at once. */
export async function prepareTables(
  channels: readonly IptvChannel[],
  pause: () => Promise<unknown>,
): Promise<void> {
  const made: Tables = { byId: new Map(), groups: new Map() };
  for (let at = 0; at < channels.length; at += TABLE_STEP) {
    addToTables(made, channels.slice(at, at + TABLE_STEP));
    await pause();
  }
  tables.set(channels, made);
}

export const channelById = (channels: readonly IptvChannel[], id: string): IptvChannel | undefined =>
  tablesOf(channels).byId.get(id);

// Groups

/** `awaited`: how many channels there will be, while some are still being read. Their groups come with the last. */
export function buildGroups(
  channels: readonly IptvChannel[],
  lists: ChannelLists,
  awaited: number | null = null,
): ChannelGroup[] {
  const isWhole = awaited === null;
  return [
    {
      key: FAVOURITES_GROUP,
      label: 'Favourites',
      count: channelsInGroup(channels, lists, FAVOURITES_GROUP, isWhole).length,
    },
    {
      key: RECENTS_GROUP,
      label: 'Recently watched',
      count: channelsInGroup(channels, lists, RECENTS_GROUP, isWhole).length,
    },
    { key: ALL_GROUP, label: 'All channels', count: awaited ?? channels.length },
    ...Array.from(isWhole ? tablesOf(channels).groups : [], ([name, { length }]) => ({
      key: groupKey(name),
      label: name || 'Other',
      count: length,
    })),
  ];
}

const NONE: readonly IptvChannel[] = [];

/** Favourites and recents that a list lacks are left out, unless more of it is to come. */
export function channelsInGroup(
  channels: readonly IptvChannel[],
  { favourites, recents, snaps }: ChannelLists,
  key: string,
  isWhole = true,
): readonly IptvChannel[] {
  const find = (id: string) => channelById(channels, id) ?? (isWhole ? undefined : snaps[id]) ?? [];
  if (key === ALL_GROUP) return channels;
  if (key === FAVOURITES_GROUP) return favourites.flatMap(find);
  if (key === RECENTS_GROUP) return recents.flatMap(({ id }) => find(id));
  return tablesOf(channels).groups.get(key.replace(/^g:/, '')) ?? NONE;
}
