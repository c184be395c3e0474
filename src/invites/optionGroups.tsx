import { View } from 'react-native';
import { RowSeparator, TEXT_START, TextControl } from '@/servers/rowParts';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { CheckRow, SwitchRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';
import { LABEL_TEXT } from './addressChoices';
import { Note } from './note';
import type { NewInvite } from './useNewInvite';

const withoutScheme = (url: string) => url.replace(/^https?:\/\//i, '');

/** What the invited person may see and do, and how they reach the server. */
export function OptionGroups({ invite }: { invite: NewInvite }) {
  const { ownExtensions, withExtensions, setWithExtensions } = invite;
  const { allowDownloads, allowRemote } = invite.options;
  return (
    <>
      <Libraries invite={invite} />
      <Group title="Permissions" footer="The person is never an administrator.">
        <SwitchRow
          icon="arrow.down.circle"
          label="Allow downloads"
          value={allowDownloads}
          onChange={invite.setAllowDownloads}
        />
        <SwitchRow
          icon="globe"
          label="Allow access away from home"
          value={allowRemote}
          onChange={invite.setAllowRemote}
          last
        />
      </Group>
      <Addresses invite={invite} />
      {ownExtensions.length > 0 && (
        <Group
          title="Extensions"
          footer={`The person gets an offer to add them: ${ownExtensions.map(withoutScheme).join(', ')}`}
        >
          <SwitchRow
            icon="square.grid.2x2"
            label="Include my extensions"
            value={withExtensions}
            onChange={setWithExtensions}
            last
          />
        </Group>
      )}
    </>
  );
}

function Libraries({ invite }: { invite: NewInvite }) {
  const { libraries, toggleLibrary } = invite;
  const { libraryIds } = invite.options;
  const { data = [], isPending, isError } = libraries;
  const footer = libraryIds
    ? `${libraryIds.length} of ${data.length} libraries.`
    : 'All libraries, also new ones.';
  return (
    <Group title="Libraries" footer={footer}>
      {isPending && <Note text="Loading the libraries." />}
      {isError && <Note warns text="Could not load the libraries. All libraries stay on." />}
      {data.map(({ id, name }, at) => (
        <CheckRow
          key={id}
          multiple
          icon="square.stack"
          label={name}
          checked={libraryIds?.includes(id) ?? true}
          onPress={() => toggleLibrary(id)}
          last={at === data.length - 1}
        />
      ))}
    </Group>
  );
}

function Addresses({ invite }: { invite: NewInvite }) {
  const { c } = useTheme();
  const { choices, isChosen, isVpn } = invite;
  return (
    <Group
      title="Addresses in the invite"
      footer="The app of the person tries these addresses and uses the first one that answers. Home network addresses work only at your home."
    >
      {choices.map(({ url, label }, at) => {
        const isLast = at === choices.length - 1;
        const mayBeVpn = label === 'home' || isVpn(url);
        return (
          <View key={url}>
            <CheckRow
              multiple
              icon={label === 'home' ? 'house' : 'globe'}
              label={url}
              detail={LABEL_TEXT[label]}
              checked={isChosen(url)}
              onPress={() => invite.toggleAddress(url)}
              last={isLast || mayBeVpn}
            />
            {mayBeVpn && (
              <View style={MARK}>
                <TextControl
                  label={isVpn(url) ? 'Not a VPN address' : 'This is a VPN address (WireGuard)'}
                  color={c.accent}
                  onPress={() => invite.toggleVpn(url)}
                />
              </View>
            )}
            {mayBeVpn && !isLast && <RowSeparator />}
          </View>
        );
      })}
    </Group>
  );
}

/** Below the texts of the row; a TV's control has room around its word. */
const MARK = {
  alignItems: 'flex-start',
  paddingLeft: TEXT_START - (isTvModern ? u(tvm.size.toolbarPadX) : isTV ? scaled(spacing.sm) : 0),
  paddingBottom: scaled(spacing.md),
} as const;
