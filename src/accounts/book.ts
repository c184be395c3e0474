import { isObject } from '@/basics/guards';
import {
  type AddressKind,
  type ConnectionMode,
  guessKind,
  isTrusted,
  NO_WIFI_RULE,
  type ServerAddress,
  sameServerId,
  sameUrl,
  type WifiRule,
  withOwn,
} from './addresses';

// Every change gives a new book, or the very same one when nothing changed.

export type SavedUser = {
  userId: string;
  userName: string;
  userImageTag: string | null;
  /** "open": one has begun on this server, and nobody knows yet how it ended. "needed": it ended the account's token. */
  signIn?: 'open' | 'needed';
};

export type SavedServer = {
  /** As it was written when first saved: other records hang on this very text. */
  id: string;
  name: string;
  version: string | null;
  addresses: ServerAddress[];
  mode: ConnectionMode;
  wifi: WifiRule;
  lastUrl: string | null;
  users: SavedUser[];
};

export type AccountScope = { serverId: string; userId: string };

export type AccountBook = {
  schemaVersion: typeof ACCOUNTS_SCHEMA_VERSION;
  servers: SavedServer[];
  active: AccountScope | null;
};

const ACCOUNTS_SCHEMA_VERSION = 1;
export const EMPTY_ACCOUNTS: AccountBook = {
  schemaVersion: ACCOUNTS_SCHEMA_VERSION,
  servers: [],
  active: null,
};

export const cacheStorageKey = (scope: AccountScope): string => `rq.${scope.serverId}.${scope.userId}`;
/** Where versions with a single account kept their request cache. */
export const LEGACY_CACHE_KEY = 'QUORVANE_QUERY_CACHE';

// Look-ups

export const findServer = (book: AccountBook, serverId: string): SavedServer | null =>
  book.servers.find((server) => sameServerId(server.id, serverId)) ?? null;

export const findUser = (book: AccountBook, scope: AccountScope | null): SavedUser | null =>
  (scope && findServer(book, scope.serverId)?.users.find((user) => user.userId === scope.userId)) ?? null;

export function startUrl({ addresses, lastUrl }: SavedServer): string | null {
  const own = addresses.filter(isTrusted);
  return (own.find(({ url }) => url === lastUrl) ?? own[0])?.url ?? null;
}

/** The account to fall back to: the active one, else one of the removed account's server, else any that has a token. */
function nextActive(book: AccountBook, removed: AccountScope | null): AccountScope | null {
  if (findUser(book, book.active)) return book.active;
  const home = removed && findServer(book, removed.serverId);
  for (const { id, users } of home ? [home, ...book.servers] : book.servers) {
    const user = users.find(({ signIn }) => signIn !== 'needed');
    if (user) return { serverId: id, userId: user.userId };
  }
  return null;
}

// Changes

function putServer(book: AccountBook, server: SavedServer): AccountBook {
  const known = findServer(book, server.id);
  const servers = known
    ? book.servers.map((it) => (sameServerId(it.id, server.id) ? server : it))
    : [...book.servers, server];
  return { ...book, servers };
}

export type SignIn = {
  serverId: string;
  serverName: string;
  serverVersion: string | null;
  url: string;
  user: SavedUser;
};

export function addSignIn(book: AccountBook, signIn: SignIn): AccountBook {
  const { url, user } = signIn;
  const known = findServer(book, signIn.serverId);
  const server: SavedServer = known
    ? {
        ...known,
        name: signIn.serverName || known.name,
        version: signIn.serverVersion ?? known.version,
        addresses: withOwn(known.addresses, url),
        lastUrl: url,
        users: known.users.some((it) => it.userId === user.userId)
          ? known.users.map((it) => (it.userId === user.userId ? user : it))
          : [...known.users, user],
      }
    : {
        ...newServer(signIn.serverId, signIn.serverName, [{ url, kind: guessKind(url) }]),
        version: signIn.serverVersion,
        lastUrl: url,
        users: [user],
      };
  return { ...putServer(book, server), active: { serverId: server.id, userId: user.userId } };
}

const newServer = (id: string, name: string, addresses: ServerAddress[]): SavedServer => ({
  id,
  name: name || 'Jellyfin',
  version: null,
  addresses,
  mode: 'auto',
  wifi: NO_WIFI_RULE,
  lastUrl: null,
  users: [],
});

export type NewServer = { serverId: string; serverName: string; addresses: ServerAddress[] };

