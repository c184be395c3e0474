import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { AccountScope } from '@/accounts/book';
import { wait } from '@/basics/wait';
import type { DownloadCollection, DownloadRecord } from '@/downloads/records';
import { keyOf, type PlayedProgressEntry } from '@/outbox/rules';

// A server that was set up anew has new ids: downloads find their items again by what is known of them.

/** A key that two items share leads to neither. */
type Keys = Map<string, string | null>;
export type RelinkIndex = { provider: Keys; path: Keys; name: Keys; items: Map<string, BaseItemDto> };
type Level = 'provider' | 'path' | 'name';

const RELINK_PROVIDERS = ['tmdb', 'imdb', 'tvdb', 'musicbrainztrack', 'musicbrainzrecording'];

const SLICE_MS = 8;

const plain = (text: string | null | undefined) => text?.trim().toLowerCase() ?? '';

const providerKeys = ({ Type, ProviderIds }: BaseItemDto): string[] =>
  Object.entries(ProviderIds ?? {}).flatMap(([name, id]) =>
    id && RELINK_PROVIDERS.includes(name.toLowerCase()) ? `${Type}|${name.toLowerCase()}|${plain(id)}` : [],
  );

const pathKeys = ({ Type, Path }: BaseItemDto): string[] => (Path ? [`${Type}|${Path.trim()}`] : []);

function nameKeys(item: BaseItemDto): string[] {
  const { Type, Name, ProductionYear, SeriesName, ParentIndexNumber, IndexNumber, Album } = item;
  if (!Name || !Type) return [];
  const parts = [
    plain(Name),
    ProductionYear,
    plain(SeriesName),
    ParentIndexNumber,
    IndexNumber,
    plain(Album),
  ];
  return [[Type, ...parts].join('|')];
}

/** From the surest to the vaguest. */
const LEVELS: [Level, (item: BaseItemDto) => string[]][] = [
  ['provider', providerKeys],
  ['path', pathKeys],
  ['name', nameKeys],
];

/** A large library takes a while: the app stays usable in between. */
export async function buildIndex(items: readonly BaseItemDto[]): Promise<RelinkIndex> {
  const index: RelinkIndex = { provider: new Map(), path: new Map(), name: new Map(), items: new Map() };
  let sliceEnd = performance.now() + SLICE_MS;
  for (const item of items) {
    const { Id } = item;
    if (!Id) continue;
    index.items.set(Id, item);
    for (const [level, keysOf] of LEVELS) {
      const keys = index[level];
      for (const key of keysOf(item)) keys.set(key, keys.has(key) && keys.get(key) !== Id ? null : Id);
    }
    if (performance.now() < sliceEnd) continue;
    await wait();
    sliceEnd = performance.now() + SLICE_MS;
  }
  return index;
}

export function matchItem(item: BaseItemDto, index: RelinkIndex): { id: string; level: Level } | null {
  for (const [level, keysOf] of LEVELS)
    for (const key of keysOf(item)) {
      const id = index[level].get(key);
      if (id) return { id, level };
    }
  return null;
}

export type Records = Readonly<Record<string, DownloadRecord>>;
export type Collections = Readonly<Record<string, DownloadCollection>>;
export type RelinkResult = {
  records: Records;
  collections: Collections;
  /** Old item id to new one. */
  moved: Map<string, string>;
  /** How many records the old server had. */
  total: number;
};

/** Of a server's downloads, those that its library knows. */
export const isDownloadOf =
  (serverId: string) =>
  (record: DownloadRecord): boolean =>
    record.serverId === serverId && record.source?.kind !== 'extension';

/** Which record goes to which id. No record may take the place of another that stays. */
function planMoves(all: DownloadRecord[], own: DownloadRecord[], index: RelinkIndex): Map<string, string> {
  const moves = new Map<string, string>();
  for (const { itemId, item } of own) {
    const match = matchItem(item, index);
    if (match) moves.set(itemId, match.id);
  }
  for (;;) {
    const taken = new Set(
      all.flatMap(({ itemId }) => ((moves.get(itemId) ?? itemId) === itemId ? itemId : [])),
    );
    const blocked = [...moves].filter(([from, to]) => {
      if (from === to) return false;
      if (taken.has(to)) return true;
      taken.add(to);
      return false;
    });
    if (!blocked.length) return moves;
    for (const [from] of blocked) moves.delete(from);
  }
}

