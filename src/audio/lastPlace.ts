import { readJson, storage } from '@/accounts/stores';
import { isObject } from '@/basics/guards';
import { keep } from '@/settings/keep';

// Where in the queue the music was, for the next start of the app. It moves all the time: the queue itself is kept apart.

const KEY = 'audio.position.v1';

/** `key`: the entry that plays; `position` in seconds. */
export const keepPlace = (key: string, position: number): void => keep(KEY, { key, position });
export const forgetPlace = (): void => storage.remove(KEY);

export function lastPlace(): { key: string; position: number } | null {
  const place = readJson<unknown>(KEY, null);
  if (!isObject(place) || typeof place.key !== 'string') return null;
  return { key: place.key, position: typeof place.position === 'number' ? Math.max(0, place.position) : 0 };
}
