import { findServer } from '@/accounts/book';
import { useAccounts } from '@/accounts/session';

/** Names a server by its id, also one that is no longer saved. */
export function useServerNames(): (serverId: string) => string {
  const accounts = useAccounts();
  return (serverId) => findServer(accounts, serverId)?.name ?? 'A removed server';
}
