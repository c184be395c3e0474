import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { groupItem, isPart } from './lists';
import { type DownloadCollections, type DownloadRecords, isExtensionRecord } from './records';

/** As people type it: without accents and marks. */
const plain = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\p{M}'’]/gu, '')
    .replace(/[^\p{L}\p{N}\n]+/gu, ' ');

/** What is found by a text: all texts in one, where a letter typed is looked up at once. */
type SearchIndex = { collections: DownloadCollections; text: string; items: BaseItemDto[]; ends: number[] };
const searchIndexes = new WeakMap<DownloadRecords, SearchIndex>();

function searchIndexOf(records: DownloadRecords, collections: DownloadCollections): SearchIndex {
  const known = searchIndexes.get(records);
  if (known?.collections === collections) return known;
  const texts: string[] = [];
  const items: BaseItemDto[] = [];
  const ends: number[] = [];
  let end = 0;
  const add = (item: BaseItemDto, ...names: (string | null | undefined)[]) => {
    const text = plain([item.Name, ...names, ''].join('\n'));
    end += text.length;
    texts.push(text);
    items.push(item);
    ends.push(end);
  };
  const groups = new Map<string, BaseItemDto>();
  for (const record of Object.values(records)) {
    const { item, group, state } = record;
    if (state !== 'completed' || isExtensionRecord(record)) continue;
    if (!isPart(record)) add(item, item.Album, item.AlbumArtist, item.SeriesName, ...(item.Artists ?? []));
    if (group.type !== 'Single') groups.set(group.id, groupItem(record));
  }
  for (const { id, item, itemIds } of Object.values(collections))
    if (itemIds.some((it) => records[it]?.state === 'completed')) groups.set(id, item);
  for (const item of groups.values()) add(item, item.AlbumArtist);
  const index = { collections, text: texts.join(''), items, ends };
  searchIndexes.set(records, index);
  return index;
}

/** The offline search, over the downloads of every server: titles, and the shows, albums and playlists that hold them. */
export function searchDownloads(
  records: DownloadRecords,
  query: string,
  collections: DownloadCollections = {},
): BaseItemDto[] {
  const wanted = plain(query).trim();
  if (wanted.length < 2) return [];
  const { text, items, ends } = searchIndexOf(records, collections);
  const found: BaseItemDto[] = [];
  let place = 0;
  for (let at = text.indexOf(wanted); at >= 0; at = text.indexOf(wanted, ends[place - 1])) {
    while ((ends[place] ?? at + 1) <= at) place += 1;
    const item = items[place];
    if (item) found.push(item);
    place += 1;
  }
  return found;
}
