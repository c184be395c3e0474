import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { iconSize, radius } from '@/theme/tokens';
import { Icon } from '@/ui/icon';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { Touchable } from '@/ui/touchable';
import { openAdmin } from './navigation';
import { useAdminServers } from './useAdminAccess';

/** The servers that can be administered from here. */
export function AdminSettingsGroup() {
  const servers = useAdminServers();
  if (!servers.length) return null;
  const isOnly = servers.length === 1;
  return (
    <Group
      title="Admin"
      footer="Sessions, users, libraries, scheduled tasks, logs and the server itself. Only for administrators."
    >
      {servers.map(({ serverId, serverName }) => (
        <SettingsRow
          key={serverId}
          icon="checkmark.shield"
          label={isOnly ? 'Admin' : serverName}
          value={isOnly ? serverName : undefined}
          last={serverId === servers.at(-1)?.serverId}
          onPress={() => openAdmin(serverId)}
        />
      ))}
    </Group>
  );
}

type Server = { serverId: string; serverName: string };

function ShieldButton({ serverId, serverName }: Server) {
  const { c } = useTheme();
  const servers = useAdminServers();
  if (!servers.some((server) => server.serverId === serverId)) return null;
  return (
    <Touchable
      kind="icon"
      radius={radius.sm}
      hitSlop={8}
      accessibilityRole="button"
      accessibilityLabel={`Admin of ${serverName}`}
      onPress={() => openAdmin(serverId)}
    >
      <Icon name="checkmark.shield" size={scaled(iconSize.sm)} color={c.accent} />
    </Touchable>
  );
}

/** In the row of a server that can be administered from here. */
export const AdminShieldButton = isTV ? () => null : ShieldButton;
