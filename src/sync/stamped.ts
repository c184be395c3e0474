import { isNum, isObject, own } from '@/basics/guards';

// Records that follow a user from device to device: the last change of each key wins.

/** With neither `del` nor `val` it says when the key changed, but not to what. */
export type Stamped<T> = { at: number; del?: true; val?: T };
export type StampedMap<T> = Record<string, Stamped<T>>;

/** A deletion is remembered this long, for devices that have not heard of it. */
export const TOMBSTONE_TTL_MS = 30 * 24 * 3_600_000;

/** Equal values give equal texts, whatever the order of their members. */
export function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${Array.from(value, canonical).join(',')}]`;
  if (!isObject(value)) return JSON.stringify(value) ?? 'null';
  const members = Object.keys(value)
    .filter((key) => value[key] !== undefined)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${canonical(value[key])}`);
  return `{${members.join(',')}}`;
}

/** cyrb53 with seed 0, in base 36. */
export function hashText(text: string): string {
  let h1 = 0xdeadbeef;
  let h2 = 0x41c6ce57;
  for (let i = 0; i < text.length; i++) {
    const unit = text.charCodeAt(i);
    h1 = Math.imul(h1 ^ unit, 2654435761);
    h2 = Math.imul(h2 ^ unit, 1597334677);
  }
  h1 = Math.imul(h1 ^ (h1 >>> 16), 2246822507) ^ Math.imul(h2 ^ (h2 >>> 13), 3266489909);
  h2 = Math.imul(h2 ^ (h2 >>> 16), 2246822507) ^ Math.imul(h1 ^ (h1 >>> 13), 3266489909);
  return (4294967296 * (h2 & 0x1fffff) + (h1 >>> 0)).toString(36);
}

function pickStamped<T>(x: Stamped<T> | undefined, y: Stamped<T> | undefined): Stamped<T> | undefined {
  if (!x || !y) return x ?? y;
  if (x.at !== y.at) return x.at > y.at ? x : y;
  if (x.del || y.del) return x.del ? x : y;
  return x.val !== undefined ? x : y;
}

// Keys come from the server: in a map without a prototype, "__proto__" is a key like any other.
const emptyMap = <T>(): StampedMap<T> => Object.create(null);

/** On equal stamps the first map wins: pass the server's copy there. */
export function mergeStamped<T>(
  a: StampedMap<T> | null | undefined,
  b: StampedMap<T> | null | undefined,
  now: number,
  maxAlive: number,
): StampedMap<T> {
  const first = a ?? {};
  const second = b ?? {};
  const merged = emptyMap<T>();
  for (const map of [first, second])
    for (const key of Object.keys(map)) {
      const winner = pickStamped(own(first, key), own(second, key));
      if (winner && !(winner.del && now - winner.at > TOMBSTONE_TTL_MS)) merged[key] = winner;
    }
  const alive = Object.entries(merged).filter(([, entry]) => !entry.del);
  if (alive.length > maxAlive) {
    alive.sort(([, x], [, y]) => y.at - x.at);
    for (const [key] of alive.slice(maxAlive)) delete merged[key];
  }
  return merged;
}

export function stampsOf<T>(map: StampedMap<T> | null | undefined): StampedMap<never> {
  const stamps = emptyMap<never>();
  for (const [key, { at, del }] of Object.entries(map ?? {})) stamps[key] = del ? { at, del } : { at };
  return stamps;
}

/** The live keys, newest first. */
export const sortedAlive = <T>(map: StampedMap<T> | null | undefined): [string, Stamped<T>][] =>
  Object.entries(map ?? {})
    .filter(([, entry]) => !entry.del)
    .sort(([keyX, x], [keyY, y]) => y.at - x.at || (keyX < keyY ? -1 : 1));

/** Reads what another device may have written. */
export function readStampedMap<T>(
  stored: unknown,
  readValue: (key: string, value: unknown) => T | null,
  maxEntries: number,
): StampedMap<T> {
  const map = emptyMap<T>();
  if (!isObject(stored)) return map;
  let taken = 0;
  for (const key of Object.keys(stored)) {
    if (taken >= maxEntries) break;
    const entry = stored[key];
    if (!key || !isObject(entry) || !isNum(entry.at)) continue;
    const { at } = entry;
    const val = entry.del === true || entry.val === undefined ? null : readValue(key, entry.val);
    if (entry.del === true) map[key] = { at, del: true };
    else map[key] = val === null ? { at } : { at, val };
    taken++;
  }
  return map;
}
