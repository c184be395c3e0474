import { createMMKV } from 'react-native-mmkv';

export type KeyValueStore = {
  getString(key: string): string | undefined;
  set(key: string, value: string): void;
  remove(key: string): void;
  clearAll(): void;
  getAllKeys(): string[];
};

/** Resolved once the stores can be read. */
export const kvReady: Promise<void> = Promise.resolve();

export function openStore(name: string): KeyValueStore {
  return createMMKV({ id: name });
}
