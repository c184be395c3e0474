import { isNum, isObject } from '@/basics/guards';
import { dictionary } from '../records';
import {
  VOD_LISTS_SCHEMA_VERSION,
  type VodEpisode,
  type VodFavourite,
  type VodKind,
  type VodLists,
  type VodPosition,
  type VodSeason,
} from './records';

// Favourite films and series, and where to go on. What changes nothing gives the same lists back.

const MIN_RESUME_SECONDS = 30;
const FINISHED_FRACTION = 0.92;
const FINISHED_REMAINING_SECONDS = 120;
/** Shorter titles are finished by their fraction only. */
const LONG_SECONDS = 480;
export const MAX_POSITIONS = 500;
const MAX_VOD_FAVOURITES = 2000;

export const EMPTY_VOD_LISTS: VodLists = {
  schemaVersion: VOD_LISTS_SCHEMA_VERSION,
  favourites: [],
  positions: dictionary(),
};

// Favourites

export const isVodFavourite = ({ favourites }: VodLists, kind: VodKind, id: string): boolean =>
  favourites.some((one) => one.kind === kind && one.id === id);

export function toggleVodFavourite(
  lists: VodLists,
  { kind, id, name, poster }: Omit<VodFavourite, 'at'>,
  at: number,
): VodLists {
  const others = lists.favourites.filter((one) => one.kind !== kind || one.id !== id);
  const fresh = { kind, id, name, ...(poster && { poster }), at };
  const favourites =
    others.length < lists.favourites.length ? others : [fresh, ...others].slice(0, MAX_VOD_FAVOURITES);
  return { ...lists, favourites };
}

export const favouritesOf = ({ favourites }: VodLists, kind: VodKind): VodFavourite[] =>
  favourites.filter((one) => one.kind === kind);

// Positions

export const positionKey = (kind: VodPosition['kind'], id: string): string => `${kind}:${id}`;

export const positionOf = ({ positions }: VodLists, kind: VodPosition['kind'], id: string) =>
  positions[positionKey(kind, id)] ?? null;

export const isFinished = (position: number, duration: number): boolean =>
  duration > 0 &&
  (position >= duration * FINISHED_FRACTION ||
    (duration > LONG_SECONDS && duration - position <= FINISHED_REMAINING_SECONDS));

export function withPosition(
  lists: VodLists,
  entry: Omit<VodPosition, 'finished' | 'at'>,
  at: number,
  ended = false,
): VodLists {
  const key = positionKey(entry.kind, entry.id);
  const old = lists.positions[key];
  const finished = ended || isFinished(entry.position, entry.duration);
  if (!finished && entry.position < MIN_RESUME_SECONDS)
    // Begun anew: the point to resume from goes, that it was watched stays.
    return old && !old.finished ? withoutPosition(lists, key) : lists;
  const position = finished ? 0 : entry.position;
  if (old?.finished === finished && Math.abs(old.position - position) < 1 && old.duration === entry.duration)
    return lists;
  // A device whose clock is behind must not lose to what others saved before.
  const latest = Object.values(lists.positions).reduce((newest, saved) => Math.max(newest, saved.at), 0);
  const saved = { ...entry, position, finished, at: Math.max(at, latest + 1) };
  const positions = dictionary(lists.positions, { [key]: saved });
  const all = Object.entries(positions);
  if (all.length <= MAX_POSITIONS) return { ...lists, positions };
  const kept = all.sort(([, a], [, b]) => b.at - a.at).slice(0, MAX_POSITIONS);
  return { ...lists, positions: dictionary(Object.fromEntries(kept)) };
}

export function withoutPosition(lists: VodLists, key: string): VodLists {
  if (!lists.positions[key]) return lists;
  const positions = dictionary(lists.positions);
  delete positions[key];
  return { ...lists, positions };
}

/** In seconds. */
export function resumeAt(lists: VodLists, kind: VodPosition['kind'], id: string): number {
  const saved = positionOf(lists, kind, id);
  return saved && !saved.finished ? saved.position : 0;
}

export const playedFractionOf = (saved: VodPosition | null): number | null =>
  saved && !saved.finished && saved.duration > 0
    ? Math.min(1, Math.max(0, saved.position / saved.duration))
    : null;

