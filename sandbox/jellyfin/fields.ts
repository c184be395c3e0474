import { readId } from './ids';
import { EMPTY_ID } from './model';
import { type Call, readRecord, refuse } from './request';

const bad = () => refuse(400, 'invalid');

/** What a member of a body may hold, and what stands for one that is missing. Anything else, mostly null too, is a bad request. */
export const id = (value: unknown): string =>
  value === undefined || value === null ? EMPTY_ID : (typeof value === 'string' && readId(value)) || bad();
export const ids = (value: unknown = []): string[] => (Array.isArray(value) ? value.map(id) : bad());
export const text = (value: unknown = ''): string => (typeof value === 'object' ? bad() : String(value));
export const truth = (value: unknown = false): boolean => (typeof value === 'boolean' ? value : bad());
/** Numbers may come as text. */
export const whole = (value: unknown = 0): number =>
  typeof value !== 'object' && /^-?\d+$/.test(String(value)) ? Number(value) : bad();
/** In milliseconds. */
export const time = (value: unknown = '0001-01-01'): number => {
  const ms = typeof value === 'string' && /^\d{4}-/.test(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(ms) ? bad() : ms;
};
/** In any letter case; the first is meant when nothing is said. */
export const oneOf =
  <T extends string>(...names: readonly [T, ...T[]]) =>
  (value: unknown = names[0]): T =>
    names.find((name) => name.toLowerCase() === String(value).toLowerCase()) ?? bad();
export const maybe =
  <T>(read: (value: unknown) => T) =>
  (value: unknown): T | undefined =>
    value === undefined || value === null ? undefined : read(value);

/** The members of a JSON body, whose names may come in any letter case. */
export const fields = async <T>(c: Call, read: { [K in keyof T]: (value: unknown) => T[K] }): Promise<T> => {
  const body = await readRecord(c);
  const sent = new Map(Object.entries(body).map(([name, value]) => [name.toLowerCase(), value]));
  const names = Object.keys(read) as (keyof T & string)[];
  return Object.fromEntries(names.map((name) => [name, read[name](sent.get(name.toLowerCase()))])) as T;
};
