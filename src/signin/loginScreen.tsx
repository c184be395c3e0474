import type { AuthenticationResult } from '@jellyfin/sdk/lib/generated-client/models';
import { Redirect, router, useLocalSearchParams, usePathname } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { useStore } from 'zustand';
import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { beginTokenChange } from '@/accounts/unauthorized';
import { authenticateByName, isQuickConnectEnabled } from '@/api/server';
import type { LoginParams } from '@/servers/accountFlows';
import { finishReinstall } from '@/servers/adoption';
import { openLanSettings } from '@/servers/discoveryBackend';
import { LanAccessHelp } from '@/servers/lanCards';
import { lanHelpAfterFailure, withLanRetry } from '@/servers/lanHelp';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { TextField } from '@/ui/textField';
import { CodePanel } from './codePanel';
import { ErrorText, FormPage, makeFormStyles, WIDE } from './formPage';
import { completeSignIn, signInErrorText } from './login';
import { createQuickConnect } from './quickConnect';
import { NO_TROUBLE } from './serverEntry';

/** Turns the server's answer into the session, and leaves. */
function useFinish({ url, serverId, serverName, version, replaces }: LoginParams) {
  const isAdding = usePathname().startsWith('/add-account');
  return (answer: AuthenticationResult): void => {
    completeSignIn({ url, serverId, serverName, version: version || null }, answer);
    const { session } = useSessionStore.getState();
    if (replaces && session) void finishReinstall(replaces, session);
    if (isAdding) router.dismissTo('/(tabs)/(home)');
  };
}

function usePasswordSignIn({ url, serverId }: LoginParams, finish: (answer: AuthenticationResult) => void) {
  const [loading, setLoading] = useState(false);
  const [trouble, setTrouble] = useState(NO_TROUBLE);
  const busy = useRef(false);

  async function signIn(userName: string, password: string): Promise<void> {
    if (busy.current || !userName) return;
    busy.current = true;
    setLoading(true);
    setTrouble(NO_TROUBLE);
    const endTokenChange = beginTokenChange(serverId);
    try {
      finish(await withLanRetry(url, () => authenticateByName(getApi(url, null), userName, password)));
      // Still loading: the screen is about to be left.
    } catch (failure) {
      const help = await lanHelpAfterFailure(url, failure);
      setTrouble({ help, text: help ? null : signInErrorText(failure) });
      setLoading(false);
      busy.current = false;
    }
    endTokenChange();
  }
  return { loading, trouble, signIn, clearTrouble: () => setTrouble(NO_TROUBLE) };
}

function useQuickConnect({ url, serverId }: LoginParams, finish: (answer: AuthenticationResult) => void) {
  const [{ store, ...actions }] = useState(() => createQuickConnect(getApi(url, null), serverId, finish));
  const { cancel } = actions;
  const [offered, setOffered] = useState(false);
  useEffect(() => {
    void isQuickConnectEnabled(getApi(url, null)).then(setOffered);
    return cancel;
  }, [url, cancel]);
  return { ...useStore(store), offered, ...actions };
}

function Login({ params }: { params: LoginParams }) {
  const styles = useStyles(makeFormStyles);
  const [userName, setUserName] = useState('');
  const [password, setPassword] = useState('');
  const passwordField = useRef<TextInput>(null);
  const finish = useFinish(params);
  const { loading, trouble, signIn, clearTrouble } = usePasswordSignIn(params, finish);
  const { phase, error, offered, start, cancel, forgetError } = useQuickConnect(params, finish);
  const submit = () => {
    forgetError();
    void signIn(userName.trim(), password);
  };
  const errorText = trouble.text ?? error;
  return (
    <FormPage>
      <View style={styles.head}>
        <Text accessibilityRole="header" style={styles.title}>
          Sign in
        </Text>
        <Text numberOfLines={2} style={styles.subtitle}>
          {params.version ? `${params.serverName} · Jellyfin ${params.version}` : params.serverName}
        </Text>
      </View>
      {'code' in phase ? (
        <CodePanel
          code={phase.code}
          serverId={params.serverId}
          approved={phase.name === 'finishing'}
          onCancel={cancel}
        />
      ) : (
        <>
          <TextField
            label="Username"
            value={userName}
            onChangeText={setUserName}
            autoCapitalize="none"
            autoCorrect={false}
            autoComplete="username"
            textContentType="username"
            returnKeyType="next"
            submitBehavior="submit"
            onSubmitEditing={() => passwordField.current?.focus()}
          />
          <TextField
            ref={passwordField}
            label="Password"
            value={password}
            onChangeText={setPassword}
            secureTextEntry
            autoComplete="current-password"
            textContentType="password"
            returnKeyType="go"
            onSubmitEditing={submit}
          />
          {errorText && <ErrorText>{errorText}</ErrorText>}
          {trouble.help && <LanAccessHelp kind={trouble.help} onOpenSettings={openLanSettings} />}
          <Button
            containerStyle={WIDE}
            title="Sign in"
            onPress={submit}
            loading={loading}
            disabled={!userName.trim()}
          />
          {offered && (
            <Button
              containerStyle={WIDE}
              title="Use Quick Connect"
              icon="qrcode"
              variant="tonal"
              loading={phase.name === 'starting'}
              onPress={() => {
                clearTrouble();
                start();
              }}
            />
          )}
        </>
      )}
    </FormPage>
  );
}

/** The second step of a sign-in: who. */
export function LoginScreen() {
  const {
    url = '',
    serverId = '',
    serverName = '',
    version = '',
    replaces,
  } = useLocalSearchParams<Partial<LoginParams>>();
  const isAdding = usePathname().startsWith('/add-account');
  if (!url) return <Redirect href={isAdding ? '/add-account' : '/sign-in'} />;
  return <Login params={{ url, serverId, serverName, version, replaces }} />;
}
