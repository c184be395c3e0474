import { useQuery } from '@tanstack/react-query';
import { useApi } from '@/accounts/session';
import { scopeKey } from '@/api/cache';
import { isAdministrator } from '@/api/server';

/** For how long an answer of the server to an administrator's row stays fresh. */
export const CHECK_FRESH_MS = 60_000;

/** Is the account an administrator's? No, while nobody knows. */
export function useIsAdministrator(): boolean {
  const { api, scope } = useApi();
  const { data = false } = useQuery({
    queryKey: [...scopeKey(scope), 'invite', 'admin'],
    queryFn: () => isAdministrator(api),
    staleTime: CHECK_FRESH_MS,
  });
  return data;
}