/** Of a server that is saved already, new addresses are only offered: they may come from a link. */
export function addServer(book: AccountBook, { serverId, serverName, addresses }: NewServer): AccountBook {
  const known = findServer(book, serverId);
  if (!known)
    return addresses.length ? putServer(book, newServer(serverId, serverName, [...addresses])) : book;
  const added = addresses.filter(({ url }) => !known.addresses.some((it) => sameUrl(it.url, url)));
  const offered = added.map(({ url, kind }) => ({ url, kind, found: true }));
  return added.length ? putServer(book, { ...known, addresses: [...known.addresses, ...offered] }) : book;
}

export function removeUser(book: AccountBook, scope: AccountScope): AccountBook {
  const server = findServer(book, scope.serverId);
  if (!server) return book;
  const users = server.users.filter((user) => user.userId !== scope.userId);
  const next = putServer(book, { ...server, users });
  const { active } = book;
  if (active?.serverId !== scope.serverId || active.userId !== scope.userId) return next;
  return { ...next, active: nextActive({ ...next, active: null }, scope) };
}

/** Takes the id as saved. */
export function removeServer(book: AccountBook, serverId: string): AccountBook {
  const servers = book.servers.filter((server) => server.id !== serverId);
  if (servers.length === book.servers.length) return book;
  const next = { ...book, servers };
  return book.active?.serverId === serverId
    ? { ...next, active: nextActive({ ...next, active: null }, null) }
    : next;
}

export function updateServer(book: AccountBook, serverId: string, patch: Partial<SavedServer>): AccountBook {
  const server = findServer(book, serverId);
  return server ? putServer(book, { ...server, ...patch }) : book;
}

export function updateUser(book: AccountBook, scope: AccountScope, patch: Partial<SavedUser>): AccountBook {
  const server = findServer(book, scope.serverId);
  if (!server) return book;
  const users = server.users.map((user) => (user.userId === scope.userId ? { ...user, ...patch } : user));
  return putServer(book, { ...server, users });
}

export const markSignIn = (
  book: AccountBook,
  { serverId, userIds }: { serverId: string; userIds: readonly string[] },
  signIn: SavedUser['signIn'],
): AccountBook =>
  userIds.reduce((marked, userId) => updateUser(marked, { serverId, userId }, { signIn }), book);

// Loading

const text = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);

const isKind = (value: unknown): value is AddressKind => value === 'internal' || value === 'external';
const hasUrl = (value: unknown): value is ServerAddress => isObject(value) && !!text(value.url);
const hasUserId = (value: unknown): value is SavedUser => isObject(value) && !!text(value.userId);
const isWifiRule = (value: unknown): value is WifiRule =>
  isObject(value) && Array.isArray(value.ssids) && value.ssids.every((it) => typeof it === 'string');

/** A damaged entry is left out; the rest of the book stays. */
export function loadAccounts(stored: unknown, legacy: unknown): AccountBook {
  if (!isObject(stored) || !Array.isArray(stored.servers)) return migrateLegacy(legacy) ?? EMPTY_ACCOUNTS;
  const servers = stored.servers.flatMap((it: unknown) => readServer(it) ?? []);
  const book: AccountBook = { ...EMPTY_ACCOUNTS, servers };
  const active = isObject(stored.active) ? (stored.active as AccountScope) : null;
  return active && text(active.serverId) && findUser(book, active) ? { ...book, active } : book;
}

function readServer(value: unknown): SavedServer | null {
  if (!isObject(value) || !text(value.id)) return null;
  if (!Array.isArray(value.addresses) || !Array.isArray(value.users)) return null;
  const addresses = value.addresses
    .filter(hasUrl)
    .map((it) => (isKind(it.kind) ? it : { ...it, kind: guessKind(it.url) }));
  return {
    ...(value as SavedServer),
    name: text(value.name) ?? 'Jellyfin',
    addresses,
    users: value.users.filter(hasUserId).map((it) => ({ ...it, userName: text(it.userName) ?? 'User' })),
    mode: isKind(value.mode) ? value.mode : 'auto',
    wifi: isWifiRule(value.wifi) ? value.wifi : NO_WIFI_RULE,
    lastUrl: text(value.lastUrl) ?? addresses[0]?.url ?? null,
  };
}

/** Earlier versions kept a single session. */
function migrateLegacy(record: unknown): AccountBook | null {
  if (!isObject(record)) return null;
  const [url, serverId, userId] = [text(record.serverUrl), text(record.serverId), text(record.userId)];
  if (!url || !serverId || !userId) return null;
  return addSignIn(EMPTY_ACCOUNTS, {
    serverId,
    serverName: text(record.serverName) ?? '',
    serverVersion: text(record.serverVersion),
    url,
    user: { userId, userName: text(record.userName) ?? 'User', userImageTag: text(record.userImageTag) },
  });
}
