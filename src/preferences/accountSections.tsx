import { router } from 'expo-router';
import { Text, View } from 'react-native';
import { isTrusted } from '@/accounts/addresses';
import type { SavedServer } from '@/accounts/book';
import { useAccounts, useApi } from '@/accounts/session';
import { AdminShieldButton } from '@/admin/settingsGroup';
import { openAddServer } from '@/servers/accountFlows';
import { ConnectionStatus } from '@/servers/connectionStatus';
import { scaled } from '@/theme/text';
import { useStyles } from '@/theme/theme';
import { sizes } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Avatar } from '@/ui/avatar';
import { counted } from '@/ui/format';
import { Checkmark, Chevron, Group, SettingsRow } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';

/** Who is signed in, and how the server is reached. */
export function AccountSection() {
  const styles = useStyles(makeSettingsStyles);
  const { session } = useApi();
  return (
    <Group>
      <View style={[styles.row, styles.account]}>
        <Avatar session={session} size={isTvModern ? u(72) : scaled(sizes.avatarLarge)} />
        <View style={styles.flex}>
          <Text numberOfLines={1} style={styles.name}>
            {session.userName}
          </Text>
          <Text numberOfLines={1} style={styles.muted}>
            {session.serverName}
          </Text>
        </View>
      </View>
      <ConnectionStatus serverId={session.serverId} inset />
    </Group>
  );
}

export const QuickConnectSection = () => (
  <Group footer="Sign in on a TV or another device with a code, not a password.">
    <SettingsRow
      icon="qrcode"
      label="Quick Connect"
      onPress={() => router.push('/(tabs)/(home)/quick-connect')}
      last
    />
  </Group>
);

const contents = ({ addresses, users }: SavedServer) =>
  `${counted(addresses.filter(isTrusted).length, 'address', 'addresses')} · ${counted(users.length, 'user')}`;

export function ServersSection() {
  const { servers, active } = useAccounts();
  return (
    <Group
      title="Servers"
      footer="A server can have more than one address. The app uses the first address in the list that answers."
    >
      {servers.map((server) => (
        <SettingsRow
          key={server.id}
          icon="server.rack"
          label={server.name}
          value={contents(server)}
          trailing={
            <>
              <AdminShieldButton serverId={server.id} serverName={server.name} />
              {server.id === active?.serverId && <Checkmark />}
              <Chevron />
            </>
          }
          onPress={() => router.push({ pathname: '/(tabs)/(home)/server/[id]', params: { id: server.id } })}
        />
      ))}
      <SettingsRow icon="plus" label="Add server" onPress={openAddServer} last />
    </Group>
  );
}
