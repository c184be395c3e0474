import { useQuery } from '@tanstack/react-query';
import { useApi } from '@/accounts/session';
import { CHECK_FRESH_MS, useIsAdministrator } from '@/admin/useIsAdministrator';
import { scopeKey } from '@/api/cache';
import { profileRows } from '@/registry/faces';
import { countPendingInvites, invitesSupported, openInvite } from './port';

function useInviteRow() {
  const { api, scope } = useApi();
  const { serverId } = scope;
  const isAdministrator = useIsAdministrator();
  const { data: pending } = useQuery({
    queryKey: [...scopeKey(scope), 'invite', 'pending'],
    queryFn: () => countPendingInvites(api, serverId),
    staleTime: CHECK_FRESH_MS,
    enabled: isAdministrator,
  });
  if (!isAdministrator) return null;
  return {
    icon: 'person.badge.plus',
    label: 'Invite someone',
    detail: pending ? `${pending} pending` : null,
    onPress: () => openInvite({ serverId }),
  } as const;
}

if (invitesSupported) profileRows.register({ id: 'invite', order: 10, useShown: useInviteRow });
