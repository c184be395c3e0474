import { useQueries, useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { findServer } from '@/accounts/book';
import { clientIdentity } from '@/accounts/identity';
import { useAccounts, useSession } from '@/accounts/session';
import { accessQuery, candidatesFor, knownAdministrator, watchRefusals } from './access';
import { type AdminApi, adminApi } from './operations';

/** The server that the pages act on, with the account that administers it. */
export type AdminTarget = {
  /** As the page's address gives it. */
  serverId: string;
  serverName: string;
  serverUrl: string;
  userId: string;
  api: AdminApi;
  ownDeviceId: string;
  /** Begins the key of each query of this target. */
  key: readonly string[];
};

export type AdminAccessState =
  | { status: 'ready'; target: AdminTarget }
  | { status: 'loading' }
  | { status: 'error'; error: unknown; retry: () => void }
  | { status: 'none'; reason: 'no-server' | 'no-account' | 'not-admin' };

export function useAdminAccess(serverId: string | undefined): AdminAccessState {
  const session = useSession();
  const server = findServer(useAccounts(), serverId ?? '');
  const candidates = candidatesFor(server, session);
  const access = useQuery(accessQuery(server?.id, candidates));
  useEffect(watchRefusals, []);

  if (!serverId || !server) return { status: 'none', reason: 'no-server' };
  if (!candidates.length) return { status: 'none', reason: 'no-account' };
  // Once it was heard, a line that is lost as it is asked again closes no page with what was typed there.
  if (access.data === undefined)
    return access.isError
      ? { status: 'error', error: access.error, retry: () => void access.refetch() }
      : { status: 'loading' };
  const administrator = candidates.find(({ userId }) => userId === access.data);
  if (!administrator) return { status: 'none', reason: 'not-admin' };
  const { userId, api } = administrator;
  return {
    status: 'ready',
    target: {
      serverId,
      serverName: server.name,
      serverUrl: administrator.server.baseUrl,
      userId,
      api: adminApi(api, userId),
      ownDeviceId: clientIdentity().deviceId,
      key: ['admin', serverId, userId],
    },
  };
}

/** The saved servers that can be administered from here, as far as it is known by now. */
export function useAdminServers(): { serverId: string; serverName: string }[] {
  const session = useSession();
  const { servers } = useAccounts();
  const answers = useQueries({
    queries: servers.map((server) => {
      const candidates = candidatesFor(server, session);
      // What the cache knows shows at once: a group that came later would push the page away under a finger.
      return { ...accessQuery(server.id, candidates), placeholderData: () => knownAdministrator(candidates) };
    }),
  });
  return servers
    .filter((_, at) => !!answers[at]?.data)
    .map(({ id, name }) => ({ serverId: id, serverName: name }));
}
