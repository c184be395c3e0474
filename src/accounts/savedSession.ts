import type { AccountBook, AccountScope } from './book';
import * as books from './book';
import { noteServers } from './gatekeeper';
import { dropKey, keyFor } from './keys';
import { savedCache } from './savedCache';
import type { Session, SessionState } from './session';
import { cacheStorage, readJson, storage, writeJson } from './stores';

// The account book and the account in front, as the device keeps them.

const BOOK_KEY = 'accounts';
const SESSION_KEY = 'session.active';
/** A request cache that is just being saved may come after the removal of its account. */
const CACHE_REMOVED_AGAIN_MS = 2500;

/** Null when the account needs a new sign-in. */
export function sessionOf(book: AccountBook, scope: AccountScope | null): Session | null {
  const server = scope && books.findServer(book, scope.serverId);
  const user = books.findUser(book, scope);
  const url = server && books.startUrl(server);
  const key = scope && user && url && keyFor(scope);
  if (!server || !user || !url || !key) return null;
  return {
    serverUrl: url,
    serverId: server.id,
    serverName: server.name,
    serverVersion: server.version,
    userId: user.userId,
    userName: user.userName,
    userImageTag: user.userImageTag,
    key,
  };
}

export function load(): SessionState {
  try {
    const stored = readJson<unknown>(BOOK_KEY, null);
    const accounts = books.loadAccounts(stored, stored ? null : readJson<unknown>(SESSION_KEY, null));
    if (!stored && accounts.active) keepMigrated(accounts, accounts.active);
    noteServers(accounts.servers);
    return { accounts, session: sessionOf(accounts, accounts.active) };
  } catch {
    return { accounts: books.EMPTY_ACCOUNTS, session: null };
  }
}

/** The book of an app that knew a single session; a device that refuses the write migrates again next time. */
function keepMigrated(accounts: AccountBook, scope: AccountScope): void {
  try {
    const cache = cacheStorage.getString(books.LEGACY_CACHE_KEY);
    if (cache !== undefined) {
      cacheStorage.set(books.cacheStorageKey(scope), cache);
      cacheStorage.remove(books.LEGACY_CACHE_KEY);
    }
    writeJson(BOOK_KEY, accounts);
  } catch {}
}

/** Throws where the device has no room. */
export function save(accounts: AccountBook, session: Session | null): void {
  writeJson(BOOK_KEY, accounts);
  if (session) writeJson(SESSION_KEY, { ...session, key: undefined });
  else storage.remove(SESSION_KEY);
}

export function forget(scope: AccountScope): void {
  dropKey(scope);
  const cache = savedCache(books.cacheStorageKey(scope));
  cache.removeClient();
  setTimeout(() => cache.removeClient(), CACHE_REMOVED_AGAIN_MS);
}
