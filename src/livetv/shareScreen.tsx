import { useEffect, useState } from 'react';
import { ActivityIndicator } from 'react-native';
import { useProviders } from '@/iptv/hooks';
import { iptv } from '@/iptv/iptv';
import type { ProviderShareChoice } from '@/iptv/sync/shares';
import type { ShareTargets } from '@/iptv/sync/sharing';
import { usePageParams } from '@/navigation/params';
import { SettingsPage } from '@/servers/settingsPage';
import { useTheme } from '@/theme/theme';
import { CheckRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';
import { toastWarning } from '@/ui/toast';

const FAILED = 'Cannot load the users of the server. Check the connection and try again.';
const NOTE =
  'The users get this provider on all their devices, with its login. They cannot see the password in the app, but they can use the provider, and admins of the server can read the login.';
const NOT_SAVED = 'The sharing was not saved. Check the connection and try again.';
const NOBODY: ProviderShareChoice = { everyone: false, users: [] };

/** An administrator chooses who else may use a provider. */
export function ShareScreen() {
  const { id } = usePageParams<{ id?: string }>();
  return id ? <Share key={id} id={id} /> : null;
}

function Share({ id }: { id: string }) {
  const { c } = useTheme();
  const [targets, setTargets] = useState<ShareTargets | 'failed' | null>(null);
  useEffect(() => {
    let isShown = true;
    iptv.shareTargets().then(
      (found) => isShown && setTargets(found),
      () => isShown && setTargets('failed'),
    );
    return () => {
      isShown = false;
    };
  }, []);
  return (
    <SettingsPage title="Share with">
      {targets === null && <ActivityIndicator size="large" accessibilityLabel="Loading" color={c.text2} />}
      {targets === 'failed' && <Group footer={FAILED}>{null}</Group>}
      {targets && targets !== 'failed' && (
        <Choice id={id} users={targets.users} stored={targets.choices[id] ?? NOBODY} />
      )}
    </SettingsPage>
  );
}

type ChoiceProps = { id: string; users: ShareTargets['users']; stored: ProviderShareChoice };

function Choice({ id, users, stored }: ChoiceProps) {
  const name = useProviders().find((provider) => provider.id === id)?.name;
  const [choice, setChoice] = useState(stored);
  const [saving, setSaving] = useState(false);
  const choose = async (next: ProviderShareChoice) => {
    if (saving) return;
    setSaving(true);
    setChoice(next);
    const shared = next.everyone || next.users.length ? next : null;
    try {
      await iptv.share(id, shared);
    } catch {
      setChoice(choice);
      toastWarning(NOT_SAVED);
    }
    setSaving(false);
  };
  const { everyone } = choice;
  const chosen = everyone ? users.map((user) => user.id) : choice.users;
  const toggle = (user: string) => {
    const others = chosen.filter((other) => other !== user);
    const isIn = others.length < chosen.length;
    return choose({ everyone: false, users: isIn ? others : [...chosen, user] });
  };
  return (
    <>
      <Group title={name ?? 'Provider'} footer={NOTE}>
        <CheckRow
          multiple
          icon="person.2"
          label="Everyone"
          value="Also users added later"
          checked={everyone}
          onPress={() => void choose({ everyone: !everyone, users: [] })}
          last
        />
      </Group>
      {users.length > 0 ? (
        <Group title="Users">
          {users.map(({ id: user, name }, at) => (
            <CheckRow
              multiple
              key={user}
              icon="person"
              label={name}
              checked={chosen.includes(user)}
              onPress={() => void toggle(user)}
              last={at === users.length - 1}
            />
          ))}
        </Group>
      ) : (
        <Group footer="This server has no other users.">{null}</Group>
      )}
    </>
  );
}
