import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { isTrusted, type ServerAddress } from '@/accounts/addresses';
import type { SavedServer } from '@/accounts/book';
import { failureText, type ProbeResult, staleSince } from '@/accounts/probing';
import { useConnection } from '@/net/connection';
import { KIND_LABEL } from '@/net/connectionTexts';
import { createGate } from '@/net/gates';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { Chevron, Group, LeadingIcon, SettingsRow } from '@/ui/settingsRows';
import { makeSettingsStyles } from '@/ui/settingsStyles';
import { isLit, Touchable } from '@/ui/touchable';
import { findHomeAddress, type HomeAddress } from './addressLookup';
import { AddressSheet, type AddressTarget } from './addressSheet';
import { NoteRow, RowSeparator } from './rowParts';
import { acceptAddress, addOnTop, removeAddress } from './serverChanges';

const KIND = {
  internal: { icon: 'house', label: 'Internal' },
  external: { icon: 'globe', label: 'External' },
} as const;

/** The addresses of a server, in the order in which the app prefers them. */
export function AddressesSection({ server }: { server: SavedServer }) {
  const [target, setTarget] = useState<AddressTarget | null>(null);
  const { found, busy, find, dismiss } = useHomeAddress(server);
  const own = server.addresses.filter(isTrusted);
  const edit = (url: string | null) => {
    // What was found is no news once the addresses change.
    dismiss();
    setTarget({ url });
  };
  return (
    <Group
      title="Addresses"
      footer="The app tries every address at the same time and uses the first one in this list that answers. It sends your sign-in only to an address where this server answers."
    >
      {own.map((address, at) => (
        <AddressRow
          key={address.url}
          address={address}
          index={at}
          server={server}
          onPress={() => edit(address.url)}
        />
      ))}
      {server.addresses.map(
        (address) => !isTrusted(address) && <OfferRow key={address.url} url={address.url} server={server} />,
      )}
      {found && 'url' in found && (
        <FoundRow
          {...found}
          onAdd={() => {
            addOnTop(server.id, found.url);
            dismiss();
          }}
          onDismiss={dismiss}
        />
      )}
      {found && 'text' in found && <NoteRow text={found.text} />}
      <SettingsRow icon="plus" label="Add address" onPress={() => edit(null)} />
      <SettingsRow
        icon="magnifyingglass"
        label={busy ? 'Finding addresses' : 'Find addresses'}
        onPress={find}
        trailing={<View />}
        last
      />
      <AddressSheet
        server={server}
        target={target}
        onClose={(own) => setTarget((now) => (now === own ? null : now))}
      />
    </Group>
  );
}

/** Asks the server for its address at home; an answer that comes too late counts for nothing. */
function useHomeAddress(server: SavedServer) {
  const [found, setFound] = useState<HomeAddress | null>(null);
  const [busy, setBusy] = useState(false);
  const [gate] = useState(createGate);
  const running = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another server has another search
  useEffect(
    () => () => {
      gate.cancel();
      running.current = false;
      setBusy(false);
    },
    [server.id, gate],
  );
  async function find() {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    setFound(null);
    const token = gate.begin();
    const outcome = await findHomeAddress(server);
    if (!gate.current(token)) return;
    running.current = false;
    setBusy(false);
    setFound(outcome);
  }
  return { found, busy, find, dismiss: () => setFound(null) };
}

function statusOf(result: ProbeResult | undefined, stale: number | null): string {
  if (result?.ok) return `Answers in ${result.ms} ms`;
  if (stale !== null) return `Not reached since ${new Date(stale).toLocaleDateString()}`;
  return (result && failureText(result.reason)) ?? 'Not checked yet';
}

type AddressRowProps = { address: ServerAddress; index: number; server: SavedServer; onPress: () => void };

function AddressRow({ address, index, server, onPress }: AddressRowProps) {
  const { c } = useTheme();
  const rows = useStyles(makeSettingsStyles);
  const styles = useStyles(makeStyles);
  const { status, url: used, results } = useConnection(server.id);
  const [shownAt] = useState(Date.now);
  const { url, kind } = address;
  const result = results[url];
  const stale = result?.ok ? null : staleSince(address, shownAt);
  const isUsed = status === 'connected' && used === url;
  const line = statusOf(result, stale);
  return (
    <View style={styles.addressLine}>
      <Touchable
        kind="row"
        onPress={onPress}
        accessibilityRole="button"
        accessibilityLabel={`${index + 1}. ${url}, ${KIND_LABEL[kind]}. ${line}${isUsed ? '. In use' : ''}. Edit`}
        containerStyle={rows.flex}
        style={(state) => [rows.rowPad, isLit(state) && rows.rowPressed]}
      >
        <LeadingIcon name={KIND[kind].icon} />
        <View style={[rows.row, rows.rowBody]}>
          <View style={styles.texts}>
            <Text numberOfLines={2} style={styles.url}>
              {url}
            </Text>
            <Text numberOfLines={2} style={[styles.status, result && !result.ok && { color: c.warning }]}>
              {`${KIND[kind].label} · ${line}`}
            </Text>
          </View>
          {isUsed && (
            <Text maxFontSizeMultiplier={1.3} style={styles.badge}>
              In use
            </Text>
          )}
          <Chevron />
        </View>
      </Touchable>
      {stale !== null && server.addresses.filter(isTrusted).length > 1 && (
        <Button
          title="Remove"
          variant="smallTonal"
          accessibilityLabel={`Remove ${url}`}
          containerStyle={styles.remove}
          onPress={() => removeAddress(server.id, url)}
        />
      )}
      <RowSeparator />
    </View>
  );
}

/** Anybody on the network can claim to be this server: only the user knows. */
const OfferRow = ({ url, server: { id, name } }: { url: string; server: SavedServer }) => (
  <NoteRow text={`A server at ${url} says that it is ${name}. Use this address only if it is yours.`}>
    <Button
      title="Use this address"
      icon="plus"
      variant="smallTonal"
      onPress={() => acceptAddress(id, url)}
    />
    <Button title="Remove" variant="text" onPress={() => removeAddress(id, url)} />
  </NoteRow>
);

type FoundRowProps = { url: string; answers: boolean; onAdd: () => void; onDismiss: () => void };

function FoundRow({ url, answers, onAdd, onDismiss }: FoundRowProps) {
  const outcome = answers
    ? 'It answers from this device.'
    : 'It does not answer from this device now. This is usual when the server runs in a container; then enter the address of the computer instead.';
  return (
    <NoteRow text={`The server reports a home network address: ${url}. ${outcome}`}>
      <Button
        title={answers ? 'Add as internal address' : 'Add anyway'}
        icon="plus"
        variant={answers ? 'small' : 'smallTonal'}
        onPress={onAdd}
      />
      <Button title="Not now" variant="text" onPress={onDismiss} />
    </NoteRow>
  );
}

const makeStyles = createStyles(({ c }) => ({
  addressLine: { flexDirection: 'row', alignItems: 'center' },
  remove: { marginRight: isTvModern ? u(24) : scaled(spacing.lg) },
  texts: { flex: 1, gap: spacing.xxs },
  url: { ...(isTvModern ? tvFont(tvm.type.body) : font(type.body)), color: c.text },
  status: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta, { tabular: true }) : font(type.footnote, { tabular: true })),
    color: c.text2,
  },
  badge: {
    ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.caption1)),
    fontWeight: '600',
    color: c.success,
    backgroundColor: c.surface3,
    borderRadius: radius.pill,
    paddingHorizontal: scaled(spacing.sm),
    paddingVertical: 2,
    overflow: 'hidden',
  },
}));
