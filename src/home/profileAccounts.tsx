import { Text, View } from 'react-native';
import { type SavedServer, type SavedUser, startUrl } from '@/accounts/book';
import { useAccounts, useApi } from '@/accounts/session';
import { useConnection } from '@/net/connection';
import { openAddServer, switchAccount } from '@/servers/accountFlows';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { iconSize, radius, sizes, spacing, type } from '@/theme/tokens';
import { Avatar } from '@/ui/avatar';
import { Icon } from '@/ui/icon';
import { Checkmark } from '@/ui/settingsRows';
import { makeSheetStyles, SheetRow } from '@/ui/sheet';
import { isLit, Touchable } from '@/ui/touchable';
import { connectionPlace } from './connectionPlace';
import type { RunAfterMenu } from './profileMenu';

/** Who is signed in and how the server is reached; opens the list of accounts. */
export function AccountHeader({ open, onPress }: { open: boolean; onPress(): void }) {
  const { c } = useTheme();
  const styles = useStyles(makeStyles);
  const { session } = useApi();
  const { userName, serverName, serverId } = session;
  const place = connectionPlace(useConnection(serverId));
  const tone = { ok: c.success, warning: c.warning, muted: c.text3 }[place.tone];
  return (
    <Touchable
      kind="row"
      radius={radius.lg}
      accessibilityRole="button"
      accessibilityLabel={`${userName} on ${serverName}, ${place.text}`}
      accessibilityHint="Switch the account or the server"
      accessibilityState={{ expanded: open }}
      onPress={onPress}
      style={(state) => [styles.header, isLit(state) && styles.lit]}
    >
      <Avatar session={session} size={sizes.avatarLarge} />
      <View style={styles.names}>
        <Text numberOfLines={1} style={styles.user}>
          {userName}
        </Text>
        <View style={styles.line}>
          <Text numberOfLines={1} style={styles.server}>
            {serverName}
          </Text>
          <View style={styles.place}>
            <View style={[styles.dot, { backgroundColor: tone }]} />
            <Text numberOfLines={1} style={styles.server}>
              {place.text}
            </Text>
          </View>
        </View>
      </View>
      <Icon
        name={open ? 'chevron.up' : 'chevron.down'}
        size={scaled(iconSize.xs)}
        color={c.text3}
        weight="semibold"
      />
    </Touchable>
  );
}

export function AccountList({ run, close }: { run: RunAfterMenu; close(): void }) {
  const { c } = useTheme();
  const { group, rowText } = useStyles(makeSheetStyles);
  const { servers } = useAccounts();
  return (
    <View style={group}>
      {servers.flatMap((server) =>
        server.users.map((user) => (
          <AccountRow
            key={`${server.id}.${user.userId}`}
            server={server}
            user={user}
            run={run}
            close={close}
          />
        )),
      )}
      <SheetRow last accessibilityLabel="Add server or account" onPress={() => run(openAddServer)}>
        <Icon name="plus" size={scaled(iconSize.sm)} color={c.accent} />
        <Text numberOfLines={2} style={[rowText, { color: c.accent }]}>
          Add server or account
        </Text>
      </SheetRow>
    </View>
  );
}

type AccountRowProps = { server: SavedServer; user: SavedUser; run: RunAfterMenu; close(): void };

function AccountRow({ server, user, run, close }: AccountRowProps) {
  const { rowText } = useStyles(makeSheetStyles);
  const { session } = useApi();
  const scope = { serverId: server.id, userId: user.userId };
  const isActive = session.serverId === server.id && session.userId === user.userId;
  const picture = isActive ? session : { ...user, ...scope, serverUrl: startUrl(server) ?? '', key: null };
  return (
    <SheetRow
      accessibilityRole="radio"
      accessibilityLabel={`${user.userName} on ${server.name}`}
      checked={isActive}
      onPress={() => (isActive ? close() : run(() => switchAccount(scope)))}
    >
      <Avatar session={picture} size={scaled(30)} />
      <Text numberOfLines={2} style={rowText}>
        {`${user.userName} · ${server.name}`}
      </Text>
      {isActive && <Checkmark />}
    </SheetRow>
  );
}

const makeStyles = createStyles(({ c }) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: 64,
    padding: spacing.md,
    borderRadius: radius.lg,
    backgroundColor: c.surface,
  },
  lit: { backgroundColor: c.surface2 },
  names: { flex: 1, gap: spacing.xxs },
  user: { ...font(type.headline), color: c.text },
  line: { flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.sm },
  place: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  server: { ...font(type.subheadline), flexShrink: 1, color: c.text2 },
  dot: { width: 7, height: 7, borderRadius: radius.pill },
}));
