import { useQuery } from '@tanstack/react-query';
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useApi } from '@/accounts/session';
import { adminSupported, openAdmin } from '@/admin/port';
import { scopeKey } from '@/api/cache';
import { isAdministrator } from '@/api/server';
import { downloadsSupported, useDownloadsStore } from '@/downloads/port';
import { extensionsSupported } from '@/extensions/port';
import { countPendingInvites, inviteAdminKey, invitesSupported, openInvite } from '@/invites/port';
import { openTabRoot } from '@/navigation/tabRoots';
import { openRemote, remoteSupported } from '@/remote/port';
import { signOutUser } from '@/servers/accountFlows';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, spacing, type } from '@/theme/tokens';
import { homeTogether, openTogetherSheet, useTogetherStore } from '@/together/port';
import { TvScrollView } from '@/tvfocus/scroll';
import { Icon } from '@/ui/icon';
import { makeSheetStyles, Sheet, SheetRow } from '@/ui/sheet';
import { AccountHeader, AccountList } from './profileAccounts';
import { type MenuRow, type MenuRowId, menuRows, roomPeople } from './profileRows';

/** Until the sheet is on its way out: what opens next mustn't come up behind it. */
const ACTION_DELAY_MS = 180;
const CHECK_STALE_MS = 60_000;

/** Runs an action once the menu has closed. */
export type RunAfterMenu = (action: () => void) => void;

/** The signed-in account, the others to change to, and what isn't in the tabs. */
export function ProfileMenu({ visible, onClose }: { visible: boolean; onClose(): void }) {
  const run: RunAfterMenu = (action) => {
    onClose();
    setTimeout(action, ACTION_DELAY_MS);
  };
  return (
    <Sheet visible={visible} doneLabel="Done" onClose={onClose}>
      <Menu run={run} close={onClose} />
    </Sheet>
  );
}

function Menu({ run, close }: { run: RunAfterMenu; close(): void }) {
  const styles = useStyles(makeStyles);
  const [accountsOpen, setAccountsOpen] = useState(false);
  return (
    <TvScrollView style={styles.scroll} contentContainerStyle={styles.content}>
      <AccountHeader open={accountsOpen} onPress={() => setAccountsOpen(!accountsOpen)} />
      {accountsOpen && <AccountList run={run} close={close} />}
      <MenuRows run={run} />
    </TvScrollView>
  );
}

function useMenuRows(): MenuRow[] {
  const { api, scope, session } = useApi();
  const admin = useQuery({
    queryKey: inviteAdminKey(scope),
    queryFn: () => isAdministrator(api),
    staleTime: CHECK_STALE_MS,
  }).data;
  const pendingInvites = useQuery({
    queryKey: [...scopeKey(scope), 'invite', 'pending'],
    queryFn: () => countPendingInvites(api, session.serverId),
    staleTime: CHECK_STALE_MS,
    enabled: admin === true,
  }).data;
  const records = Object.values(useDownloadsStore((state) => state.records));
  const rows = menuRows({
    admin: admin ?? null,
    pendingInvites: pendingInvites ?? null,
    together: homeTogether,
    roomPeople: useTogetherStore(roomPeople),
    remote: remoteSupported,
    downloads: downloadsSupported,
    downloadCount: records.filter(({ state }) => state === 'completed').length,
    active: records
      .filter(({ state }) => state === 'downloading' || state === 'queued' || state === 'preparing')
      .map(({ bytesDone = 0, bytesTotal }) => ({ done: bytesDone, total: bytesTotal })),
  });
  const isThere: Partial<Record<MenuRowId, boolean>> = {
    admin: adminSupported,
    invite: invitesSupported,
    extensions: extensionsSupported,
  };
  return rows.filter(({ id }) => isThere[id] !== false);
}

function MenuRows({ run }: { run: RunAfterMenu }) {
  const { scope } = useApi();
  const { serverId } = scope;
  const inRoom = useTogetherStore(roomPeople) !== null;
  const rows = useMenuRows();
  const actions: Record<MenuRowId, () => void> = {
    invite: () => openInvite({ serverId }),
    together: () => openTogetherSheet(inRoom ? 'room' : 'hub'),
    remote: () => openRemote(),
    downloads: () => openTabRoot('downloads'),
    admin: () => openAdmin(serverId),
    extensions: () => router.push('/(tabs)/(home)/extensions'),
    settings: () => router.push('/(tabs)/(home)/settings'),
    signout: () => void signOutUser(scope),
  };
  return (
    <View style={useStyles(makeSheetStyles).group}>
      {rows.map((row) => (
        <Row key={row.id} {...row} last={row === rows.at(-1)} onPress={() => run(actions[row.id])} />
      ))}
    </View>
  );
}

function Row({
  label,
  icon,
  detail,
  destructive,
  last,
  onPress,
}: MenuRow & { last: boolean; onPress(): void }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { rowText } = useStyles(makeSheetStyles);
  return (
    <SheetRow last={last} accessibilityLabel={detail ? `${label}, ${detail}` : label} onPress={onPress}>
      <Icon name={icon} size={scaled(iconSize.sm)} color={destructive ? c.danger : c.accent} />
      <Text numberOfLines={1} style={[rowText, destructive && { color: c.danger }]}>
        {label}
      </Text>
      {detail && (
        <Text numberOfLines={1} style={styles.detail}>
          {detail}
        </Text>
      )}
    </SheetRow>
  );
}

const makeStyles = createStyles(({ c }) => ({
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { gap: spacing.md },
  detail: { ...font(type.subheadline), color: c.text2, maxWidth: '50%' },
}));
