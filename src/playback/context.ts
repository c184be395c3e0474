import { isTrusted } from '@/accounts/addresses';
import { type AccountScope, findServer } from '@/accounts/book';
import { type ApiClient, getApi } from '@/accounts/client';
import { clientIdentity } from '@/accounts/identity';
import { useSessionStore } from '@/accounts/session';
import { networkType } from '@/platform/network';
import type { StreamServer } from './streamAddress';

/** The signed-in account as a load needs it. */
export type PlayContext = { api: ApiClient; scope: AccountScope; server: StreamServer };

export function playContext(): PlayContext {
  const { session, accounts } = useSessionStore.getState();
  if (!session) throw new Error('Sign in to play.');
  const { serverUrl: baseUrl, serverId, userId, key } = session;
  return {
    api: getApi(baseUrl, key),
    scope: { serverId, userId },
    server: {
      baseUrl,
      key,
      deviceId: clientIdentity().deviceId,
      addresses: findServer(accounts, serverId)
        ?.addresses.filter(isTrusted)
        .map(({ url }) => url),
    },
  };
}

/** Which bit rate cap holds. */
export async function onCellular(): Promise<boolean> {
  try {
    return (await networkType()) === 'cellular';
  } catch {
    return false;
  }
}
