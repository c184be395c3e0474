import { create } from 'zustand';
import { readJson, storage } from '@/accounts/stores';

// Settings and other small choices that outlive the app.

/** What was kept, made whole by `check`: another version may have written it, or nobody. */
export const kept = <T>(key: string, check: (stored: unknown) => T): T => check(readJson<unknown>(key, null));

/** On a device without room a choice lasts for this run; it must not stop the app. */
export function keepText(key: string, text: string): void {
  try {
    storage.set(key, text);
  } catch {}
}

export const keep = (key: string, value: unknown): void => keepText(key, JSON.stringify(value));

/** A store of settings that keeps each change. */
export const createSettings = <T extends object>(key: string, check: (stored: unknown) => T) =>
  create<T & { update(patch: Partial<T>): void }>()((set, get) => ({
    ...kept(key, check),
    update(patch) {
      set(patch as Partial<T & { update(patch: Partial<T>): void }>);
      keep(key, check(get()));
    },
  }));
