import { form } from './form';

// Phone, tablet and TV are devices of their own: tabs side by side don't share accounts or settings.
export type Table = 'values' | 'secrets';

export const asPromise = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

let opened: Promise<IDBDatabase> | undefined;
export function openDatabase(): Promise<IDBDatabase> {
  opened ??= new Promise((resolve, reject) => {
    const request = indexedDB.open(`quorvane ${form.model}`, 1);
    request.onupgradeneeded = () => {
      request.result.createObjectStore('values' satisfies Table);
      request.result.createObjectStore('secrets' satisfies Table);
    };
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
  return opened;
}

/**
 * Writes at once: a transaction that is begun and committed within the caller's turn outlives a tab that closes
 * a moment later. The promise says whether the write was kept; it never rejects.
 */
export function write(
  db: IDBDatabase,
  table: Table,
  change: (store: IDBObjectStore) => void,
): Promise<boolean> {
  return new Promise((resolve) => {
    try {
      const transaction = db.transaction(table, 'readwrite', { durability: 'relaxed' });
      transaction.oncomplete = () => resolve(true);
      transaction.onabort = () => resolve(false);
      change(transaction.objectStore(table));
      transaction.commit();
    } catch {
      resolve(false);
    }
  });
}
