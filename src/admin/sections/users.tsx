import type { UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useFocusEffect } from 'expo-router';
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { byAlphabet } from '@/basics/alphabet';
import { openInvite } from '@/invites/open';
import { isTV } from '@/theme/flags';
import { useStyles, useTheme } from '@/theme/theme';
import { FocusCell, useFocusPlace } from '@/tvfocus/place';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { Chevron, Group } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { isLit, Touchable } from '@/ui/touchable';
import { Badge } from '../kit/marks';
import { Split } from '../kit/split';
import { length, makeAdminStyles } from '../kit/styles';
import { openAdminUser } from '../navigation';
import type { AdminTarget } from '../useAdminAccess';
import { UserEditor } from '../users/editor';
import { pictureOf, useLastSeen, useUsers } from '../users/user';

/** Administrators first. */
const inOrder = (users: readonly UserDto[]): UserDto[] =>
  [...users].sort(
    (a, b) =>
      Number(!!b.Policy?.IsAdministrator) - Number(!!a.Policy?.IsAdministrator) || byAlphabet(a.Name, b.Name),
  );

/** Leads away to invite somebody, who is in the list when the page is back. */
function useInviting({ serverId }: AdminTarget, refetch: () => unknown) {
  const isInviting = useRef(false);
  useFocusEffect(() => {
    if (isInviting.current) void refetch();
    isInviting.current = false;
  });
  return () => {
    isInviting.current = true;
    openInvite({ serverId });
  };
}

/** The server's accounts. */
export function UsersSection({
  target,
  selected,
  onOpen,
}: {
  target: AdminTarget;
  selected?: string;
  onOpen?: (userId: string) => void;
}) {
  const { text, quiet } = useStyles(makeAdminStyles);
  const { rowPad, row } = useStyles(makeSettingsStyles);
  const { data, error, isError, refetch } = useUsers(target);
  const invite = useInviting(target, refetch);
  const users = inOrder(data ?? []);
  const place = useFocusPlace(users, ({ Id }) => Id ?? '');
  const open = onOpen ?? ((userId: string) => openAdminUser(target.serverId, userId));
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={5} />;
  return (
    <>
      <Button title="Invite someone" icon="person.badge.plus" variant="tonalAccent" onPress={invite} />
      <Group
        title={`Users · ${users.length}`}
        footer="Invite someone makes a new user and gives you one link to send."
      >
        {users.length === 0 && (
          <View style={[rowPad, row]}>
            <Text style={[text, quiet]}>No users.</Text>
          </View>
        )}
        {users.map((user, at) => (
          <FocusCell key={user.Id} place={place} id={user.Id ?? ''} index={at}>
            <UserRow
              user={user}
              target={target}
              selected={user.Id === selected}
              last={user === users.at(-1)}
              onPress={() => open(user.Id ?? '')}
            />
          </FocusCell>
        ))}
      </Group>
    </>
  );
}

/** The accounts, and the chosen one beside them. */
export function UsersSplit({ target }: { target: AdminTarget }) {
  const { data = [] } = useUsers(target);
  const [chosen, setChosen] = useState<string | null>(null);
  const users = inOrder(data);
  const shown = (users.find(({ Id }) => Id === chosen) ?? users[0])?.Id;
  return (
    <Split
      title={isTV ? 'Users' : undefined}
      column={<UsersSection target={target} selected={shown} onOpen={setChosen} />}
    >
      {shown ? (
        <UserEditor key={shown} target={target} userId={shown} embedded />
      ) : (
        <EmptyState icon="person.2" title="No user" />
      )}
    </Split>
  );
}

function UserRow({
  user,
  target,
  selected,
  last,
  onPress,
}: {
  user: UserDto;
  target: AdminTarget;
  selected: boolean;
  last: boolean;
  onPress: () => void;
}) {
  const { c } = useTheme();
  const rows = useStyles(makeSettingsStyles);
  const { wrap, note } = useStyles(makeAdminStyles);
  const { active, signedIn } = useLastSeen(user);
  const { IsAdministrator: isAdministrator, IsDisabled: isDisabled } = user.Policy ?? {};
  const roles = [isAdministrator && ', administrator', isDisabled && ', disabled'].filter(Boolean).join('');
  const spoken = `${user.Name}${roles}. Last active ${active}${signedIn ? `. Last sign-in ${signedIn}` : ''}`;
  return (
    <Touchable
      kind="row"
      single={!selected}
      onPress={onPress}
      accessibilityRole="button"
      accessibilityLabel={spoken}
      accessibilityState={{ selected }}
      style={(state) => [
        rows.rowPad,
        selected && { backgroundColor: c.accentSoft },
        isLit(state) && rows.rowPressed,
      ]}
    >
      <View style={isDisabled && FADED}>
        <Avatar session={pictureOf(target, user)} size={length(36, 60)} />
      </View>
      <View style={[rows.row, rows.rowBody, !last && rows.rowBorder]}>
        <View style={rows.flex}>
          <Text numberOfLines={1} style={[rows.label, isDisabled && { color: c.text3 }]}>
            {user.Name}
            {user.Id === target.userId && <Text style={[note, { color: c.accent }]}>{'  You'}</Text>}
          </Text>
          <Text numberOfLines={2} style={note}>
            {`Active ${active}${signedIn ? ` · Signed in ${signedIn}` : ''}`}
          </Text>
          {(isAdministrator || isDisabled) && (
            <View style={[wrap, BADGES]}>
              {isAdministrator && <Badge label="Admin" tone="accent" icon="checkmark.shield" />}
              {isDisabled && <Badge label="Disabled" tone="danger" icon="nosign" />}
            </View>
          )}
        </View>
        <Chevron />
      </View>
    </Touchable>
  );
}

const FADED = { opacity: 0.5 };
const BADGES = { marginTop: length(4, 6) };
