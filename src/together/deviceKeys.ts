import { secureStore } from '@/accounts/stores';
import { hex } from './joinCode';

const STORE_KEY = 'together.devices.v1';
const DEVICE_KEY_TTL = 7 * 24 * 3_600_000;
const MAX_DEVICE_KEYS = 64;
const SHORTEST_ID = 16;

/** `at`: last used, in milliseconds since 1970. */
type Entry = { id: string; at: number };

const isEntry = (value: unknown): value is Entry => {
  const { id, at } = (value ?? {}) as Partial<Entry>;
  return typeof id === 'string' && id.length >= SHORTEST_ID && typeof at === 'number';
};

function readBook(): [string, Entry][] {
  try {
    const book: unknown = JSON.parse(secureStore.get(STORE_KEY) ?? '');
    if (!book || typeof book !== 'object' || Array.isArray(book)) return [];
    return Object.entries(book).filter((line): line is [string, Entry] => isEntry(line[1]));
  } catch {
    return [];
  }
}

/** By this key a host knows a device again, in this one session only. */
export function sessionDeviceKey(
  salt: string,
  random: (count: number) => Uint8Array,
  now: number = Date.now(),
): string {
  const known = readBook();
  const id = known.find(([name]) => name === salt)?.[1].id ?? hex(random(16));
  const others = known.filter(([name, { at }]) => name !== salt && now - at < DEVICE_KEY_TTL);
  const book = [[salt, { id, at: now }] as const, ...others.sort((a, b) => b[1].at - a[1].at)];
  try {
    secureStore.set(STORE_KEY, JSON.stringify(Object.fromEntries(book.slice(0, MAX_DEVICE_KEYS))));
  } catch {
    // Then the host asks once more.
  }
  return id;
}
