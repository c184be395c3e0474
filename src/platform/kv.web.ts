import type { KeyValueStore } from './kv';
import { asPromise, openDatabase, write } from './web/database';

// Held in memory, written behind. Database keys are [store name, key].
const stores = new Map<string, Map<string, string>>();
let db: IDBDatabase | undefined;

function valuesOf(name: string): Map<string, string> {
  const values = stores.get(name) ?? new Map<string, string>();
  stores.set(name, values);
  return values;
}

async function load(): Promise<void> {
  const opened = await openDatabase();
  const table = opened.transaction('values').objectStore('values');
  const [keys, values] = await Promise.all([asPromise(table.getAllKeys()), asPromise(table.getAll())]);
  keys.forEach((at, i) => {
    const [name, key] = at as [string, string];
    valuesOf(name).set(key, values[i]);
  });
  db = opened;
}

/** Resolved once the stores can be read. Without a database the app runs from memory. */
export const kvReady: Promise<void> = load().catch(() => {});

export function openStore(name: string): KeyValueStore {
  const values = valuesOf(name);
  const keep = (change: (table: IDBObjectStore) => void) => {
    if (db) void write(db, 'values', change);
  };
  return {
    getString: (key) => values.get(key),
    getAllKeys: () => [...values.keys()],
    set(key, value) {
      values.set(key, value);
      keep((table) => table.put(value, [name, key]));
    },
    remove(key) {
      values.delete(key);
      keep((table) => table.delete([name, key]));
    },
    clearAll() {
      values.clear();
      keep((table) => table.delete(IDBKeyRange.bound([name], [name, []])));
    },
  };
}
