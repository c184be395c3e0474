import type { AccountScope } from './book';
import { buildAuthHeader, clientIdentity } from './identity';
import { secureStore } from './stores';

/** An account's access token, out of sight. Whoever holds a key can hand it to the gatekeeper, and not read it. */
export class Key {
  readonly #token: string;
  /** The saved server that it is for. */
  serverId: string | null = null;

  constructor(token: string) {
    this.#token = token;
  }
  static tokenOf(key: Key): string {
    return key.#token;
  }
}

export const { tokenOf } = Key;

const known = new Map<string, Key>();

/** Always the same key for a token. Until an account is saved with it, it is for whoever gave it out. */
export function keyOf(token: string, serverId?: string): Key {
  const key = known.get(token) ?? new Key(token);
  known.set(token, key);
  if (serverId !== undefined) key.serverId = serverId;
  return key;
}

// Kept with the accounts

const placeOf = ({ serverId, userId }: AccountScope) => `token.${serverId}.${userId}`;

export function keyFor(account: AccountScope): Key | null {
  const token = secureStore.get(placeOf(account));
  return token ? keyOf(token, account.serverId) : null;
}

export function keepKey(account: AccountScope, token: string): Key {
  secureStore.set(placeOf(account), token);
  return keyOf(token, account.serverId);
}

export const dropKey = (account: AccountScope): void => secureStore.remove(placeOf(account));

// As a server reads them

export const authHeader = (key: Key | null): string => buildAuthHeader(clientIdentity(), key && tokenOf(key));

export const withKey = (url: string, key: Key): string =>
  `${url}${url.includes('?') ? '&' : '?'}ApiKey=${encodeURIComponent(tokenOf(key))}`;
