import type { UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import type { AvatarUser } from '@/ui/avatar';
import { adminKeys } from '../live';
import { useSince } from '../timeTexts';
import type { AdminTarget } from '../useAdminAccess';

const FRESH_MS = 30_000;

export const useUsers = (target: AdminTarget) =>
  useQuery({ queryKey: adminKeys.users(target), queryFn: target.api.users, staleTime: FRESH_MS });

/** When somebody was last there. Of the sign-in the server often has no date. */
export function useLastSeen({ LastActivityDate, LastLoginDate }: UserDto) {
  return { active: useSince(LastActivityDate) ?? 'never', signedIn: useSince(LastLoginDate) };
}

/** Servers show everybody's picture without a key. */
export const pictureOf = ({ serverId, serverUrl }: AdminTarget, user: UserDto): AvatarUser => ({
  serverId,
  serverUrl,
  userId: user.Id ?? '',
  userName: user.Name || '?',
  userImageTag: user.PrimaryImageTag ?? null,
  key: null,
});
