import { useSession } from '@/accounts/session';
import { useIsAdministrator } from '@/api/rights';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { openInvite } from './open';

/** On the page of the server in use, for its administrators. */
export function InviteSection({ serverId }: { serverId: string }) {
  return useSession()?.serverId === serverId ? <InviteGroup serverId={serverId} /> : null;
}

function InviteGroup({ serverId }: { serverId: string }) {
  if (!useIsAdministrator()) return null;
  return (
    <Group footer="Add a person to this server and send them a link. They tap it, get the app and are signed in.">
      <SettingsRow
        icon="person.badge.plus"
        label="Invite someone"
        onPress={() => openInvite({ serverId })}
        last
      />
    </Group>
  );
}
