import { useQuery } from '@tanstack/react-query';
import { serverTime } from '@/accounts/clock';
import { useApi } from '@/accounts/session';
import { scopeKey } from '@/api/cache';
import { useIsAdministrator } from '@/api/rights';
import { desktop } from '@/platform/desktop';
import { profileRows, serverSections, services, signInWays } from '@/registry/faces';
import { InviteEntry } from './inviteEntry';
import { InviteSection } from './inviteSection';
import { getUsers } from './inviteUsers';
import { openInvite } from './open';
import { inviteEntries, readRecords } from './sentInvites';
import { openInviteLinks, startInviteServices } from './services';

function useInviteRow() {
  const { api, scope } = useApi();
  const { serverId } = scope;
  const isAdministrator = useIsAdministrator();
  const { data: pending } = useQuery({
    queryKey: [...scopeKey(scope), 'invite', 'pending'],
    async queryFn() {
      const records = readRecords();
      if (!records.some((it) => it.serverId === serverId)) return 0;
      const entries = inviteEntries(records, serverId, await getUsers(api), serverTime(serverId));
      return entries.filter(({ state }) => state === 'pending').length;
    },
    enabled: isAdministrator,
    meta: { isFleeting: true },
  });
  if (!isAdministrator) return null;
  return {
    icon: 'person.badge.plus',
    label: 'Invite someone',
    detail: pending ? `${pending} pending` : null,
    onPress: () => openInvite({ serverId }),
  } as const;
}

profileRows.register({ id: 'invite', order: 10, useShown: useInviteRow });
serverSections.register({ id: 'invite', order: 10, component: (props) => <InviteSection {...props} /> });
signInWays.register({ id: 'invite', order: 10, component: () => <InviteEntry /> });
if (desktop)
  services.register({ id: 'inviteLinks', order: 61, signedIn: false, start: () => openInviteLinks() });
services.register({ id: 'invites', order: 60, signedIn: true, start: () => startInviteServices() });
