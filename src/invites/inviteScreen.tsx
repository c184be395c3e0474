import { Stack } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { type ScrollView, View } from 'react-native';
import { findServer, type SavedServer } from '@/accounts/book';
import { useAccounts, useApi } from '@/accounts/session';
import { usePageParams } from '@/navigation/params';
import { SettingsPage } from '@/servers/settingsPage';
import { ErrorText, WIDE } from '@/signin/formPage';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { counted } from '@/ui/format';
import { Chevron, Group, SettingsRow } from '@/ui/settingsRows';
import { EmptyState } from '@/ui/states';
import { TextField } from '@/ui/textField';
import { addressWarning } from './addressChoices';
import { needsTunnel } from './inviteLink';
import { Note } from './note';
import { OptionGroups } from './optionGroups';
import { sendErrorText, sendInvite } from './sending';
import { SentCard } from './sentCard';
import { SentList } from './sentList';
import { type NewInvite, useNewInvite } from './useNewInvite';
import { type SentInvites, useSentInvites } from './useSentInvites';

const TITLE = 'Invite someone';
const NAME_MAX = 64;

/** An administrator invites somebody to the server in use. */
export function InviteScreen() {
  const { id } = usePageParams<{ id: string }>();
  const server = findServer(useAccounts(), id);
  const { session } = useApi();
  if (server && server.id === session.serverId) return <InvitePage server={server} />;
  return (
    <>
      <Stack.Screen options={{ title: TITLE }} />
      <EmptyState
        icon="server.rack"
        title="Switch to this server first"
        message="Invites use your account on this server."
      />
    </>
  );
}

function InvitePage({ server }: { server: SavedServer }) {
  const invite = useNewInvite(server);
  const page = useRef<ScrollView>(null);
  const sent = useSentInvites(server, invite);
  const link = sent.sent?.link;
  useEffect(() => {
    // The card of the new invite stands at the top. A TV's page goes with the focus.
    if (link && !isTV) page.current?.scrollTo({ y: 0 });
  }, [link]);
  const { isOpen, setOpen, sender } = invite;
  const { libraryIds } = invite.options;
  const allowed = libraryIds ? counted(libraryIds.length, 'library', 'libraries') : 'All libraries';
  const tunnel = needsTunnel(sender.addresses);
  return (
    <SettingsPage ref={page} title={TITLE}>
      {sent.sent && <SentCard sent={sent.sent} serverName={server.name} onDone={sent.close} />}
      <InviteForm server={server} invite={invite} sent={sent} />
      {addressWarning(sender.addresses) === 'home-only' && invite.options.allowRemote && (
        <Note
          warns
          text="These addresses work only on your home network. Away from home the person cannot connect. Open Options and add an internet, Tailscale or VPN address."
        />
      )}
      {tunnel && (
        <Note
          icon="info.circle"
          text={`The person must connect to your ${tunnel === 'tailscale' ? 'Tailscale' : 'VPN'} first. The invite tells them.`}
        />
      )}
      <Group>
        <SettingsRow
          icon="gearshape"
          label="Options"
          value={isOpen ? undefined : allowed}
          trailing={<Chevron open={isOpen} />}
          onPress={() => setOpen(!isOpen)}
          last
        />
      </Group>
      {isOpen && <OptionGroups invite={invite} onWanted={(y) => page.current?.scrollTo({ y })} />}
      <SentList
        entries={sent.entries.data}
        isError={sent.entries.isError}
        busyId={sent.busyId}
        onSendAgain={sent.again}
        onRevoke={sent.revoke}
      />
    </SettingsPage>
  );
}

const NEW = 'new';

function InviteForm({ server, invite, sent }: { server: SavedServer; invite: NewInvite; sent: SentInvites }) {
  const { api } = useApi();
  const [name, setName] = useState('');
  const [error, setError] = useState<string | null>(null);
  const send = () =>
    sent.change(NEW, async () => {
      setError(null);
      try {
        sent.show(await sendInvite(api, name, invite.sender, invite.options));
        setName('');
      } catch (failure) {
        setError(sendErrorText(failure, name));
        invite.noteMissing(invite.sender);
      }
    });
  return (
    <Group
      footer={`The person gets an account on ${server.name} and a link that signs them in. They set their own password after they join.`}
    >
      <View style={FORM}>
        <TextField
          label="Name"
          accessibilityLabel="Name of the person"
          placeholder="Nora Lindqvist"
          value={name}
          onChangeText={setName}
          autoCapitalize="words"
          autoCorrect={false}
          maxLength={NAME_MAX}
          returnKeyType="send"
          onSubmitEditing={send}
        />
        {error && <ErrorText>{error}</ErrorText>}
        <Button
          containerStyle={isTV ? AT_START : WIDE}
          title="Send invite"
          icon="person.badge.plus"
          loading={sent.busyId === NEW}
          disabled={!name.trim() || (sent.busyId !== null && sent.busyId !== NEW)}
          onPress={send}
        />
      </View>
    </Group>
  );
}

/** As wide as the card it would reach over its edge with the focus. */
const AT_START = { alignSelf: 'flex-start' } as const;
const FORM = { padding: scaled(spacing.lg), gap: scaled(spacing.lg) };
