import { useState } from 'react';
import { Text, View } from 'react-native';
import { type AddressKind, guessKind, isTrusted, normalizeServerUrl } from '@/accounts/addresses';
import type { SavedServer } from '@/accounts/book';
import { isTV } from '@/theme/flags';
import { font, scaled } from '@/theme/text';
import { createStyles, useStyles } from '@/theme/theme';
import { spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvScrollView } from '@/tvfocus/scroll';
import { Button } from '@/ui/button';
import { Chip } from '@/ui/chip';
import { Sheet } from '@/ui/sheet';
import { TextField } from '@/ui/textField';
import { EXAMPLE_ADDRESS, hasScheme, lookUpAddress } from './addressLookup';
import { commitAddress, removeAddress, shiftAddress } from './serverChanges';

/** One opening of the sheet: on a listed address, or on none to add one. */
export type AddressTarget = { url: string | null };

type FormProps = {
  server: SavedServer;
  target: AddressTarget;
  /** Closes this opening only: a slow look-up may end after the next one began. */
  onClose: (target: AddressTarget) => void;
};

export function AddressSheet({
  target,
  ...form
}: Omit<FormProps, 'target'> & { target: AddressTarget | null }) {
  return (
    <Sheet
      visible={target !== null}
      title={target?.url ? 'Edit address' : 'Add address'}
      onClose={() => target && form.onClose(target)}
    >
      {target && <AddressForm key={target.url} {...form} target={target} />}
    </Sheet>
  );
}

const guessFromText = (text: string) => guessKind(hasScheme(text) ? text : `http://${text}`);

const KINDS = [
  { kind: 'internal', label: 'Internal', icon: 'house', description: 'Internal: home network' },
  { kind: 'external', label: 'External', icon: 'globe', description: 'External: internet' },
] as const;

function AddressForm({ server, target, onClose }: FormProps) {
  const styles = useStyles(makeStyles);
  const edited = server.addresses.find((it) => it.url === target.url);
  const [text, setText] = useState(edited?.url ?? '');
  const [kind, setKind] = useState<AddressKind>(edited?.kind ?? 'external');
  const [loading, setLoading] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [anyway, setAnyway] = useState<string | null>(null);

  const close = () => onClose(target);
  const commit = (url: string) => {
    if (commitAddress(server.id, target.url, { url, kind })) close();
    else setError('This address is in the list.');
  };
  const submit = async () => {
    const typed = text.trim();
    if (loading || !typed) return;
    setError(null);
    setAnyway(null);
    if (target.url && normalizeServerUrl(typed) === target.url) return commit(target.url);
    setLoading(true);
    const outcome = await lookUpAddress(typed, server.id);
    setLoading(false);
    if ('url' in outcome) return commit(outcome.url);
    setError(outcome.error);
    setAnyway(outcome.anyway);
  };
  return (
    <TvScrollView
      keyboardShouldPersistTaps="handled"
      style={styles.scroll}
      contentContainerStyle={styles.form}
    >
      <TextField
        label="Address"
        placeholder={EXAMPLE_ADDRESS}
        value={text}
        onChangeText={(typed) => {
          setText(typed);
          if (!target.url) setKind(guessFromText(typed));
        }}
        autoCapitalize="none"
        autoCorrect={false}
        keyboardType="url"
        returnKeyType="done"
        onSubmitEditing={submit}
      />
      <View accessibilityRole="radiogroup" style={styles.line}>
        {KINDS.map((it) => (
          <Chip
            key={it.kind}
            label={it.label}
            icon={it.icon}
            accessibilityLabel={it.description}
            selected={kind === it.kind}
            onPress={() => setKind(it.kind)}
          />
        ))}
      </View>
      <Text style={styles.hint}>
        Internal is an address on your home network. External is an address on the internet.
      </Text>
      {error && (
        <Text accessibilityRole="alert" style={styles.error}>
          {error}
        </Text>
      )}
      {anyway && (
        <Button
          containerStyle={styles.button}
          title="Save without a check"
          variant="tonal"
          onPress={() => commit(anyway)}
        />
      )}
      <Button
        containerStyle={styles.button}
        title={target.url ? 'Save' : 'Add'}
        loading={loading}
        disabled={!text.trim()}
        onPress={submit}
      />
      {target.url && <PlaceButtons server={server} url={target.url} onDone={close} onRefuse={setError} />}
    </TvScrollView>
  );
}

type PlaceButtonsProps = {
  server: SavedServer;
  url: string;
  onDone: () => void;
  onRefuse: (reason: string) => void;
};

function PlaceButtons({ server, url, onDone, onRefuse }: PlaceButtonsProps) {
  const styles = useStyles(makeStyles);
  const own = server.addresses.filter(isTrusted);
  const at = own.findIndex((it) => it.url === url);
  const move = (by: 1 | -1) => {
    shiftAddress(server.id, url, by);
    onDone();
  };
  const remove = () => {
    if (own.length <= 1) return onRefuse('A server needs one address. Add another address first.');
    removeAddress(server.id, url);
    onDone();
  };
  return (
    <View style={styles.line}>
      <Button
        title="Move up"
        icon="arrow.up"
        variant="smallTonal"
        disabled={at <= 0}
        onPress={() => move(-1)}
      />
      <Button
        title="Move down"
        icon="arrow.down"
        variant="smallTonal"
        disabled={at === own.length - 1}
        onPress={() => move(1)}
      />
      <Button title="Remove" icon="trash" variant="smallTonal" onPress={remove} />
    </View>
  );
}

const makeStyles = createStyles(({ c }) => ({
  // A TV's focused button grows beyond the form.
  scroll: { flexGrow: 0, marginHorizontal: isTV ? -spacing.lg : 0 },
  form: {
    gap: isTvModern ? u(24) : scaled(spacing.lg),
    paddingBottom: spacing.sm,
    ...(isTV && { paddingVertical: u(16), paddingHorizontal: spacing.lg }),
  },
  button: isTV ? { alignSelf: 'flex-start' } : {},
  line: { flexDirection: 'row', flexWrap: 'wrap', gap: isTvModern ? u(tvm.size.toolbarGap) : spacing.sm },
  hint: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.text2 },
  error: { ...(isTvModern ? tvFont(tvm.type.tileMeta) : font(type.footnote)), color: c.danger },
}));
