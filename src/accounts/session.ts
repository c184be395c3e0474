import { create } from 'zustand';
import { isTrusted } from './addresses';
import type { AccountBook, AccountScope, NewServer, SavedServer, SavedUser } from './book';
import * as books from './book';
import { type ApiClient, getApi, moveServer } from './client';
import { noteServers, useSeenServers } from './gatekeeper';
import { dropKey, type Key, keepKey } from './keys';
import * as probing from './probing';
import { forget, load, save, sessionOf } from './savedSession';

/** The signed-in account. */
export type Session = {
  serverUrl: string;
  /** As the account book holds it. */
  serverId: string;
  serverName: string;
  serverVersion: string | null;
  userId: string;
  userName: string;
  userImageTag: string | null;
  key: Key;
};

/** As the server let the user in. */
export type SignedIn = Omit<Session, 'key'> & { token: string };

/** What image and stream addresses are built from. */
export type ImageServer = { baseUrl: string; key: Key | null; serverId: string };

export type SessionState = { accounts: AccountBook; session: Session | null };

type SessionActions = {
  signIn(answer: SignedIn): void;
  /** For a saved account whose earlier token the server has ended. */
  renewToken(scope: AccountScope, token: string): void;
  /** Forgets the account; another saved one becomes active. */
  signOut(): void;
  /** For a session whose token the server has ended. Where a sign-in here may have been the reason, the account stays. */
  endSession(): void;
  /**
   * A sign-in on that server begins: none of its accounts may be lost if the app doesn't see how it ends. The returned
   * function notes that it did.
   */
  guardAccounts(serverId: string): () => void;
  /** False when the account needs a new sign-in. */
  switchTo(scope: AccountScope | null): boolean;
  removeUser(scope: AccountScope): void;
  removeServer(serverId: string): void;
  addServer(server: NewServer): void;
  updateServer(serverId: string, patch: Partial<SavedServer>): void;
  /** Notes the address that answers now. */
  setServerUrl(serverId: string, url: string): void;
  learnAddresses(found: readonly probing.FoundServer[]): void;
  adoptServer(oldId: string, newId: string, keepOld: boolean): void;
  updateUser(patch: Partial<SavedUser>): void;
};

const isAccount = (session: Session | null, scope: AccountScope | null) =>
  !!session && session.serverId === scope?.serverId && session.userId === scope.userId;

export const useSessionStore = create<SessionState & SessionActions>()((set, get) => {
  function publish(accounts: AccountBook, session: Session | null): void {
    // What is under way at an address that was left ends now, not when a screen next asks.
    noteServers(accounts.servers);
    if (session) moveServer(session.serverId, session.serverUrl);
    set({ accounts, session });
  }

  /** For a server or an account that is new: on a full device this fails, since the next start would know nothing of it. */
  function commit(accounts: AccountBook, session: Session | null): void {
    save(accounts, session);
    publish(accounts, session);
  }

  /** For all else, which holds on a full device, too: who left has no key any more, and what a server says is heard anew at each start. */
  function commitAnyway(accounts: AccountBook, session: Session | null): void {
    try {
      save(accounts, session);
    } catch {}
    publish(accounts, session);
  }

  return {
    ...load(),

    signIn({ token, ...session }) {
      const { accounts } = get();
      const serverId = books.findServer(accounts, session.serverId)?.id ?? session.serverId;
      const { userId, userName, userImageTag } = session;
      const key = keepKey({ serverId, userId }, token);
      const book = books.addSignIn(accounts, {
        serverId,
        serverName: session.serverName,
        serverVersion: session.serverVersion,
        url: session.serverUrl,
        user: { userId, userName, userImageTag },
      });
      // A saved account has no other key by now.
      const keep = books.findUser(accounts, { serverId, userId }) ? commitAnyway : commit;
      keep(book, { ...session, serverId, key });
    },

    renewToken(scope, token) {
      const { accounts, session } = get();
      const key = keepKey(scope, token);
      const book = books.updateUser(accounts, scope, { signIn: undefined });
      commitAnyway(book, session && isAccount(session, scope) ? { ...session, key } : session);
    },

    signOut() {
      const { session, removeUser } = get();
      if (session) removeUser(session);
    },

    endSession() {
      const { accounts, session, signOut } = get();
      if (!session || !books.findUser(accounts, session)?.signIn) return signOut();
      const { active } = books.removeUser(accounts, session);
      const book = { ...books.updateUser(accounts, session, { signIn: 'needed' }), active };
      commitAnyway(book, sessionOf(book, active));
      dropKey(session);
    },

    guardAccounts(serverId) {
      const users = books.findServer(get().accounts, serverId)?.users ?? [];
      const userIds = users.filter(({ signIn }) => !signIn).map(({ userId }) => userId);
      const mark = (signIn?: 'open') => {
        const { accounts, session } = get();
        const book = books.markSignIn(accounts, { serverId, userIds }, signIn);
        if (book !== accounts) commitAnyway(book, session);
      };
      mark('open');
      return () => mark();
    },

    switchTo(scope) {
      const accounts = { ...get().accounts, active: scope };
      const session = sessionOf(accounts, scope);
      if (session) commitAnyway(accounts, session);
      return session !== null;
    },

    removeUser(scope) {
      const { accounts, session } = get();
      const book = books.removeUser(accounts, scope);
      // The key goes last: if the app is closed in between, it starts with the next account.
      commitAnyway(book, isAccount(session, book.active) ? session : sessionOf(book, book.active));
      forget(scope);
    },

    removeServer(serverId) {
      const { accounts, session } = get();
      const book = books.removeServer(accounts, serverId);
      commitAnyway(book, session && session.serverId !== serverId ? session : sessionOf(book, book.active));
      for (const { userId } of books.findServer(accounts, serverId)?.users ?? [])
        forget({ serverId, userId });
    },

    addServer(server) {
      const { accounts, session } = get();
      commit(books.addServer(accounts, server), session);
    },

    updateServer(serverId, patch) {
      const { accounts, session } = get();
      const book = books.updateServer(accounts, serverId, patch);
      commitAnyway(book, session?.serverId === serverId ? movedSession(session, book) : session);
    },

    setServerUrl(serverId, url) {
      const { accounts, session } = get();
      const server = books.findServer(accounts, serverId);
      if (!server?.addresses.some((address) => address.url === url && isTrusted(address))) return;
      moveServer(server.id, url);
      const book = probing.markReached(accounts, serverId, url, Date.now());
      const moves = session?.serverId === serverId && session.serverUrl !== url;
      if (server.lastUrl === url && book === accounts && !moves) return;
      const next = books.updateServer(book, serverId, { lastUrl: url });
      commitAnyway(next, moves ? { ...session, serverUrl: url } : session);
    },

    learnAddresses(found) {
      const { accounts, session } = get();
      const book = probing.learnAddresses(accounts, found, Date.now());
      if (book !== accounts) commitAnyway(book, session);
    },

    adoptServer(oldId, newId, keepOld) {
      const { accounts, session } = get();
      const book = probing.adoptServer(accounts, oldId, newId, keepOld);
      if (book === accounts) return;
      commit(
        book,
        session && books.findServer(book, session.serverId) ? session : sessionOf(book, book.active),
      );
    },

    updateUser(patch) {
      const { accounts, session } = get();
      if (session) commitAnyway(books.updateUser(accounts, session, patch), { ...session, ...patch });
    },
  };
});

