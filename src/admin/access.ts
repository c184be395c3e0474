import type { UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { QueryKey } from '@tanstack/react-query';
import type { SavedServer } from '@/accounts/book';
import { describeError } from '@/accounts/errors';
import { type AccountAccess, accessFor, type Session } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { isAdministrator } from '@/api/server';

// Whose account administers a server: any that is signed in on this device may do.

const ACCESS = 'access';
const FRESH_MS = 5 * 60_000;
const KEPT_MS = 30 * 60_000;

/** The saved accounts of a server that can be asked, the active one first. */
export function candidatesFor(server: SavedServer | null, session: Session | null): AccountAccess[] {
  if (!server) return [];
  const isActive = ({ userId }: { userId: string }) =>
    Number(session?.serverId === server.id && session.userId === userId);
  return server.users
    .flatMap(({ userId }) => accessFor({ serverId: server.id, userId }) ?? [])
    .sort((a, b) => isActive(b) - isActive(a));
}

const saysNo = (failure: unknown) => ['auth', 'forbidden'].includes(describeError(failure).kind);

/** Asks one account after the other. One that can't be asked may be an administrator: that is a failure, not a no. */
async function findAdministrator(candidates: readonly AccountAccess[]): Promise<string | null> {
  const failures: unknown[] = [];
  for (const { api, userId } of candidates) {
    try {
      if (await isAdministrator(api)) return userId;
    } catch (failure) {
      if (!saysNo(failure)) failures.push(failure);
    }
  }
  if (failures.length) throw failures[0];
  return null;
}

/** As far as it was heard before. */
export const knownAdministrator = (candidates: readonly AccountAccess[]): string | undefined =>
  candidates.find(
    ({ scope }) => queryClient.getQueryData<UserDto>(queryKeys.me(scope))?.Policy?.IsAdministrator,
  )?.userId;

/** Finds the administrator's user id. The settings and the server's pages share the answer. */
export const accessQuery = (serverId: string | undefined, candidates: readonly AccountAccess[]) => ({
  queryKey: ['admin', serverId ?? '', ACCESS, candidates.map(({ userId }) => userId).join()],
  queryFn: () => findAdministrator(candidates),
  staleTime: FRESH_MS,
  gcTime: KEPT_MS,
  enabled: candidates.length > 0,
});

/** Whoever is refused may have lost his rights since, or was signed out: the open pages then ask again. */
export function noteRefusal(failure: unknown): void {
  const predicate = ({ queryKey }: { queryKey: QueryKey }) => queryKey[2] === ACCESS;
  if (saysNo(failure))
    void queryClient.invalidateQueries({ queryKey: ['admin'], predicate }, { cancelRefetch: false });
}

/** Notes the refusals of all that the pages read. */
export const watchRefusals = (): (() => void) =>
  queryClient.getQueryCache().subscribe((event) => {
    if (event.type === 'updated' && event.action.type === 'error' && event.query.queryKey[0] === 'admin')
      noteRefusal(event.action.error);
  });
