import type { Item, User } from './model';
import { plain } from './names';
import type { Query } from './request';
import { refuse } from './request';
import type { ServerState } from './state';

type Key = string | number | undefined;
type Field = { name: string; descending: boolean };

/** Sort fields that are the same for everybody, so that their lists can be kept. */
const SHARED: Record<string, (item: Item, state: ServerState) => Key> = {
  sortname: (item) => item.sortName,
  name: (item) => plain(item.name),
  premieredate: (item) => item.premiere ?? (item.year === undefined ? undefined : Date.UTC(item.year, 0, 1)),
  datecreated: (item) => item.added,
  datelastcontentadded: (item, state) =>
    item.folder
      ? Math.max(item.added, ...state.library.playable(item).map((leaf) => leaf.added))
      : item.added,
  communityrating: (item) => item.score,
  criticrating: (item) => item.criticScore,
  officialrating: (item) => item.rated,
  runtime: (item) => item.runTicks,
  productionyear: (item) => item.year,
  indexnumber: (item) => item.index,
  parentindexnumber: (item) => item.parentIndex,
  album: (item, state) => plain(state.library.get(item.albumId)?.name ?? item.album ?? ''),
  artist: (item) => plain(item.artists?.[0] ?? ''),
  albumartist: (item) => plain(item.albumArtist ?? ''),
  seriessortname: (item, state) => state.library.get(item.seriesId)?.sortName,
  isfolder: (item) => (item.folder ? 0 : 1),
};

const OWN: Record<string, (item: Item, state: ServerState, user: User) => Key> = {
  dateplayed: (item, state, user) => state.userData.of(user.id, item.id).lastPlayed,
  playcount: (item, state, user) => state.userData.of(user.id, item.id).playCount,
  isfavoriteorliked: (item, state, user) => (state.userData.of(user.id, item.id).favorite ? 0 : 1),
  isplayed: (item, state, user) => (state.userData.of(user.id, item.id).played ? 0 : 1),
  isunplayed: (item, state, user) => (state.userData.of(user.id, item.id).played ? 1 : 0),
  seriesdateplayed: (item, state, user) =>
    state.library.playable(item).reduce<number | undefined>((last, episode) => {
      const played = state.userData.of(user.id, episode.id).lastPlayed;
      return played !== undefined && (last === undefined || played > last) ? played : last;
    }, undefined),
};

/** The asked order. One `sortOrder` rules every field that has none of its own. */
export const orderOf = (query: Query): Field[] => {
  const names = query
    .list('sortBy')
    .map((name) => name.toLowerCase())
    .filter((name) => name in SHARED || name in OWN || name === 'random');
  const orders = query.list('sortOrder').map((order) => /^desc/i.test(order));
  if (orders.length > names.length && names.length) refuse(500);
  return names.map((name, at) => ({ name, descending: orders[at] ?? orders[0] ?? false }));
};

/** Whether the order is the same for every user and at every time. */
export const isShared = (fields: readonly Field[]) => fields.every((field) => field.name in SHARED);

export const ordered = (
  items: readonly Item[],
  fields: readonly Field[],
  state: ServerState,
  user: User,
): Item[] => {
  if (fields[0]?.name === 'random') return shuffled(items);
  const usable = fields.filter((field) => field.name !== 'random');
  const rows = items.map((item) => ({
    item,
    keys: usable.map((field) => SHARED[field.name]?.(item, state) ?? OWN[field.name]?.(item, state, user)),
  }));
  rows.sort((a, b) => {
    for (let at = 0; at < usable.length; at++) {
      const way = compare(a.keys[at], b.keys[at]);
      if (way) return usable[at]?.descending ? -way : way;
    }
    return 0;
  });
  return rows.map((row) => row.item);
};

/** Missing values stand first, and so last in a descending list. */
const compare = (a: Key, b: Key) =>
  a === b ? 0 : a === undefined ? -1 : b === undefined ? 1 : a < b ? -1 : 1;

export const shuffled = <T>(items: readonly T[]): T[] => {
  const list = [...items];
  for (let at = list.length - 1; at > 0; at--) {
    const other = Math.floor(Math.random() * (at + 1));
    [list[at], list[other]] = [list[other] as T, list[at] as T];
  }
  return list;
};
