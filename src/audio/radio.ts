import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type AudioQueue, currentEntry, upcomingEntries } from './queue';

// Which songs go on when the queue runs out: what to ask the server with, and what of its answer to take.

/** With so few songs left, more are wanted. */
const RADIO_LOW_WATER = 2;
export const RADIO_BATCH = 10;
const RADIO_HISTORY = 200;
const RADIO_PLUGIN_SEEDS = 3;

export type RadioConditions = { enabled: boolean; longForm: boolean; together: boolean };

export const radioWanted = (queue: AudioQueue, { enabled, longForm, together }: RadioConditions): boolean =>
  enabled &&
  !longForm &&
  !together &&
  queue.index >= 0 &&
  queue.repeat === 'off' &&
  upcomingEntries(queue).length <= RADIO_LOW_WATER;

const distinct = <T extends BaseItemDto>(items: (T | null | undefined)[]): T[] => [
  ...new Map(items.flatMap((item) => (item?.Id ? [[item.Id, item]] : []))).values(),
];

/** In the order to try: the last song, the one that plays, the last one's artist. */
export function radioSeeds(queue: AudioQueue, usable: (item: BaseItemDto) => boolean): BaseItemDto[] {
  const last = queue.entries.findLast(({ item }) => usable(item))?.item;
  const current = currentEntry(queue)?.item;
  const artist = last?.AlbumArtists?.find(({ Id }) => Id);
  return distinct([
    last,
    current && usable(current) ? current : null,
    artist && { Id: artist.Id, Type: 'MusicArtist' },
  ]);
}

/** Ids for the server plugin's own radio, the newest song first. */
export const radioPluginSeeds = (queue: AudioQueue, count = RADIO_PLUGIN_SEEDS): string[] =>
  distinct(queue.entries.map(({ item }) => item).reverse())
    .slice(0, count)
    .map(({ Id }) => Id);

/** Songs that are neither in the queue nor were heard of late. */
export function pickRadio<T extends BaseItemDto>(
  candidates: T[],
  { entries }: AudioQueue,
  recent: string[],
  limit = RADIO_BATCH,
): T[] {
  const known = new Set([...recent, ...entries.map(({ item }) => item.Id)]);
  const songs = candidates.filter(({ MediaType, Type }) => MediaType === 'Audio' || Type === 'Audio');
  return distinct(songs)
    .filter(({ Id = '' }) => !known.has(Id))
    .slice(0, limit);
}

/** The newest first. */
export const rememberPlayed = (recent: string[], id: string): string[] =>
  [id, ...recent.filter((it) => it !== id)].slice(0, RADIO_HISTORY);
