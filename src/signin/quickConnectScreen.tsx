import { useQuery } from '@tanstack/react-query';
import { useRef, useState } from 'react';
import { Text, View } from 'react-native';
import { sameServerId } from '@/accounts/addresses';
import { type Session, useApi } from '@/accounts/session';
import { scopeKey } from '@/api/cache';
import { authorizeQuickConnect, isQuickConnectEnabled } from '@/api/server';
import { usePageParams } from '@/navigation/params';
import { Card } from '@/servers/lanCards';
import { SettingsPage } from '@/servers/settingsPage';
import { isTV } from '@/theme/flags';
import { font, scaled, TITLE_GROWTH } from '@/theme/text';
import { createStyles, useStyles, useTheme } from '@/theme/theme';
import { radius, sizes, spacing, type } from '@/theme/tokens';
import { tvFont, tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { ROW_ICON } from '@/ui/settingsStyles';
import { LoadingState } from '@/ui/skeletons';
import { ErrorState } from '@/ui/states';
import { TextField } from '@/ui/textField';
import { ErrorText, makeFormStyles, WIDE } from './formPage';
import { approveErrorText, CODE_LENGTH, cleanCode, isCompleteCode } from './login';

type ConnectParams = { code?: string; server?: string };

/** Lets another device in as this user. */
export function QuickConnectScreen() {
  const { api, session, scope } = useApi();
  const styles = useStyles(makeStyles);
  const params = usePageParams<ConnectParams>();
  const {
    data: enabled,
    error,
    isPending,
    refetch,
  } = useQuery({
    queryKey: [...scopeKey(scope), 'quickConnect'],
    queryFn: () => isQuickConnectEnabled(api),
  });
  return (
    <SettingsPage title="Quick Connect">
      <View style={styles.column}>
        {isPending && <LoadingState rows={2} />}
        {enabled === undefined && error && <ErrorState error={error} onRetry={refetch} />}
        {enabled === false && (
          <Card
            icon="qrcode"
            title="Quick Connect is off"
            body={`${session.serverName} does not accept Quick Connect codes. An administrator can turn it on in the Jellyfin dashboard, under General.`}
          />
        )}
        {enabled && <Approval key={params.code} session={session} params={params} />}
      </View>
    </SettingsPage>
  );
}

type ApprovalStatus =
  { name: 'idle' } | { name: 'busy' } | { name: 'done'; code: string } | { name: 'error'; message: string };

function useApproval(start: string) {
  const { api, userId } = useApi();
  const [code, setCode] = useState(() => cleanCode(start));
  const [status, setStatus] = useState<ApprovalStatus>({ name: 'idle' });
  const busy = useRef(false);
  const type = (text: string) => {
    setCode(cleanCode(text));
    if (!busy.current) setStatus({ name: 'idle' });
  };
  const approve = async () => {
    if (busy.current || !isCompleteCode(code)) return;
    busy.current = true;
    setStatus({ name: 'busy' });
    try {
      if (await authorizeQuickConnect(api, code, userId)) {
        setStatus({ name: 'done', code });
        setCode('');
      } else {
        setStatus({ name: 'error', message: 'The server did not accept the code. Try again.' });
      }
    } catch (failure) {
      setStatus({ name: 'error', message: approveErrorText(failure) });
    }
    busy.current = false;
  };
  return { code, status, type, approve };
}

/** Anew for each code that a link brings. */
function Approval({
  session: { serverId, serverName, userName },
  params,
}: {
  session: Session;
  params: ConnectParams;
}) {
  const { c } = useTheme();
  const form = useStyles(makeFormStyles);
  const styles = useStyles(makeStyles);
  const { code, status, type, approve } = useApproval(params.code ?? '');
  const isForeign = !!params.server && !sameServerId(params.server, serverId);
  return (
    <>
      <Text style={styles.text}>
        Sign in on another device without a password. On that device, pick Quick Connect. Then type the code
        that it shows here.
      </Text>
      <TextField
        label="Code"
        accessibilityLabel="Quick Connect code"
        placeholder="000000"
        value={code}
        onChangeText={type}
        keyboardType="number-pad"
        inputMode="numeric"
        maxLength={CODE_LENGTH + 2}
        autoComplete="one-time-code"
        autoCorrect={false}
        returnKeyType="done"
        onSubmitEditing={approve}
        maxFontSizeMultiplier={TITLE_GROWTH}
        style={styles.code}
      />
      {status.name === 'error' && <ErrorText>{status.message}</ErrorText>}
      {status.name === 'done' && (
        <View accessibilityRole="alert" style={styles.done}>
          <Icon name="checkmark.circle.fill" size={ROW_ICON} color={c.success} />
          <Text style={[styles.text, styles.doneText]}>
            {`Code ${status.code} is approved. The other device now signs in as ${userName}.`}
          </Text>
        </View>
      )}
      {isForeign && status.name !== 'done' && (
        <Text accessibilityRole="alert" style={[styles.text, { color: c.warning }]}>
          {`This code is from a device that signs in to another server, not ${serverName}. Switch to an account on that server first.`}
        </Text>
      )}
      <Button
        containerStyle={WIDE}
        title="Approve"
        icon="checkmark"
        onPress={approve}
        loading={status.name === 'busy'}
        disabled={!isCompleteCode(code)}
      />
      <Text style={form.note}>
        {`Approve only codes from your own devices. The device gets full access to ${userName}.`}
      </Text>
    </>
  );
}

const makeStyles = createStyles(({ c }) => ({
  column: {
    width: '100%',
    maxWidth: isTvModern ? u(880) : scaled(sizes.formMaxWidth),
    alignSelf: isTV ? 'flex-start' : 'center',
    gap: isTvModern ? u(28) : scaled(spacing.xl),
  },
  text: { ...(isTvModern ? tvFont(tvm.type.body) : font(type.body)), color: c.text2 },
  code: isTvModern
    ? {
        ...tvFont({ ...tvm.type.pageTitle, letterSpacing: 8 }, { tabular: true }),
        minHeight: u(104),
        textAlign: 'center',
      }
    : {
        ...font({ ...type.title1, letterSpacing: 8 }, { tabular: true }),
        minHeight: scaled(sizes.fieldHeight + 14),
        textAlign: 'center',
      },
  done: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: scaled(spacing.md),
    padding: isTvModern ? u(24) : scaled(spacing.lg),
    borderRadius: isTvModern ? u(20) : scaled(radius.lg),
    backgroundColor: c.surface,
  },
  doneText: { flex: 1, color: c.text },
}));
