import { type AccountScope, type SavedServer, startUrl } from '@/accounts/book';
import { ApiClient, getApi } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { type Session, tokenFor } from '@/accounts/session';
import { createTraffic } from '@/accounts/traffic';
import { isAdministrator } from '@/api/server';
import { connectionOf } from '@/net/connection';

// Whose account administers a server: any that is signed in on this device may do.

const FRESH_MS = 5 * 60_000;
const KEPT_MS = 30 * 60_000;

/** A saved account of a server that can be asked. */
export type AdminCandidate = AccountScope & { userName: string; active: boolean };

/** The active account comes first. */
export function candidatesFor(server: SavedServer | null, session: Session | null): AdminCandidate[] {
  if (!server) return [];
  const { id: serverId } = server;
  return server.users
    .filter(({ userId }) => tokenFor({ serverId, userId }) !== null)
    .map(({ userId, userName }) => ({
      serverId,
      userId,
      userName,
      active: session?.serverId === serverId && session.userId === userId,
    }))
    .sort((a, b) => Number(b.active) - Number(a.active));
}

/** Where the session is, else what the last check of the addresses `found`. */
export function addressFor(
  server: SavedServer | null,
  session: Session | null,
  found: string | null,
): string | null {
  if (!server) return null;
  return session?.serverId === server.id ? session.serverUrl : (found ?? startUrl(server));
}

const nobody = { unauthorized() {}, answered() {}, lost() {} };
const ownClients = new Map<string, ApiClient>();

/**
 * Only the active account's requests count for the session: a refusal of another account signs nobody out, and its
 * failures don't say that the session's server is gone.
 */
export function apiFor(url: string, candidate: AdminCandidate): ApiClient {
  const token = tokenFor(candidate);
  if (candidate.active) return getApi(url, token);
  const key = `${url}|${token}`;
  const client = ownClients.get(key) ?? new ApiClient(createTraffic(url, token, nobody), token);
  ownClients.set(key, client);
  return client;
}

const saysNo = (failure: unknown) => ['auth', 'forbidden'].includes(describeError(failure).kind);

/** Asks one account after the other. One that can't be asked may be an administrator: that is a failure, not a no. */
export async function findAdministrator(
  url: string,
  candidates: readonly AdminCandidate[],
): Promise<string | null> {
  const failures: unknown[] = [];
  for (const candidate of candidates) {
    try {
      if (await isAdministrator(apiFor(url, candidate))) return candidate.userId;
    } catch (failure) {
      if (!saysNo(failure)) failures.push(failure);
    }
  }
  if (failures.length) throw failures[0];
  return null;
}

/** The administrator's user id. The settings and the server's pages share the answer. */
export function accessQuery(server: SavedServer | null, session: Session | null) {
  const candidates = candidatesFor(server, session);
  const addressNow = () => addressFor(server, session, connectionOf(server?.id ?? null).url);
  return {
    queryKey: ['admin', server?.id ?? '', 'access', candidates.map(({ userId }) => userId).join()],
    queryFn: () => findAdministrator(addressNow() ?? '', candidates),
    staleTime: FRESH_MS,
    gcTime: KEPT_MS,
    enabled: candidates.length > 0 && addressNow() !== null,
  };
}
