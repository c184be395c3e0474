import { asPromise, openDatabase, write } from './web/database';

// Secrets are encrypted with a key that the browser keeps and never hands out. Where a page is refused
// cryptography (plain http from another host) they live in memory only: the user signs in again after a reload.
type Sealed = { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer };
const KEY = '#key';
const secrets = new Map<string, string>();
let vault: { db: IDBDatabase; key: CryptoKey } | undefined;
let queue: Promise<unknown> = Promise.resolve();

async function load(): Promise<void> {
  if (!globalThis.crypto?.subtle) return;
  const db = await openDatabase();
  const table = () => db.transaction('secrets').objectStore('secrets');
  let key: CryptoKey | undefined = await asPromise(table().get(KEY));
  if (!key) {
    const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
      'encrypt',
      'decrypt',
    ]);
    // add() fails when another tab was first: its key stays.
    await write(db, 'secrets', (store) => store.add(fresh, KEY));
    key = (await asPromise(table().get(KEY))) as CryptoKey;
  }
  const store = table();
  const [names, sealed] = await Promise.all([asPromise(store.getAllKeys()), asPromise(store.getAll())]);
  const opener = key;
  await Promise.all(
    names.map(async (name, i) => {
      if (name === KEY) return;
      const { iv, data } = sealed[i] as Sealed;
      const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, opener, data).catch(() => null);
      if (text) secrets.set(String(name), new TextDecoder().decode(text));
    }),
  );
  vault = { db, key };
}

/** Resolved once secrets can be read. */
export const secureReady: Promise<void> = load().catch(() => {});

function checkKey(key: string) {
  if (!/^[\w.-]+$/.test(key)) throw new Error('A key holds letters, digits and . _ - only.');
}

export function getItem(key: string): string | null {
  return secrets.get(key) ?? null;
}

export function setItem(key: string, value: string): void {
  checkKey(key);
  secrets.set(key, value);
  if (!vault) return;
  const { db, key: sealer } = vault;
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const sealing = crypto.subtle.encrypt({ name: 'AES-GCM', iv }, sealer, new TextEncoder().encode(value));
  queue = queue.then(async () => {
    const data = await sealing;
    if (secrets.get(key) === value)
      await write(db, 'secrets', (store) => store.put({ iv, data } satisfies Sealed, key));
  });
}

export function deleteItem(key: string): void {
  secrets.delete(key);
  if (!vault) return;
  const { db } = vault;
  queue = queue.then(() => write(db, 'secrets', (store) => store.delete(key)));
}
