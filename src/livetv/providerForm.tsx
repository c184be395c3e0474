import { router, useNavigation } from 'expo-router';
import { type RefObject, useRef, useState } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { confirmDestructive } from '@/actions/confirm';
import { useIsAdministrator } from '@/api/rights';
import { iptvErrorText } from '@/iptv/errors';
import type { IptvProviderForm } from '@/iptv/form';
import { useProviders } from '@/iptv/hooks';
import { iptv } from '@/iptv/iptv';
import type { IptvKind } from '@/iptv/records';
import { goTo } from '@/navigation/goTo';
import { usePageParams } from '@/navigation/params';
import { SettingsPage } from '@/servers/settingsPage';
import { ErrorText, makeFormStyles, WIDE } from '@/signin/formPage';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { TextField, type TextFieldProps } from '@/ui/textField';
import { toast } from '@/ui/toast';
import { liveTvHref, shareHref, useLiveGroup } from './links';
import { SharedProvider } from './sharedProvider';

/** Adds a provider, or changes the one that the address names. */
export function ProviderScreen() {
  const { id, kind } = usePageParams<{ id?: string; kind?: string }>();
  const provider = useProviders().find((one) => one.id === id);
  if (provider?.sharedBy) return <SharedProvider provider={provider} sharer={provider.sharedBy.name} />;
  return <ProviderForm key={id} id={id || null} kind={kind === 'm3u' ? 'm3u' : 'xtream'} />;
}

const EMPTY = {
  name: '',
  server: '',
  username: '',
  password: '',
  playlistUrl: '',
  guideUrl: '',
  userAgent: '',
};
type Values = typeof EMPTY;

function startValues(form: IptvProviderForm | null): Values {
  if (!form) return EMPTY;
  const { name, userAgent } = form;
  const common = { ...EMPTY, name, userAgent: userAgent ?? '' };
  if (form.kind === 'm3u') return { ...common, playlistUrl: form.playlistUrl, guideUrl: form.guideUrl ?? '' };
  const { server, username, password } = form;
  return { ...common, server, username, password };
}

function formOf(
  kind: IptvKind,
  { name, userAgent, guideUrl, playlistUrl, ...login }: Values,
): IptvProviderForm {
  const common = { name, userAgent: userAgent || null };
  if (kind === 'm3u') return { kind, ...common, playlistUrl, guideUrl: guideUrl || null };
  return { kind, ...common, ...login };
}

const isFilled = (text: string) => text.trim() !== '';

const isComplete = (kind: IptvKind, values: Values, isKnown: boolean): boolean =>
  kind === 'm3u'
    ? isFilled(values.playlistUrl)
    : isFilled(values.server) && isFilled(values.username) && (isKnown || values.password !== '');

function ProviderForm({ id, kind: wantedKind }: { id: string | null; kind: IptvKind }) {
  const styles = useStyles(makeFormStyles);
  const [stored] = useState(() => (id ? iptv.formValues(id) : null));
  const [values, setValues] = useState(() => startValues(stored));
  const kind = stored?.kind ?? wantedKind;
  const isKnown = stored !== null;
  const canSave = isComplete(kind, values, isKnown);
  const { saving, error, save } = useSave(id, isKnown);
  const submit = () => {
    if (canSave) void save(formOf(kind, values));
  };
  const field = (name: keyof Values) => ({
    value: values[name],
    onChangeText: (text: string) => setValues((old) => ({ ...old, [name]: text })),
  });
  const title = isKnown ? 'Edit Provider' : kind === 'm3u' ? 'M3U Playlist' : 'Xtream Login';
  const address = useRef<TextInput>(null);
  const fields = { address, field, isKnown, onSubmit: submit };
  return (
    <SettingsPage title={title}>
      <View style={styles.column}>
        <TextField
          label="Name"
          placeholder={kind === 'm3u' ? 'Playlist' : 'Xtream'}
          autoCapitalize="words"
          maxLength={60}
          {...LEADS_ON}
          onSubmitEditing={() => address.current?.focus()}
          {...field('name')}
        />
        {kind === 'm3u' ? <PlaylistFields {...fields} /> : <LoginFields {...fields} />}
        <TextField
          label="User agent (optional)"
          placeholder="Only when the provider asks for one"
          autoCapitalize="none"
          autoCorrect={false}
          maxLength={256}
          {...field('userAgent')}
        />
        {error && <ErrorText>{error}</ErrorText>}
        <Button
          containerStyle={WIDE}
          title={saving ? 'Loading the channels' : isKnown ? 'Save' : 'Add provider'}
          loading={saving}
          disabled={!canSave}
          onPress={submit}
        />
        {saving && <Text style={styles.note}>A large list can take a minute.</Text>}
        {id && isKnown && <KnownActions id={id} disabled={saving} />}
      </View>
    </SettingsPage>
  );
}

