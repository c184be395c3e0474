import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import {
  type DownloadCollections,
  type DownloadGroup,
  type DownloadRecord,
  type DownloadRecords,
  isExtensionRecord,
} from './records';

/** The finished downloads of a show or an album, or a single one. */
export type DownloadedGroup = {
  id: string;
  name: string;
  type: DownloadGroup['type'];
  item: BaseItemDto;
  records: DownloadRecord[];
  bytes: number;
};
export type ServerSection = {
  serverId: string;
  /** The server signed in to. */
  active: boolean;
  groups: (DownloadedGroup & { serverId: string })[];
  /** Records in all groups. */
  count: number;
  bytes: number;
};
export type ExtensionSection = { extId: string; records: DownloadRecord[]; count: number; bytes: number };

export type DownloadLists = {
  /** Unfinished ones, in the queue's order. */
  inProgress: DownloadRecord[];
  activeCount: number;
  /** Everything on this device, whoever it belongs to. */
  appBytes: number;
  /** Of the server signed in to. */
  groups: DownloadedGroup[];
  sections: ServerSection[];
  extensions: ExtensionSection[];
};

type ServerId = string | null | undefined;

/** What names no server belongs to any. */
export const onServer = (holder: { serverId: string }, serverId: ServerId): boolean =>
  !serverId || !holder.serverId || holder.serverId === serverId;

function only<T>(all: Readonly<Record<string, T>>, wanted: (it: T) => boolean): Record<string, T> {
  return Object.fromEntries(Object.entries(all).filter(([, it]) => wanted(it)));
}

export const forServer = <T extends { serverId: string }>(
  all: Readonly<Record<string, T>>,
  serverId: ServerId,
): Readonly<Record<string, T>> => (serverId ? only(all, (it) => onServer(it, serverId)) : all);

export const jellyfinOnly = (records: DownloadRecords): DownloadRecords =>
  only(records, (record) => !isExtensionRecord(record));

/** Extension media are the account's that asked for them. */
export const isOwnedBy = ({ source }: DownloadRecord, account: string | null | undefined) =>
  source.kind === 'extension' && source.account === account;

/** Extension media are seen by their own account only. */
export const visibleTo = (records: DownloadRecords, account: string | null | undefined): DownloadRecords =>
  only(records, (record) => !isExtensionRecord(record) || isOwnedBy(record, account));

const newest = (records: readonly DownloadRecord[]) =>
  records.reduce((latest, { completedAt }) => Math.max(latest, completedAt ?? 0), 0);
const bytesOf = (all: readonly { bytes: number }[]) => all.reduce((sum, { bytes }) => sum + bytes, 0);
const sizeOf = (records: readonly DownloadRecord[]) =>
  records.reduce((sum, { bytesDone }) => sum + bytesDone, 0);

/** One of the files of a book or a film, which are one thing whatever files they have. */
export const isPart = ({ itemId, item, group }: DownloadRecord): boolean =>
  group.type === 'Single' ? group.id !== itemId : item.Type === 'AudioBook';

/** Stands for a show or an album that wasn't downloaded as a whole. */
export function groupItem({ group, item }: DownloadRecord): BaseItemDto {
  const { id: Id, name: Name, type: Type } = group;
  if (Type === 'Single') return item;
  const primary = Type === 'Series' ? item.SeriesPrimaryImageTag : item.AlbumPrimaryImageTag;
  return {
    Id,
    Name,
    Type,
    ...(Type === 'MusicAlbum' && { AlbumArtist: item.AlbumArtist }),
    ...(item.Type === 'AudioBook' && { Type: item.Type, IsFolder: true }),
    ...(primary && { ImageTags: { Primary: primary } }),
  };
}

const ACTIVE: readonly string[] = ['downloading', 'queued', 'preparing'];

export function queueOf(records: DownloadRecords): Pick<DownloadLists, 'inProgress' | 'activeCount'> {
  const inProgress = Object.values(records)
    .filter(({ state }) => state !== 'completed')
    .sort((a, b) => a.order - b.order);
  return { inProgress, activeCount: inProgress.filter(({ state }) => ACTIVE.includes(state)).length };
}

/** The finished ones, the latest group first. */
export function groupsOf(records: DownloadRecords, collections: DownloadCollections): DownloadedGroup[] {
  const members = new Map<string, DownloadRecord[]>();
  for (const record of Object.values(records)) {
    if (record.state !== 'completed') continue;
    const known = members.get(record.group.id);
    if (known) known.push(record);
    else members.set(record.group.id, [record]);
  }
  const groups = [...members.values()].flatMap((all) => {
    const [first] = all;
    if (!first) return [];
    const { id, name, type } = first.group;
    const collection = collections[id];
    const group: DownloadedGroup = {
      id,
      type,
      name: collection?.name ?? name,
      item: collection?.item ?? groupItem(first),
      records: all.sort((a, b) => a.sort - b.sort),
      bytes: sizeOf(all),
    };
    return [{ group, at: newest(all) }];
  });
  return groups.sort((a, b) => b.at - a.at).map(({ group }) => group);
}

export function buildServerSections(
  records: DownloadRecords,
  collections: DownloadCollections,
  activeServer: ServerId,
): ServerSection[] {
  const keys = new Set<string>();
  for (const record of Object.values(records))
    if (record.state === 'completed')
      keys.add(activeServer && onServer(record, activeServer) ? activeServer : record.serverId);
  const sections = [...keys].map((serverId): ServerSection => {
    const active = !!activeServer && serverId === activeServer;
    const isHere = (it: { serverId: string }) => (active ? onServer(it, serverId) : it.serverId === serverId);
    const groups = groupsOf(only(records, isHere), only(collections, isHere)).map((group) => ({
      ...group,
      serverId,
    }));
    const count = groups.reduce((sum, group) => sum + group.records.length, 0);
    return { serverId, active, groups, count, bytes: bytesOf(groups) };
  });
  return sections.sort((a, b) => Number(b.active) - Number(a.active) || b.bytes - a.bytes);
}

const latestFirst = (a: DownloadRecord, b: DownloadRecord) => (b.completedAt ?? 0) - (a.completedAt ?? 0);

export const buildDownloadedSongs = (records: DownloadRecords, activeServer: ServerId): DownloadRecord[] =>
  Object.values(records)
    .filter(
      (record) =>
        record.state === 'completed' &&
        record.kind === 'audio' &&
        record.item.Type === 'Audio' &&
        !isExtensionRecord(record) &&
        onServer(record, activeServer),
    )
    .sort((a, b) => latestFirst(a, b) || a.sort - b.sort);

export function buildExtensionSections(
  records: DownloadRecords,
  account: string | null | undefined,
): ExtensionSection[] {
  if (!account) return [];
  const sections = new Map<string, DownloadRecord[]>();
  for (const record of Object.values(records)) {
    if (record.state !== 'completed' || record.source.kind !== 'extension' || !isOwnedBy(record, account))
      continue;
    const { extId } = record.source;
    sections.set(extId, [...(sections.get(extId) ?? []), record]);
  }
  return [...sections]
    .map(([extId, all]) => ({
      extId,
      records: all.sort(latestFirst),
      count: all.length,
      bytes: sizeOf(all),
    }))
    .sort((a, b) => newest(b.records) - newest(a.records));
}
