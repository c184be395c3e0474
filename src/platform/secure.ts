import * as SecureStore from 'expo-secure-store';

/** Resolved once secrets can be read. */
export const secureReady: Promise<void> = Promise.resolve();

/** Keys hold letters, digits and . _ - only. A secret that can't be read counts as absent. */
export function getItem(key: string): string | null {
  try {
    return SecureStore.getItem(key) || null;
  } catch {
    return null;
  }
}

/** Throws when the device refuses to keep the secret. */
export function setItem(key: string, value: string): void {
  SecureStore.setItem(key, value);
}

/** Overwritten, the secret is gone at once. The store's own removal comes later, and would take a new one with it. */
export function deleteItem(key: string): void {
  try {
    SecureStore.setItem(key, '');
  } catch {
    SecureStore.deleteItemAsync(key).catch(() => {});
  }
}
