import { use, useEffect, useRef } from 'react';
import { View } from 'react-native';
import { RowSeparator, TEXT_START, TextControl } from '@/servers/rowParts';
import { isTV } from '@/theme/flags';
import { scaled } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { spacing } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { focusView } from '@/tvfocus/engine';
import { TvFocusGuide } from '@/tvfocus/page';
import { TvRowScroll } from '@/tvfocus/scroll';
import { SwitchRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';
import { LABEL_TEXT } from './addressChoices';
import { Note } from './note';
import { NO_ADDRESS } from './sending';
import { TickRow } from './tickRow';
import type { NewInvite } from './useNewInvite';

const withoutScheme = (url: string) => url.replace(/^https?:\/\//i, '');

type OptionGroupsProps = {
  invite: NewInvite;
  /** An address is missing, and they stand so far down. */
  onWanted: (top: number) => void;
};

/** What the invited person may see and do, and how they reach the server. */
export function OptionGroups({ invite, onWanted }: OptionGroupsProps) {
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
      <Addresses invite={invite} onWanted={onWanted} />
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
        <TickRow
          key={id}
          label={name}
          checked={libraryIds?.includes(id) ?? true}
          onPress={() => toggleLibrary(id)}
          last={at === data.length - 1}
        />
      ))}
    </Group>
  );
}

function Addresses({ invite, onWanted }: OptionGroupsProps) {
  const { c } = useTheme();
  const { choices, isChosen, isVpn, timesMissed, libraries } = invite;
  const group = useRef<View>(null);
  const tvPage = use(TvRowScroll);
  const top = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each time that one is missed, and as the libraries above it come
  useEffect(() => {
    if (!timesMissed) return;
    if (isTV && group.current) {
      focusView(group.current);
      tvPage?.scrollTo(group.current);
    } else if (top.current) onWanted(top.current);
  }, [timesMissed, libraries.isPending]);
  return (
    <TvFocusGuide
      ref={group}
      autoFocus
      onLayout={({ nativeEvent: { layout } }) => {
        top.current = layout.y;
        // The libraries above may just have loaded.
        if (timesMissed && !isTV) onWanted(layout.y);
      }}
    >
      <Group
        title="Addresses in the invite"
        footer="The app of the person tries these addresses and uses the first one that answers. Home network addresses work only at your home."
      >
        {timesMissed > 0 && <Note warns text={NO_ADDRESS} />}
        {choices.map(({ url, label }, at) => {
          const isLast = at === choices.length - 1;
          const mayBeVpn = label === 'home' || isVpn(url);
          return (
            <View key={url}>
              <TickRow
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
    </TvFocusGuide>
  );
}

/** Below the texts of the row; a TV's control has room around its word. */
const MARK = {
  alignItems: 'flex-start',
  paddingLeft: TEXT_START - (isTvModern ? u(tvm.size.toolbarPadX) : isTV ? scaled(spacing.sm) : 0),
  paddingBottom: scaled(spacing.md),
} as const;
