import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { byAlphabet } from '@/basics/alphabet';
import { groupItem, isPart, onServer } from './lists';
import { activeServer } from './lookups';
import type { DownloadCollection, DownloadRecord } from './records';
import { downloadsState } from './store';
import { itemFor } from './userData';

// What stands on this device of playlists, albums, shows and seasons: whether they were taken as a whole or one by one.
// Every page asks here while the server can't be reached.

type Id = string | null | undefined;

const finished = (wanted: (record: DownloadRecord) => boolean): DownloadRecord[] =>
  Object.values(downloadsState().records)
    .filter((record) => record.state === 'completed' && wanted(record))
    .sort((a, b) => a.sort - b.sort);

const viewer = () => useSessionStore.getState().session?.userId;
const isOwn = ({ userId }: DownloadRecord) => !userId || userId === viewer();
const asSeenNow = (saved: DownloadRecord | DownloadCollection): BaseItemDto => itemFor(saved, viewer());

const seasonOf = ({ item }: DownloadRecord): BaseItemDto => ({
  Id: item.SeasonId ?? undefined,
  Name: item.SeasonName ?? `Season ${item.ParentIndexNumber}`,
  Type: 'Season',
  IndexNumber: item.ParentIndexNumber,
  SeriesId: item.SeriesId,
  SeriesName: item.SeriesName,
  SeriesPrimaryImageTag: item.SeriesPrimaryImageTag,
  ParentBackdropItemId: item.ParentBackdropItemId,
  ParentBackdropImageTags: item.ParentBackdropImageTags,
});

/** What is known of it without the server: itself, or what its members tell of it. */
export function downloadedItem(id: string): BaseItemDto | null {
  const { records, collections } = downloadsState();
  const record = records[id];
  // A book whose folder holds others, too, has the id of its first file.
  const isBook = record?.group.id === id && isPart(record);
  if (record && !isBook) return asSeenNow(record);
  if (collections[id]) return asSeenNow(collections[id]);
  const [member] = finished(({ group }) => group.id === id);
  if (member) return groupItem(member);
  const [episode] = finished(({ item }) => item.SeasonId === id);
  return episode ? seasonOf(episode) : null;
}

/** Of a film that lies in several files, the film itself first. */
export const downloadedFiles = (filmId: string): BaseItemDto[] =>
  finished(({ group }) => group.type === 'Single' && group.id === filmId).map(asSeenNow);

/** What of a container can be played without the server. */
export function downloadedChildren(id: Id): BaseItemDto[] | null {
  if (!id) return null;
  const { records, collections } = downloadsState();
  const members = (collections[id]?.itemIds ?? []).flatMap((itemId) => {
    const record = records[itemId];
    return record?.state === 'completed' ? record : [];
  });
  const taken = new Set(members);
  // What was taken one by one, also after the whole, comes in its place.
  for (const record of finished(({ group, item }) => group.id === id || item.SeasonId === id)) {
    if (taken.has(record)) continue;
    const next = members.findIndex(({ sort }) => sort > record.sort);
    members.splice(next < 0 ? members.length : next, 0, record);
  }
  return members.length ? members.map(asSeenNow) : null;
}

export function downloadedSeasons(seriesId: string): BaseItemDto[] | null {
  const seasons = new Map<Id, BaseItemDto>();
  for (const record of finished(({ item }) => item.SeriesId === seriesId && !!item.SeasonId)) {
    const { SeasonId } = record.item;
    if (!seasons.has(SeasonId)) seasons.set(SeasonId, seasonOf(record));
  }
  return seasons.size ? [...seasons.values()] : null;
}

/** The episodes behind this one that are here, too. */
export function downloadedAfter({ item, sort }: DownloadRecord): BaseItemDto[] {
  if (item.Type !== 'Episode' || !item.SeriesId) return [];
  return finished((it) => it.item.SeriesId === item.SeriesId && it.sort > sort).map(asSeenNow);
}

const byName = (a: BaseItemDto, b: BaseItemDto) => byAlphabet(a.SortName ?? a.Name, b.SortName ?? b.Name);

/** What this user took along of these kinds, from the server in use, by name. */
export function downloadedTitles(types: readonly BaseItemKind[]): BaseItemDto[] {
  const { collections } = downloadsState();
  const server = activeServer();
  const own = finished((it) => it.source.kind === 'jellyfin' && onServer(it, server) && isOwn(it));
  const ids = new Set(own.map(({ itemId }) => itemId));
  const all = [
    ...Object.values(collections)
      .filter(({ itemIds }) => itemIds.some((id) => ids.has(id)))
      .map(asSeenNow),
    ...own.filter((record) => !isPart(record)).map(({ item }) => item),
    ...own.filter(({ group }) => group.type !== 'Single').map(groupItem),
  ];
  const titles = new Map<Id, BaseItemDto>();
  for (const item of all)
    if (types.some((type) => type === item.Type) && !titles.has(item.Id)) titles.set(item.Id, item);
  return [...titles.values()].sort(byName);
}