/** What was begun, latest first, and of each series its latest episode. */
export function continueWatching(
  { positions }: VodLists,
  kind?: VodPosition['kind'] | null,
  limit = 20,
): VodPosition[] {
  const series = new Set<string>();
  const isFirst = ({ seriesId }: VodPosition) => !seriesId || (!series.has(seriesId) && series.add(seriesId));
  return Object.values(positions)
    .filter((saved) => !saved.finished && (!kind || saved.kind === kind))
    .sort((a, b) => b.at - a.at)
    .filter(isFirst)
    .slice(0, limit);
}

// The play button of a series

export const playOrder = (seasons: readonly VodSeason[]): VodEpisode[] =>
  seasons.flatMap(({ episodes }) => episodes);

export const episodeCode = ({ season, number }: Pick<VodEpisode, 'season' | 'number'>): string =>
  `S${season} E${number}`;

export function seriesTarget(
  seasons: readonly VodSeason[],
  lists: VodLists,
): { episode: VodEpisode; start: number; label: string } | null {
  const episodes = playOrder(seasons);
  let last = -1;
  let latest = Number.NEGATIVE_INFINITY;
  episodes.forEach(({ id }, at) => {
    const saved = positionOf(lists, 'episode', id);
    if (!saved || saved.at <= latest) return;
    last = at;
    latest = saved.at;
  });
  const watched = episodes[last];
  const saved = watched && positionOf(lists, 'episode', watched.id);
  if (watched && saved && !saved.finished)
    return { episode: watched, start: saved.position, label: `Resume ${episodeCode(watched)}` };
  const [first] = episodes;
  const next = episodes[last + 1];
  const episode = next ?? first;
  return episode
    ? {
        episode,
        start: next ? resumeAt(lists, 'episode', next.id) : 0,
        label: `Play ${episodeCode(episode)}`,
      }
    : null;
}

// Reading stored lists

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null);
const numberOf = (value: unknown) => (isNum(value) ? value : 0);

function favouriteFrom(stored: unknown): VodFavourite[] {
  if (!isObject(stored) || (stored.kind !== 'film' && stored.kind !== 'series')) return [];
  const id = textOf(stored.id);
  const name = textOf(stored.name);
  const poster = textOf(stored.poster);
  return id && name
    ? [{ kind: stored.kind, id, name, ...(poster && { poster }), at: numberOf(stored.at) }]
    : [];
}

export function positionFrom(stored: unknown): VodPosition[] {
  if (!isObject(stored) || (stored.kind !== 'film' && stored.kind !== 'episode')) return [];
  const id = textOf(stored.id);
  if (!id || !isNum(stored.position)) return [];
  const saved: VodPosition = {
    kind: stored.kind,
    id,
    position: Math.max(0, stored.position),
    duration: Math.max(0, numberOf(stored.duration)),
    title: textOf(stored.title) ?? '',
    finished: stored.finished === true,
    at: numberOf(stored.at),
  };
  for (const field of ['seriesId', 'poster', 'seriesName', 'ext'] as const) {
    const text = textOf(stored[field]);
    if (text) saved[field] = text;
  }
  for (const field of ['season', 'episode'] as const) {
    const number = stored[field];
    if (isNum(number)) saved[field] = number;
  }
  return [saved];
}

export function migrateVodLists(stored: unknown): VodLists {
  if (!isObject(stored)) return EMPTY_VOD_LISTS;
  const favourites = new Map<string, VodFavourite>();
  for (const one of Array.isArray(stored.favourites) ? stored.favourites.flatMap(favouriteFrom) : [])
    if (!favourites.has(`${one.kind}:${one.id}`)) favourites.set(`${one.kind}:${one.id}`, one);
  const positions = dictionary<VodPosition>();
  for (const saved of isObject(stored.positions) ? Object.values(stored.positions).flatMap(positionFrom) : [])
    positions[positionKey(saved.kind, saved.id)] = saved;
  return { schemaVersion: VOD_LISTS_SCHEMA_VERSION, favourites: [...favourites.values()], positions };
}
