import { router, Stack } from 'expo-router';
import { useEffect } from 'react';
import { Text, View } from 'react-native';
import type { ConnectionMode } from '@/accounts/addresses';
import { type SavedServer, type SavedUser, startUrl } from '@/accounts/book';
import { useAccounts, useSession, useSessionStore } from '@/accounts/session';
import { goTo } from '@/navigation/goTo';
import { usePageParams } from '@/navigation/params';
import { networkSource, useConnection } from '@/net/connection';
import { serverSections, useEntries } from '@/registry/faces';
import { scaled } from '@/theme/text';
import { useStyles, useTheme } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { FocusCell, useFocusPlace } from '@/tvfocus/place';
import { Avatar } from '@/ui/avatar';
import type { IconName } from '@/ui/icon';
import { CheckRow } from '@/ui/settingsChoices';
import { ActionRow, Checkmark, Group, InfoRow, SettingsRow } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { EmptyState } from '@/ui/states';
import { isLit, Touchable } from '@/ui/touchable';
import {
  leavingKey,
  openAddUser,
  removeServerFlow,
  signOutUser,
  switchAccount,
  useLeaving,
} from './accountFlows';
import { AddressesSection } from './addressesEditor';
import { ConnectionStatus } from './connectionStatus';
import { RowSeparator, TextControl } from './rowParts';
import { changeServer, checkAgain } from './serverChanges';
import { SettingsPage } from './settingsPage';
import { WifiSection } from './wifiSection';

/** One saved server: how it is reached, and who uses it here. */
export function ServerScreen() {
  const { id } = usePageParams<{ id: string }>();
  const server = useAccounts().servers.find((it) => it.id === id);
  const { status } = useConnection(id);
  const isLeaving = useLeaving((leaving) => leaving[id]);
  const sections = useEntries(serverSections);
  useEffect(() => {
    if (status === 'unknown') checkAgain(id);
  }, [id, status]);
  if (!server)
    return (
      <>
        <Stack.Screen options={{ title: 'Server' }} />
        <EmptyState
          icon="server.rack"
          title="This server is not saved"
          message="It was removed from this device."
        />
      </>
    );
  return (
    <SettingsPage title={server.name}>
      <Group>
        <ConnectionStatus serverId={id} inset={false} />
      </Group>
      <AddressesSection server={server} />
      <ModeSection server={server} />
      {networkSource.available && <WifiSection server={server} />}
      <UsersSection server={server} />
      {sections.map(({ id: key, component: Section }) => (
        <Section key={key} serverId={id} />
      ))}
      <Group title="About">
        <InfoRow icon="server.rack" label="Name" value={server.name} />
        <InfoRow
          icon="info.circle"
          label="Version"
          value={server.version ? `Jellyfin ${server.version}` : 'Unknown'}
          last
        />
      </Group>
      <Group>
        <ActionRow label={isLeaving ? 'Removing…' : 'Remove server'} onPress={() => remove(id)} />
      </Group>
    </SettingsPage>
  );
}

async function remove(serverId: string): Promise<void> {
  const isInUse = useSessionStore.getState().session?.serverId === serverId;
  // The next account begins at Home.
  if (!(await removeServerFlow(serverId)) || isInUse) return;
  if (router.canGoBack()) router.back();
  else goTo('/(tabs)/(home)/settings');
}

const MODE_CHOICES: { value: ConnectionMode; label: string; icon: IconName }[] = [
  { value: 'auto', label: 'Automatic', icon: 'gauge' },
  { value: 'internal', label: 'Always internal', icon: 'house' },
  { value: 'external', label: 'Always external', icon: 'globe' },
];

function ModeSection({ server }: { server: SavedServer }) {
  return (
    <Group
      title="Connection"
      footer="Automatic uses the first address that answers. Always internal and Always external use only the addresses of that kind."
    >
      {MODE_CHOICES.map(({ value, label, icon }, at) => (
        <CheckRow
          key={value}
          icon={icon}
          label={label}
          checked={server.mode === value}
          last={at === MODE_CHOICES.length - 1}
          onPress={() => changeServer(server.id, () => ({ mode: value }))}
        />
      ))}
    </Group>
  );
}

function UsersSection({ server }: { server: SavedServer }) {
  const place = useFocusPlace(server.users, ({ userId }) => userId);
  return (
    <Group title="Users" footer="Tap a user to switch to it.">
      {server.users.map((user, at) => (
        <FocusCell key={user.userId} place={place} id={user.userId} index={at}>
          <UserRow server={server} user={user} />
        </FocusCell>
      ))}
      <SettingsRow icon="person.badge.plus" label="Add user" onPress={() => openAddUser(server.id)} last />
    </Group>
  );
}

function UserRow({ server, user }: { server: SavedServer; user: SavedUser }) {
  const { c } = useTheme();
  const styles = useStyles(makeSettingsStyles);
  const session = useSession();
  const isHere = session?.serverId === server.id;
  const isActive = isHere && session.userId === user.userId;
  const scope = { serverId: server.id, userId: user.userId };
  const isLeaving = useLeaving((leaving) => leaving[leavingKey(scope)]);
  const serverUrl = isHere ? session.serverUrl : (startUrl(server) ?? '');
  return (
    <View style={styles.row}>
      <Touchable
        kind="row"
        onPress={() => switchAccount(scope)}
        accessibilityRole="button"
        accessibilityLabel={isActive ? `${user.userName}, active` : `Switch to ${user.userName}`}
        containerStyle={styles.flex}
        style={(state) => [styles.row, styles.rowPad, isLit(state) && styles.rowPressed]}
      >
        <Avatar
          session={{ ...scope, ...user, serverUrl, key: null }}
          size={isTvModern ? u(48) : scaled(30)}
        />
        <Text numberOfLines={1} style={styles.label}>
          {user.userName}
        </Text>
        {isActive && <Checkmark />}
      </Touchable>
      <View style={{ paddingRight: isTvModern ? u(4) : scaled(spacing.lg) }}>
        <TextControl
          label={isLeaving ? 'Signing out…' : 'Sign out'}
          color={c.danger}
          accessibilityLabel={`Sign ${user.userName} out`}
          onPress={() => signOutUser(scope)}
        />
      </View>
      <RowSeparator />
    </View>
  );
}
