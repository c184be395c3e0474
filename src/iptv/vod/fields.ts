import { pathOfUrl } from '../addresses';
import { num, obj, shortened, str } from '../xtream';

// Single facts about films and series, as providers write them.

export function textOf(value: unknown, limit = 2000): string | undefined {
  const text = str(value).replace(/\s+/g, ' ').trim();
  return text && text !== 'null' && text !== 'N/A' ? shortened(text, limit) : undefined;
}

export function webAddress(...values: unknown[]): string | undefined {
  for (const value of values) {
    const first = Array.isArray(value) ? value.find((one) => typeof one === 'string' && one.trim()) : value;
    const url = str(first);
    if (/^https?:\/\/\S+$/i.test(url)) return url;
  }
  return undefined;
}

/** The first of them that is a year. */
export function readYear(...values: unknown[]): number | undefined {
  for (const value of values) {
    const year = typeof value === 'number' ? value : Number(/^\s*(\d{4})/.exec(str(value))?.[1]);
    if (year >= 1880 && year <= 2100) return Math.floor(year);
  }
  return undefined;
}

/** Out of ten. */
export function readRating({ rating, rating_5based: stars }: Record<string, unknown>): number | undefined {
  const given = num(typeof rating === 'string' ? rating.replace(',', '.') : rating) ?? 0;
  const points = given > 0 ? given : (num(stars) ?? 0) * 2;
  return points > 0 ? Math.round(Math.min(points, 10) * 10) / 10 : undefined;
}

export function timeAdded(value: unknown): number | undefined {
  const seconds = num(value) ?? 0;
  return seconds > 0 ? seconds * 1000 : undefined;
}

export function cleanExt(value: unknown): string | undefined {
  const ext = str(value).toLowerCase().replace(/^\./, '');
  return /^[a-z\d]{2,5}$/.test(ext) ? ext : undefined;
}

export function tmdbId({ tmdb, tmdb_id }: Record<string, unknown>): string | undefined {
  const id = str(tmdb ?? tmdb_id);
  return /^\d+$/.test(id) && id !== '0' ? id : undefined;
}

/** In seconds. "1:30" is an hour and a half. */
export function readDuration(seconds: unknown, written: unknown): number | undefined {
  const given = num(seconds) ?? 0;
  if (given > 0) return Math.round(given);
  const text = str(written);
  const clock = /^(\d{1,2}):(\d\d)(?::(\d\d))?$/.exec(text);
  const minutes = /^(\d+)(?:\s*m(?:in)?)?$/i.exec(text)?.[1];
  const length = clock
    ? Number(clock[1]) * 3600 + Number(clock[2]) * 60 + Number(clock[3] ?? 0)
    : Number(minutes ?? 0) * 60;
  return length || undefined;
}

/** "Heat (1995)" is called Heat. */
export function splitTitleYear(written: string): { name: string; year?: number } {
  const name = written.replace(/\s+/g, ' ').trim();
  const end = /(?:\((\d{4})\)|\[(\d{4})\]|- ?(\d{4}))$/.exec(name);
  const year = end && readYear(end[1] ?? end[2] ?? end[3]);
  const rest = end && name.slice(0, end.index).trim();
  return year && rest ? { name: rest, year } : { name };
}

export const extOfUrl = (url: string): string | undefined =>
  cleanExt(/\.([a-z\d]{2,5})$/i.exec(pathOfUrl(url))?.[1]);

/** Only the fields that have a value. */
export function given<T extends object>(fields: T): T {
  const kept = {} as T;
  for (const name in fields) if (fields[name] !== undefined) kept[name] = fields[name];
  return kept;
}

export const record = (value: unknown): Record<string, unknown> => obj(value) ?? {};
