import { isObject } from '@/basics/guards';
import { foldText } from '../fold';
import { dictionary, type SlicedProgramme } from '../records';
import type { ProgrammeCollector } from '../xmltv';
import { copied } from '../xmltvTexts';

// Two days of programmes in a small file: each title once, times in minutes.

const PROGRAMME_INDEX_SCHEMA_VERSION = 1;
const MINUTE = 60_000;

export type ProgrammeIndex = {
  schemaVersion: number;
  providerId: string;
  builtAt: number;
  /** The minutes count from here. */
  from: number;
  /** The latest end. */
  to: number;
  titles: string[];
  /** By guide id, for each programme: its start, its end, the place of its title. */
  channels: Readonly<Record<string, readonly number[]>>;
};

export class ProgrammeIndexBuilder implements ProgrammeCollector {
  private readonly titles = new Map<string, number>();
  private readonly channels = dictionary<number[]>();
  private last: number;

  constructor(
    private readonly providerId: string,
    readonly from: number,
    readonly to: number,
  ) {
    this.last = from;
  }

  add(guideId: string, start: number, stop: number, title: string): void {
    this.channels[guideId] ??= [];
    const channel = this.channels[guideId];
    const minute = this.minuteOf(start);
    if (channel.at(-3) === minute) return;
    let place = this.titles.get(title);
    if (place === undefined) {
      place = this.titles.size;
      this.titles.set(copied(title), place);
    }
    channel.push(minute, this.minuteOf(stop), place);
    this.last = Math.max(this.last, stop);
  }

  build(builtAt: number): ProgrammeIndex {
    const channels = dictionary<number[]>();
    for (const [id, flat] of Object.entries(this.channels)) channels[id] = inOrder(flat);
    return {
      schemaVersion: PROGRAMME_INDEX_SCHEMA_VERSION,
      providerId: this.providerId,
      builtAt,
      from: this.from,
      to: this.last,
      titles: [...this.titles.keys()],
      channels,
    };
  }

  private minuteOf = (time: number) => Math.round((time - this.from) / MINUTE);
}

/** Guides mostly are in order. The first one of a minute stays. */
function inOrder(flat: number[]): number[] {
  const starts: number[] = [];
  let isOrdered = true;
  for (let at = 0; at < flat.length; at += 3) {
    starts.push(at);
    isOrdered &&= at === 0 || (flat[at] ?? 0) > (flat[at - 3] ?? 0);
  }
  if (isOrdered) return flat;
  starts.sort((a, b) => (flat[a] ?? 0) - (flat[b] ?? 0));
  const ordered: number[] = [];
  for (const at of starts) if (flat[at] !== ordered.at(-3)) ordered.push(...flat.slice(at, at + 3));
  return ordered;
}

const isNumber = (value: unknown) => typeof value === 'number';

/** Null when anything in it is damaged. */
export function migrateProgrammeIndex(stored: unknown): ProgrammeIndex | null {
  if (!isObject(stored) || stored.schemaVersion !== PROGRAMME_INDEX_SCHEMA_VERSION) return null;
  const { providerId, builtAt, from, to, titles, channels } = stored;
  if (typeof providerId !== 'string' || ![builtAt, from, to].every(isNumber)) return null;
  if (!Array.isArray(titles) || !titles.every((title) => typeof title === 'string')) return null;
  if (!isObject(channels)) return null;
  const isPlace = (value: unknown) =>
    Number.isInteger(value) && (value as number) >= 0 && (value as number) < titles.length;
  for (const flat of Object.values(channels)) {
    if (!Array.isArray(flat) || flat.length % 3) return null;
    if (!flat.every((value, at) => (at % 3 === 2 ? isPlace(value) : isNumber(value)))) return null;
  }
  return stored as ProgrammeIndex;
}

/** The programmes that touch a window, ready for searching. `folded` keeps the titles for the next part of an index. */
export function sliceIndex(
  index: ProgrammeIndex,
  from: number,
  to: number,
  folded: string[] = [],
): SlicedProgramme[] {
  const found: SlicedProgramme[] = [];
  for (const [guideId, flat] of Object.entries(index.channels))
    for (let at = 0; at < flat.length; at += 3) {
      const begins = index.from + (flat[at] ?? 0) * MINUTE;
      if (begins >= to) break;
      const ends = index.from + (flat[at + 1] ?? 0) * MINUTE;
      if (ends <= from) continue;
      const place = flat[at + 2] ?? 0;
      const title = index.titles[place] ?? '';
      folded[place] ??= ` ${foldText(title)} `;
      found.push({ guideId, start: begins, stop: ends, title, folded: folded[place] ?? '' });
    }
  return found;
}
