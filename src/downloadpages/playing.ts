import { isBookOfParts } from '@/api/itemTypes';
import { placeInBook } from '@/audio/places';
import type { DownloadedGroup } from '@/downloads/lists';
import type { PlayRequest } from '@/playback/players';

/** An album goes through its songs from the chosen one on. */
function songsFrom({ item: context, records }: DownloadedGroup, index: number): PlayRequest {
  const list = records.map(({ item }) => item);
  return { item: list[index] ?? context, list, index, context };
}

/** The whole group, from its beginning; a book from where it was left. */
export function groupRequest(group: DownloadedGroup): PlayRequest {
  const [first, ...others] = group.records;
  // A film goes on through its files by itself.
  if (group.type === 'Single' || !first) return { item: first?.item ?? group.item };
  const items = group.records.map(({ item }) => item);
  if (first.kind === 'audio') return songsFrom(group, isBookOfParts(group.item) ? placeInBook(items) : 0);
  return { item: first.item, queue: others.map(({ item }) => item) };
}

export function memberRequest(group: DownloadedGroup, index: number): PlayRequest {
  const record = group.records[index];
  return record?.kind === 'audio' ? songsFrom(group, index) : { item: record?.item ?? group.item };
}
