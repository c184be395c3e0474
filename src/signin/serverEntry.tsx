import { useIsFocused, usePathname } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { describeError } from '@/accounts/errors';
import { useAccounts } from '@/accounts/session';
import { storage } from '@/accounts/stores';
import { findServer } from '@/api/server';
import { setNoAccountOpen } from '@/navigation/offlineMode';
import { signInWays, useEntries } from '@/registry/faces';
import { askIfReinstalled } from '@/servers/adoption';
import { openLanSettings } from '@/servers/discoveryBackend';
import { useServerDiscovery } from '@/servers/discoveryState';
import type { FoundServer } from '@/servers/foundServers';
import { LanAccessHelp } from '@/servers/lanCards';
import { type LanHelpKind, lanHelpAfterFailure, withLanRetry } from '@/servers/lanHelp';
import { NearbyServers } from '@/servers/nearbyServers';
import { openSignIn } from '@/servers/signInTarget';
import { keepText } from '@/settings/keep';
import { scaled, TITLE_GROWTH } from '@/theme/text';
import { useStyles } from '@/theme/theme';
import { sizes } from '@/theme/tokens';
import { Button } from '@/ui/button';
import { LogoMark } from '@/ui/logoMark';
import { TextField } from '@/ui/textField';
import { ErrorText, FormPage, makeFormStyles, WIDE } from './formPage';
import { WithoutServer } from './withoutServer';

const LAST_URL_KEY = 'server.lastUrl';

/** What a failed step shows: help for the network, or else a text. */
export type Trouble = { help: LanHelpKind | null; text: string | null };
export const NO_TROUBLE: Trouble = { help: null, text: null };

function lookupErrorText(failure: unknown): string {
  const { kind, title, message } = describeError(failure);
  return kind === 'unknown' ? message : `${title}. ${message}`;
}

/** Finds the server behind an address and goes on to its sign-in. */
function useConnect(isAdding: boolean) {
  const [loading, setLoading] = useState(false);
  const [trouble, setTrouble] = useState(NO_TROUBLE);
  const running = useRef<{ address: string; stop: AbortController } | null>(null);

  async function find(address: string, signal: AbortSignal): Promise<void> {
    const { url, info } = await withLanRetry(address, () => findServer(address, signal));
    if (signal.aborted) return;
    keepText(LAST_URL_KEY, url);
    const id = info.Id ?? '';
    const replaces = await askIfReinstalled({ id, name: info.ServerName ?? '', url });
    if (signal.aborted) return;
    const serverName = info.ServerName || 'Jellyfin';
    openSignIn({ url, serverId: id, serverName, version: info.Version ?? null, replaces }, isAdding);
  }

  /** A second press changes nothing, another address takes over. */
  async function connect(address: string): Promise<void> {
    if (running.current?.address === address) return;
    running.current?.stop.abort();
    const own = { address, stop: new AbortController() };
    running.current = own;
    setLoading(true);
    setTrouble(NO_TROUBLE);
    let outcome = NO_TROUBLE;
    try {
      await find(address, own.stop.signal);
    } catch (failure) {
      const help = await lanHelpAfterFailure(address, failure);
      outcome = { help, text: help ? null : lookupErrorText(failure) };
    }
    if (running.current !== own) return;
    running.current = null;
    setTrouble(outcome);
    setLoading(false);
  }

  // Whoever has gone on to another page isn't called away from it.
  const isFocused = useIsFocused();
  useEffect(() => {
    if (!isFocused) return;
    return () => {
      running.current?.stop.abort();
      running.current = null;
      setLoading(false);
    };
  }, [isFocused]);
  return { loading, trouble, connect };
}

/** The first step of a sign-in: which server. */
export function ServerScreen() {
  const isAdding = usePathname().startsWith('/add-account');
  const styles = useStyles(makeFormStyles);
  const { servers } = useAccounts();
  const ways = useEntries(signInWays);
  const discovery = useServerDiscovery();
  const [start] = useState(() => (isAdding ? '' : (storage.getString(LAST_URL_KEY) ?? '')));
  const [address, setAddress] = useState(start);
  const { loading, trouble, connect } = useConnect(isAdding);
  useEffect(() => {
    if (!isAdding) setNoAccountOpen(true);
  }, [isAdding]);

  const choose = (server: FoundServer) => {
    setAddress(server.address);
    void connect(server.address);
  };
  const nearby = (
    <NearbyServers
      discovery={discovery}
      savedIds={servers.map(({ id }) => id)}
      isTyped={address !== start}
      onChoose={choose}
    />
  );
  const isPrimer = discovery.phase === 'primer';
  return (
    <FormPage>
      <View style={styles.head}>
        <LogoMark size={scaled(sizes.logoMark)} />
        <Text accessibilityRole="header" maxFontSizeMultiplier={TITLE_GROWTH} style={styles.title}>
          quorvane
        </Text>
        <Text style={styles.subtitle}>
          {isAdding ? 'Enter the address of the server to add.' : 'Enter your server address.'}
        </Text>
      </View>
      {isPrimer && nearby}
      <TextField
        label="Server address"
        placeholder="https://jellyfin.example.com"
        value={address}
        onChangeText={setAddress}
        autoCapitalize="none"
        autoCorrect={false}
        keyboardType="url"
        clearButtonMode="while-editing"
        returnKeyType="go"
        onSubmitEditing={() => connect(address)}
      />
      {trouble.text && <ErrorText>{trouble.text}</ErrorText>}
      {trouble.help && <LanAccessHelp kind={trouble.help} onOpenSettings={openLanSettings} />}
      <Button
        containerStyle={WIDE}
        title="Continue"
        onPress={() => connect(address)}
        loading={loading}
        disabled={!address.trim()}
        preferredFocus={!!start}
      />
      {!isPrimer && nearby}
      {!isAdding && ways.map(({ id, component: Way }) => <Way key={id} />)}
      <Text style={styles.note}>
        {discovery.phase === 'off'
          ? 'Quorvane is a client for Jellyfin. It connects only to the server you enter.'
          : 'Quorvane is a client for Jellyfin. It searches the local network only while this page is open.'}
      </Text>
      {!isAdding && <WithoutServer />}
    </FormPage>
  );
}