/** One save at a time. Whoever has gone on to another page isn't called away from it. */
function useSave(id: string | null, isKnown: boolean) {
  const [saving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const isRunning = useRef(false);
  const group = useLiveGroup();
  const navigation = useNavigation();
  const save = async (form: IptvProviderForm) => {
    if (isRunning.current) return;
    isRunning.current = true;
    setSaving(true);
    setError(null);
    const saved = isKnown ? 'Provider saved' : 'Provider added';
    try {
      await iptv.save(form, id);
      toast(saved, { icon: 'checkmark' });
      if (navigation.isFocused()) {
        if (isKnown) router.back();
        else goTo(liveTvHref(group));
      }
    } catch (failure) {
      setError(iptvErrorText(failure));
    }
    isRunning.current = false;
    setSaving(false);
  };
  return { saving, error, save };
}

type FieldsProps = {
  /** The first of them. */
  address: RefObject<TextInput | null>;
  field(name: keyof Values): Pick<TextFieldProps, 'value' | 'onChangeText'>;
  isKnown: boolean;
  onSubmit(): void;
};

const ADDRESS = {
  autoCapitalize: 'none',
  autoCorrect: false,
  keyboardType: 'url',
} as const;

/** The keyboard stays while it leads from field to field. */
const LEADS_ON = { returnKeyType: 'next', submitBehavior: 'submit' } as const;

function LoginFields({ address, field, isKnown, onSubmit }: FieldsProps) {
  const username = useRef<TextInput>(null);
  const password = useRef<TextInput>(null);
  return (
    <>
      <TextField
        ref={address}
        label="Server address"
        placeholder="http://provider.example.com:8080"
        {...ADDRESS}
        {...LEADS_ON}
        onSubmitEditing={() => username.current?.focus()}
        {...field('server')}
      />
      <TextField
        ref={username}
        label="User name"
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="username"
        {...LEADS_ON}
        onSubmitEditing={() => password.current?.focus()}
        {...field('username')}
      />
      <TextField
        ref={password}
        label="Password"
        placeholder={isKnown ? 'Unchanged' : undefined}
        secureTextEntry
        autoComplete="current-password"
        returnKeyType="go"
        onSubmitEditing={onSubmit}
        {...field('password')}
      />
    </>
  );
}

function PlaylistFields({ address, field, onSubmit }: FieldsProps) {
  const guide = useRef<TextInput>(null);
  return (
    <>
      <TextField
        ref={address}
        label="Playlist address"
        placeholder="https://provider.example.com/playlist.m3u"
        {...ADDRESS}
        {...LEADS_ON}
        onSubmitEditing={() => guide.current?.focus()}
        {...field('playlistUrl')}
      />
      <TextField
        ref={guide}
        label="Guide address (XMLTV, optional)"
        placeholder="From the playlist when empty"
        {...ADDRESS}
        returnKeyType="go"
        onSubmitEditing={onSubmit}
        {...field('guideUrl')}
      />
    </>
  );
}

const REMOVES =
  'Its channels, favourites, recently watched, films and series, watch positions, audio and subtitle choices and saved login are removed from this device.';

function KnownActions({ id, disabled }: { id: string; disabled: boolean }) {
  const group = useLiveGroup();
  const shares = useIsAdministrator();
  const remove = async () => {
    if (!(await confirmDestructive('Remove provider?', REMOVES, 'Remove'))) return;
    await iptv.remove(id);
    toast('Provider removed', { icon: 'trash' });
    goTo(liveTvHref(group));
  };
  return (
    <>
      {shares && (
        <Button
          variant="text"
          title="Share with…"
          disabled={disabled}
          onPress={() => router.push(shareHref(group, id))}
        />
      )}
      <Button variant="text" title="Remove provider" disabled={disabled} onPress={() => void remove()} />
    </>
  );
}
