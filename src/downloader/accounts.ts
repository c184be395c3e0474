import { isUnder, sameServerId } from '@/accounts/addresses';
import { type AccountScope, findServer, findUser, startUrl } from '@/accounts/book';
import { type ApiClient, getApi } from '@/accounts/client';
import { clientIdentity } from '@/accounts/identity';
import { tokenFor, useSessionStore } from '@/accounts/session';
import { isOwnServer } from '@/accounts/wrongServer';
import { activeServer } from '@/downloads/lookups';
import type { DownloadRecord } from '@/downloads/records';
import { isOffline } from '@/net/reachability';

// Downloads of every signed-in account go on side by side, each with its own server and token.

export type DownloadContext = {
  api: ApiClient;
  userId: string;
  serverId: string;
  /** What addresses of streams and pictures are built from. */
  server: { baseUrl: string; token: string; deviceId: string; serverId: string };
};

type Owned = Pick<DownloadRecord, 'serverId' | 'userId'>;

/** The signed-in account that a download belongs to. The first version of the records didn't know theirs. */
export function ownerOf({ serverId, userId }: Owned): AccountScope | null {
  const { accounts, session } = useSessionStore.getState();
  const server = findServer(accounts, serverId);
  if (!server) return null;
  if (userId) return findUser(accounts, { serverId, userId }) && { serverId: server.id, userId };
  const active = session && sameServerId(session.serverId, serverId) ? session.userId : undefined;
  const owner =
    active ?? server.users.find((it) => tokenFor({ serverId: server.id, userId: it.userId }))?.userId;
  return owner ? { serverId: server.id, userId: owner } : null;
}

/** On a long flight a whole queue would otherwise fail, one download after the other, until none is tried again. */
export const isCutOff = ({ serverId }: Owned): boolean => isOffline() && serverId === activeServer();

/** Of a download's account, else of the active one. */
export function contextFor(record?: Owned): DownloadContext {
  const { accounts, session } = useSessionStore.getState();
  if (!record && !session) throw new Error('Sign in to download.');
  const owner = record ? ownerOf(record) : session;
  const isActive = session && owner?.serverId === session.serverId && owner.userId === session.userId;
  const server = owner && findServer(accounts, owner.serverId);
  const baseUrl = isActive ? session.serverUrl : server && startUrl(server);
  const token = isActive ? session.token : owner && tokenFor(owner);
  if (!owner || !baseUrl || !token) throw new Error('Sign in to this server again to download.');
  const { serverId, userId } = owner;
  const { deviceId } = clientIdentity();
  return { api: getApi(baseUrl, token), userId, serverId, server: { baseUrl, token, deviceId, serverId } };
}

/** Whether a download may go on at an address: its server may answer elsewhere by now, and a stranger's there. */
export function isServerAt(url: string, record: Owned): boolean {
  try {
    const { baseUrl, token } = contextFor(record).server;
    return isUnder(url, baseUrl) && isOwnServer(baseUrl, token);
  } catch {
    return false; // nobody is signed in there any more
  }
}
