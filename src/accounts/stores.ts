import { type KeyValueStore, openStore } from '@/platform/kv';
import { deleteItem, getItem, setItem } from '@/platform/secure';

export const storage = openStore('quorvane');
/** Holds nothing but saved request caches, so that clearing it touches no setting. */
export const cacheStorage = openStore('quorvane-query-cache');

let long: KeyValueStore | undefined;
/** What of them is too long for each start: a store is read as a whole when it's opened. */
export function longLists(): KeyValueStore {
  long ??= openStore('quorvane-long-lists');
  return long;
}

/** Tokens, passwords and secret settings. */
export const secureStore = { get: getItem, set: setItem, remove: deleteItem };

/** The record is whatever was stored: the caller checks its fields. */
export function readJson<T>(key: string, fallback: T): T {
  const text = storage.getString(key);
  if (text === undefined) return fallback;
  try {
    return JSON.parse(text) as T;
  } catch {
    return fallback;
  }
}

export function writeJson(key: string, value: unknown): void {
  storage.set(key, JSON.stringify(value));
}
