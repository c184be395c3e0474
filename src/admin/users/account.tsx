import type { UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { router } from 'expo-router';
import { useState } from 'react';
import { View } from 'react-native';
import { confirmDestructive } from '@/actions/confirm';
import { isTV } from '@/theme/flags';
import { SwitchRow } from '@/ui/settingsChoices';
import { ActionRow, Group, SettingsRow } from '@/ui/settingsRows';
import { ConfirmSheet, TextSheet } from '../kit/sheets';
import { adminKeys } from '../live';
import type { AdminTarget } from '../useAdminAccess';
import type { useAdminAction } from '../useAdminAction';
import { buildPolicyUpdate } from './policyRules';
import { PlaylistsLeftError } from './privatePlaylists';

type AccountProps = {
  user: UserDto;
  name: string;
  target: AdminTarget;
  /** Of the editor, so that rights are never saved twice at once. */
  actions: ReturnType<typeof useAdminAction>;
};

/** What takes effect at once: whether the account may be used, and with which password. */
export function AccountGroup({ user, name, target, actions }: AccountProps) {
  const { busy, run } = actions;
  const [isAsking, setAsking] = useState(false);
  const id = user.Id ?? '';
  const isOwn = id === target.userId;
  const isAdministrator = user.Policy?.IsAdministrator === true;
  const isEnabled = !user.Policy?.IsDisabled;
  // The server refuses an administrator both.
  const canSwitch = !isOwn && !(isAdministrator && isEnabled);
  const canRemovePassword = user.HasPassword !== false && !isAdministrator;
  const invalidate = [adminKeys.users(target)];

  const enable = async (on: boolean) => {
    const message = `${name} cannot sign in or play anything until you enable the account again. Open sessions end.`;
    if (!on && !(await confirmDestructive(`Disable ${name}?`, message, 'Disable'))) return;
    const change = { IsDisabled: !on };
    await run('policy', () => target.api.updatePolicy(id, (now) => buildPolicyUpdate(now, change)), {
      success: `${name} is ${on ? 'enabled' : 'disabled'}`,
      invalidate,
    });
  };
  const setPassword = async (password: string) => {
    const success = `New password set for ${name}`;
    const work = () => target.api.setPassword(id, password);
    if (await run('password', work, { success, icon: 'key', invalidate })) setAsking(false);
  };
  const removePassword = async () => {
    const message = `${name} can then sign in with no password. Do this only on a server that is not open to the internet.`;
    if (!(await confirmDestructive(`Remove the password of ${name}?`, message, 'Remove password'))) return;
    const success = `${name} has no password now`;
    await run('password', () => target.api.removePassword(id), { success, icon: 'key', invalidate });
  };
  return (
    <Group
      title="Account"
      footer={isOwn ? 'You cannot disable or delete the account that you use now.' : undefined}
    >
      {canSwitch && (
        <SwitchRow
          icon="person"
          label="Account enabled"
          value={isEnabled}
          // A row that is off would lose the remote's focus.
          disabled={busy('policy') && !isTV}
          onChange={enable}
        />
      )}
      <SettingsRow
        icon="key"
        label="Set a new password"
        last={!canRemovePassword}
        onPress={() => setAsking(true)}
      />
      {canRemovePassword && (
        <SettingsRow icon="key" label="Remove password" trailing={<View />} onPress={removePassword} last />
      )}
      <TextSheet
        visible={isAsking}
        secure
        title={`New password for ${name}`}
        label="New password"
        hint={`${name} signs in with this password from now on. Devices that are signed in must sign in again.`}
        action="Set password"
        busy={busy('password')}
        onSubmit={setPassword}
        onClose={() => setAsking(false)}
      />
    </Group>
  );
}

export function DeleteGroup({ user, name, target, actions, embedded }: AccountProps & { embedded: boolean }) {
  const { busy, run } = actions;
  const [isAsking, setAsking] = useState(false);
  const [leavesPlaylists, setLeavesPlaylists] = useState(false);
  const remove = async () => {
    const success = `${name} is deleted`;
    const invalidate = [adminKeys.users(target)];
    const work = () =>
      target.api.deleteUser(user.Id ?? '', leavesPlaylists).catch((failure) => {
        if (failure instanceof PlaylistsLeftError) setLeavesPlaylists(true);
        throw failure;
      });
    if (!(await run('delete', work, { success, icon: 'trash', invalidate }))) return;
    setAsking(false);
    if (!embedded && router.canGoBack()) router.back();
  };
  const close = () => {
    setAsking(false);
    setLeavesPlaylists(false);
  };
  // Nobody but the user can remove them, and in his name the app can't sign in while he is disabled.
  const remedy = user.Policy?.IsDisabled ? ' To remove them, enable the account first.' : '';
  return (
    <Group>
      <ActionRow label={`Delete ${name}`} onPress={() => setAsking(true)} />
      <ConfirmSheet
        visible={isAsking}
        title={`Delete ${name}?`}
        message={
          leavesPlaylists
            ? `The private playlists of ${name} could not be removed. Without the account, the next scan shows them to everybody.${remedy}`
            : 'The account, its settings, its watch history and its favourites are removed from the server. This cannot be undone.'
        }
        action={leavesPlaylists ? 'Delete anyway' : 'Delete user'}
        typed={name}
        busy={busy('delete')}
        onConfirm={remove}
        onClose={close}
      />
    </Group>
  );
}