function newGroupId({ group }: DownloadRecord, fresh: BaseItemDto | undefined): string | null | undefined {
  if (group.type === 'Series') return fresh?.SeriesId;
  return group.type === 'MusicAlbum' ? fresh?.AlbumId : fresh?.Id;
}

export function relinkDownloads(
  records: Records,
  collections: Collections,
  index: RelinkIndex,
  oldServerId: string,
  account: AccountScope,
): RelinkResult {
  const all = Object.values(records);
  const own = all.filter(isDownloadOf(oldServerId));
  const moved = planMoves(all, own, index);
  const groups = new Map<string, string>();

  const relinked = all.map((record): DownloadRecord => {
    const id = moved.get(record.itemId);
    if (!id) return record;
    const fresh = index.items.get(id);
    const group = newGroupId(record, fresh);
    if (group) groups.set(record.group.id, group);
    const { item } = record;
    return {
      ...record,
      ...account,
      itemId: id,
      state: record.state === 'downloading' ? 'queued' : record.state,
      item: {
        ...item,
        Id: id,
        ServerId: account.serverId,
        SeriesId: fresh?.SeriesId ?? item.SeriesId,
        SeasonId: fresh?.SeasonId ?? item.SeasonId,
        AlbumId: fresh?.AlbumId ?? item.AlbumId,
        ParentId: fresh?.ParentId ?? item.ParentId,
      },
      group: { ...record.group, id: groups.get(record.group.id) ?? record.group.id },
    };
  });
  return {
    records: Object.fromEntries(relinked.map((record) => [record.itemId, record])),
    collections: relinkCollections(collections, moved, groups, oldServerId, account),
    moved,
    total: own.length,
  };
}

/** A collection of which only a part moved is split. */
function relinkCollections(
  collections: Collections,
  moved: Map<string, string>,
  groups: Map<string, string>,
  oldServerId: string,
  account: AccountScope,
): Collections {
  const result: Record<string, DownloadCollection> = {};
  const put = (collection: DownloadCollection) => {
    const known = result[collection.id];
    result[collection.id] = known
      ? { ...known, itemIds: [...new Set([...known.itemIds, ...collection.itemIds])] }
      : collection;
  };
  for (const collection of Object.values(collections)) {
    if (collection.serverId !== oldServerId) {
      put(collection);
      continue;
    }
    const { id, item, itemIds } = collection;
    const staying = itemIds.filter((itemId) => !moved.has(itemId));
    const moving = itemIds.flatMap((itemId) => moved.get(itemId) ?? []);
    if (staying.length) put({ ...collection, itemIds: staying });
    if (!moving.length) continue;
    const group = groups.get(id);
    put({
      ...collection,
      ...account,
      id: group ?? (staying.length ? `${id}~${account.serverId}` : id),
      itemIds: moving,
      item: { ...item, Id: group ?? item.Id, ServerId: account.serverId },
    });
  }
  return result;
}

/** Moves one user's waiting progress along; of two entries for an item the later one counts. */
export function remapOutbox(
  entries: readonly PlayedProgressEntry[],
  old: AccountScope,
  moved: ReadonlyMap<string, string>,
  account: AccountScope,
): PlayedProgressEntry[] {
  const kept = new Map<string, PlayedProgressEntry>();
  for (const entry of entries) {
    const isTheirs = entry.serverId === old.serverId && entry.userId === old.userId;
    const itemId = isTheirs ? moved.get(entry.itemId) : undefined;
    const next = itemId ? { ...entry, ...account, itemId } : entry;
    const known = kept.get(keyOf(next));
    if (!known || next.at > known.at) kept.set(keyOf(next), next);
  }
  return [...kept.values()];
}
