import { isObject, own, parsed } from '@/basics/guards';
import type { BeatAnalysis } from './beats';

/** What is known of the beginning or the end of a song. All times in seconds of the whole song. */
export type AutomixPiece = {
  from: number;
  to: number;
  bpm: number;
  period: number;
  /** Any beat of the grid. */
  beat: number;
  confidence: number;
  soundStart: number;
  soundEnd: number;
  fadeStart: number;
  quietStart: number;
  fullStart: number;
};

export type SongPart = 'intro' | 'outro';
/** Null: analysed, and nothing usable was found. Absent: not analysed. */
export type SongBeats = Partial<Record<SongPart, AutomixPiece | null>>;

export function pieceOf(analysis: BeatAnalysis, from: number): AutomixPiece {
  const { bpm, period, confidence, length, firstBeat } = analysis;
  const at = (seconds: number) => from + seconds;
  return {
    from,
    to: at(length),
    bpm,
    period,
    beat: at(firstBeat),
    confidence,
    soundStart: at(analysis.soundStart),
    soundEnd: at(analysis.soundEnd),
    fadeStart: at(analysis.fadeStart),
    quietStart: at(analysis.quietStart),
    fullStart: at(analysis.fullStart),
  };
}

/** From, to, bpm, beat, confidence, sound's start and end, start of the fade, of the quiet, of the full sound. */
type Tuple = number[];
type Entry = { t: number; i?: Tuple | null; o?: Tuple | null };
/** Songs by account and item id, in the order in which they were last written. */
export type AutomixCache = { v: 2; songs: Record<string, Entry> };

export const EMPTY_CACHE: AutomixCache = { v: 2, songs: {} };
export const CACHE_CAP = 2000;

const FIELDS = { intro: 'i', outro: 'o' } as const;
const keyOf = (account: string, itemId: string) => `${account}|${itemId}`;

function toTuple(piece: AutomixPiece): Tuple {
  const round = (value: number, digits = 3) => Number(value.toFixed(digits));
  const { from, to, bpm, beat, confidence, soundStart, soundEnd, fadeStart, quietStart, fullStart } = piece;
  return [
    round(from),
    round(to),
    round(bpm, 4),
    round(beat),
    round(confidence, 2),
    ...[soundStart, soundEnd, fadeStart, quietStart, fullStart].map((value) => round(value)),
  ];
}

function fromTuple(tuple: Tuple): AutomixPiece {
  const [from, to, bpm, beat, confidence, soundStart, soundEnd, fadeStart, quietStart, fullStart] = tuple as [
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
    number,
  ];
  const period = 60 / bpm;
  return { from, to, bpm, period, beat, confidence, soundStart, soundEnd, fadeStart, quietStart, fullStart };
}

const isPart = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  (Array.isArray(value) && value.length === 10 && value.every(Number.isFinite) && value[2] > 0);

/** `later`: songs that were written since, by their keys. */
export function readCache(text: string | undefined, later: readonly [string, unknown][] = []): AutomixCache {
  const raw: unknown = parsed(text);
  const songs = isObject(raw) && raw.v === 2 && isObject(raw.songs) ? raw.songs : {};
  const whole = Object.entries({ ...songs, ...Object.fromEntries(later) }).filter(
    ([, entry]) => isObject(entry) && typeof entry.t === 'number' && isPart(entry.i) && isPart(entry.o),
  );
  return { v: 2, songs: Object.fromEntries(whole) as AutomixCache['songs'] };
}

/** A song as it is written by itself. */
export function changedSong(
  { songs }: AutomixCache,
  { account, itemId }: { account: string; itemId: string },
): [key: string, text: string] {
  const key = keyOf(account, itemId);
  return [key, JSON.stringify(songs[key])];
}

export function cacheGet({ songs }: AutomixCache, account: string, itemId: string): SongBeats | null {
  const key = keyOf(account, itemId);
  const entry = own(songs, key);
  if (!entry) return null;
  const beats: SongBeats = {};
  for (const part of ['intro', 'outro'] as const) {
    const tuple = entry[FIELDS[part]];
    if (tuple !== undefined) beats[part] = tuple && fromTuple(tuple);
  }
  return beats;
}

export function cachePut(
  { songs }: AutomixCache,
  song: { account: string; itemId: string; part: SongPart },
  piece: AutomixPiece | null,
  now: number,
  cap = CACHE_CAP,
): AutomixCache {
  const key = keyOf(song.account, song.itemId);
  const { [key]: old, ...others } = songs;
  const next: AutomixCache['songs'] = {
    ...others,
    [key]: { ...old, t: now, [FIELDS[song.part]]: piece && toTuple(piece) },
  };
  for (let over = Object.keys(next).length - cap; over > 0; over--) {
    const oldest = Object.keys(next).reduce((a, b) => ((next[b]?.t ?? 0) < (next[a]?.t ?? 0) ? b : a));
    delete next[oldest];
  }
  return { v: 2, songs: next };
}