/** The session after a change of its server's record: it leaves an address that was removed. */
function movedSession(session: Session, book: AccountBook): Session {
  const server = books.findServer(book, session.serverId);
  if (!server) return session;
  const stays = server.addresses.some((address) => address.url === session.serverUrl);
  const serverUrl = stays ? session.serverUrl : books.startUrl(server);
  return serverUrl
    ? { ...session, serverUrl, serverName: server.name, serverVersion: server.version }
    : session;
}

export const useSession = (): Session | null => useSessionStore((state) => state.session);
export const useAccounts = (): AccountBook => useSessionStore((state) => state.accounts);

/** With which an account's server is asked, and addresses there are built. */
export type AccountAccess = { api: ApiClient; userId: string; scope: AccountScope; server: ImageServer };
export type ApiAccess = AccountAccess & { session: Session };

let access: ApiAccess | null = null;

/** Each member stays the same object as long as what it is made of does. */
function accessOf(session: Session, imageKey: Key | null): ApiAccess {
  if (access?.session === session && access.server.key === imageKey) return access;
  const { serverId, serverUrl: baseUrl, userId, key } = session;
  const api = getApi(baseUrl, key);
  const scope = access && isAccount(session, access.scope) ? access.scope : { serverId, userId };
  const known = access?.server;
  const same = known?.serverId === serverId && known.baseUrl === baseUrl && known.key === imageKey;
  const server = same ? known : { baseUrl, key: imageKey, serverId };
  access = { api, session, userId, scope, server };
  return access;
}

/** Pictures load by themselves, again and again: once another server answers there, they get no key. */
function useAccess(): ApiAccess | null {
  const session = useSession();
  const isStranger = useSeenServers(
    (seen) => !!session && seen[session.serverId]?.[session.serverUrl] === 'another',
  );
  return session && accessOf(session, isStranger ? null : session.key);
}

/** For screens that are only there while somebody is signed in. */
export function useApi(): ApiAccess {
  const access = useAccess();
  if (!access) throw new Error('useApi() needs a signed-in session');
  return access;
}

export const useImageServer = (): ImageServer | null => useAccess()?.server ?? null;

/**
 * For work on behalf of any saved account, in front or not. A refusal ends no session but the account's own, and only while
 * that is in front. Null when the account needs a new sign-in.
 */
export function accessFor(account: AccountScope): AccountAccess | null {
  const { accounts, session } = useSessionStore.getState();
  const found = isAccount(session, account) ? session : sessionOf(accounts, account);
  if (!found) return null;
  const { serverId, serverUrl: baseUrl, userId, key } = found;
  return {
    api: getApi(baseUrl, key),
    userId,
    scope: { serverId, userId },
    server: { baseUrl, key, serverId },
  };
}
