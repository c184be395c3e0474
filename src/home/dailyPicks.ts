import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useEffect, useState } from 'react';
import { fnv1a } from '@/basics/fnv1a';
import { onAppState } from '@/platform/appState';
import { shuffled } from '@/playback/shuffled';
import { genreSize, isNamed } from './genres';

// Picks that change from day to day: the same on all devices of a user, as long as the server answers the same.

export function dayKey(date: Date): string {
  const two = (n: number) => String(n).padStart(2, '0');
  return `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`;
}

export const daySeed = (day: string, userId: string): string => `${day}:${userId}`;

/** Today. It moves on when the app comes back, never under the eyes of the user. */
export function useDay(): string {
  const [day, setDay] = useState(() => dayKey(new Date()));
  useEffect(() => onAppState((state) => state === 'active' && setDay(dayKey(new Date()))), []);
  return day;
}

// Chance that can be repeated

/** Mulberry32: numbers from 0 to below 1. */
export function seededRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

export const seededShuffle = <T>(list: readonly T[], seed: string): T[] =>
  shuffled(list, seededRandom(fnv1a(seed)));

// Short on time

const TICKS_PER_MINUTE = 600_000_000;
const SHORT_MIN_MINUTES = 10;
const SHORT_MAX_MINUTES = 100;
/** Films that the server is asked for, and those that show. */
export const SHORT_POOL_SIZE = 100;
const SHORT_ROW_SIZE = 20;

export function isShortPick({ Id, RunTimeTicks, UserData }: BaseItemDto): boolean {
  const minutes = (RunTimeTicks ?? 0) / TICKS_PER_MINUTE;
  const isNew = !UserData?.Played && !UserData?.PlaybackPositionTicks;
  return !!Id && isNew && minutes >= SHORT_MIN_MINUTES && minutes <= SHORT_MAX_MINUTES;
}

export const shortOnTime = (pool: readonly BaseItemDto[] | undefined, seed: string): BaseItemDto[] =>
  seededShuffle((pool ?? []).filter(isShortPick), seed).slice(0, SHORT_ROW_SIZE);

// Genre of the day

export const MIN_GENRE_ITEMS = 4;
/** How many genres are tried where the server doesn't tell their sizes. */
const GENRES_TRIED = 5;
/** Titles that the server is asked for, and those that show. */
export const GENRE_POOL_SIZE = 40;
const GENRE_ROW_SIZE = 20;

/** The pick, then those to take in its stead. Sorted by id first: the server's order mustn't change the pick. */
export function pickDailyGenres(genres: readonly BaseItemDto[] | undefined, seed: string): BaseItemDto[] {
  const fit = (genres ?? []).filter((genre) => isNamed(genre) && genreSize(genre) >= MIN_GENRE_ITEMS);
  const byId = fit.sort((a, b) => ((a.Id ?? '') < (b.Id ?? '') ? -1 : 1));
  const first = fnv1a(seed) % byId.length;
  return [...byId.slice(first), ...byId.slice(0, first)].slice(0, GENRES_TRIED);
}

export const spotlightTitle = ({ Name }: BaseItemDto): string => `Genre of the day: ${Name?.trim() ?? ''}`;

/** What wasn't seen yet comes first. */
export function spotlightItems(
  items: readonly BaseItemDto[] | undefined,
  size = GENRE_ROW_SIZE,
): BaseItemDto[] {
  const known = (items ?? []).filter(({ Id }) => !!Id);
  const isPlayed = ({ UserData }: BaseItemDto) => !!UserData?.Played;
  return [...known.filter((it) => !isPlayed(it)), ...known.filter(isPlayed)].slice(0, size);
}
