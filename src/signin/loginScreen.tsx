import type { AuthenticationResult } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { Redirect, usePathname } from 'expo-router';
import { useEffect, useRef, useState } from 'react';
import { Text, type TextInput, View } from 'react-native';
import { useStore } from 'zustand';
import { getApi } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { whileSigningIn } from '@/accounts/unauthorized';
import { authenticateByName, isQuickConnectEnabled } from '@/api/server';
import { goTo } from '@/navigation/goTo';
import { createGate } from '@/net/gates';
import { finishReinstall } from '@/servers/adoption';
import { openLanSettings } from '@/servers/discoveryBackend';
import { LanAccessHelp } from '@/servers/lanCards';
import { lanHelpAfterFailure, withLanRetry } from '@/servers/lanHelp';
import { type SignInTarget, signInTarget } from '@/servers/signInTarget';
import { isTV } from '@/theme/flags';
import { TITLE_GROWTH } from '@/theme/text';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { TextField } from '@/ui/textField';
import { CodePanel } from './codePanel';
import { ErrorText, FormPage, makeFormStyles, WIDE } from './formPage';
import { completeSignIn, expectedUser, meetAgain, signInErrorText } from './login';
import { createQuickConnect, type FinishSignIn } from './quickConnect';
import { NO_TROUBLE } from './serverEntry';

/** Turns the server's answer into the session, and leaves. */
function useFinish(target: SignInTarget) {
  const isAdding = usePathname().startsWith('/add-account');
  return async (answer: AuthenticationResult, isWanted: () => boolean): Promise<void> => {
    if (!(await completeSignIn(target, answer, isWanted))) return;
    const { session } = useSessionStore.getState();
    if (target.replaces && session) void finishReinstall(target.replaces, session);
    if (isAdding) goTo('/(tabs)/(home)');
  };
}

function usePasswordSignIn(target: SignInTarget, finish: FinishSignIn) {
  const { url, serverId } = target;
  const [loading, setLoading] = useState(false);
  const [trouble, setTrouble] = useState(NO_TROUBLE);
  const busy = useRef(false);
  const [gate] = useState(createGate);
  useEffect(() => gate.cancel, [gate]);

  async function signIn(userName: string, password: string): Promise<void> {
    if (busy.current || !userName) return;
    busy.current = true;
    setLoading(true);
    setTrouble(NO_TROUBLE);
    const token = gate.begin();
    const ask = async () => {
      await meetAgain(target);
      return authenticateByName(getApi(url, null), userName, password);
    };
    try {
      await whileSigningIn(serverId, async () =>
        finish(await withLanRetry(url, ask), () => gate.current(token)),
      );
      // Still loading: the screen is about to be left.
    } catch (failure) {
      const help = await lanHelpAfterFailure(url, failure);
      setTrouble({ help, text: help ? null : signInErrorText(failure) });
      setLoading(false);
      busy.current = false;
    }
  }
  return { loading, trouble, signIn, clearTrouble: () => setTrouble(NO_TROUBLE) };
}

const ASK_AGAIN_MS = 3000;

function useQuickConnect(target: SignInTarget, finish: FinishSignIn) {
  const { url } = target;
  const [{ store, ...actions }] = useState(() => createQuickConnect(getApi(url, null), target, finish));
  const { data: offered } = useQuery({
    queryKey: ['quickConnect', url],
    queryFn: () => isQuickConnectEnabled(getApi(url, null)),
    retry: true,
    retryDelay: ASK_AGAIN_MS,
  });
  const { cancel } = actions;
  useEffect(() => cancel, [cancel]);
  return { ...useStore(store), offered, ...actions };
}

function Login({ target }: { target: SignInTarget }) {
  const styles = useStyles(makeFormStyles);
  const [userName, setUserName] = useState(() => expectedUser(target));
  const [password, setPassword] = useState('');
  const passwordField = useRef<TextInput>(null);
  const finish = useFinish(target);
  const { loading, trouble, signIn, clearTrouble } = usePasswordSignIn(target, finish);
  const { phase, error, offered, start, cancel, forgetError } = useQuickConnect(target, finish);
  const [hadCode, setHadCode] = useState(false);
  if ('code' in phase && !hadCode) setHadCode(true);
  const submit = () => {
    forgetError();
    void signIn(userName.trim(), password);
  };
  const errorText = trouble.text ?? error;
  return (
    <FormPage>
      <View style={styles.head}>
        <Text accessibilityRole="header" maxFontSizeMultiplier={TITLE_GROWTH} style={styles.title}>
          Sign in
        </Text>
        <Text numberOfLines={2} style={styles.subtitle}>
          {target.version ? `${target.serverName} · Jellyfin ${target.version}` : target.serverName}
        </Text>
        <Text numberOfLines={2} style={styles.note}>
          {target.url.replace(/^https:\/\//, '')}
        </Text>
      </View>
      {'code' in phase ? (
        <CodePanel
          code={phase.code}
          serverId={target.serverId}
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
            preferredFocus={isTV && !!trouble.text}
          />
          {offered && (
            <Button
              containerStyle={WIDE}
              title="Use Quick Connect"
              icon="qrcode"
              variant="tonal"
              loading={phase.name === 'starting'}
              preferredFocus={isTV && hadCode}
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
  const [target] = useState(signInTarget);
  const isAdding = usePathname().startsWith('/add-account');
  if (!target) return <Redirect href={isAdding ? '/add-account' : '/sign-in'} />;
  return <Login target={target} />;
}
