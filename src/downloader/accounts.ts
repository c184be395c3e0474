import { sameServerId } from '@/accounts/addresses';
import { type AccountScope, findServer, findUser } from '@/accounts/book';
import { isStillAt } from '@/accounts/gatekeeper';
import { clientIdentity } from '@/accounts/identity';
import { type AccountAccess, accessFor, useSessionStore } from '@/accounts/session';
import { activeServer } from '@/downloads/lookups';
import type { DownloadRecord } from '@/downloads/records';
import { isOffline } from '@/net/reachability';

// Downloads of every signed-in account go on side by side, each with its own server and key.

export type DownloadContext = Pick<AccountAccess, 'api' | 'userId'> & {
  serverId: string;
  /** What addresses of streams and pictures are built from. */
  server: AccountAccess['server'] & { deviceId: string };
};

type Owned = Pick<DownloadRecord, 'serverId' | 'userId'>;

/** The signed-in account that a download belongs to. The first version of the records didn't know theirs. */
export function ownerOf({ serverId, userId }: Owned): AccountScope | null {
  const { accounts, session } = useSessionStore.getState();
  const server = findServer(accounts, serverId);
  if (!server) return null;
  if (userId) {
    const user = findUser(accounts, { serverId, userId });
    return user && user.signIn !== 'needed' ? { serverId: server.id, userId } : null;
  }
  const active = session && sameServerId(session.serverId, serverId) ? session.userId : undefined;
  const owner =
    active ?? server.users.find((it) => accessFor({ serverId: server.id, userId: it.userId }))?.userId;
  return owner ? { serverId: server.id, userId: owner } : null;
}

/** On a long flight a whole queue would otherwise fail, one download after the other, until none is tried again. */
export const isCutOff = ({ serverId }: Owned): boolean => isOffline() && serverId === activeServer();

/** Of a download's account, else of the active one. */
export function contextFor(record?: Owned): DownloadContext {
  const { session } = useSessionStore.getState();
  if (!record && !session) throw new Error('Sign in to download.');
  const owner = record ? ownerOf(record) : session;
  const access = owner && accessFor(owner);
  if (!access) throw new Error('Sign in to this server again to download.');
  const { api, userId, scope, server } = access;
  return {
    api,
    userId,
    serverId: scope.serverId,
    server: { ...server, deviceId: clientIdentity().deviceId },
  };
}

/** Whether a download may go on at an address: its server may answer elsewhere by now, and a stranger's there. */
export function isServerAt(url: string, record: Owned): boolean {
  try {
    const { baseUrl, key } = contextFor(record).server;
    return !!key && isStillAt(url, baseUrl, key);
  } catch {
    return false; // nobody is signed in there any more
  }
}
