import { useEffect, useRef, useState } from 'react';
import { ActivityIndicator, Text, View } from 'react-native';
import { chosenGrants, type GrantSwitches, install } from '@/extensions/install/install';
import {
  cancelInstallRequest,
  confirmInstallRequest,
  type InstallRequestEntry,
  pendingCandidates,
  useInstallRequest,
} from '@/extensions/install/request';
import { safeHost } from '@/extensions/origin';
import { goBack } from '@/navigation/goTo';
import { WIDE } from '@/signin/formPage';
import { isTV } from '@/theme/flags';
import { useStyles, useTheme } from '@/theme/theme';
import { Button } from '@/ui/button';
import { Icon } from '@/ui/icon';
import { Group } from '@/ui/settingsRows';
import { makeSettingsStyles, ROW_ICON } from '@/ui/settingsStyles';
import { toast, toastWarning } from '@/ui/toast';
import { makeConsentStyles } from './consentStyles';
import { ReadingStop, Summary } from './consentSummary';
import { ModalPage } from './modalPage';

const NO_CODE_NOTE =
  'Extensions show buttons, Home rows and pages from their own server. They run no code in Quorvane. You can turn one off or remove it in Settings at any time.';

const accountNote = (count: number) =>
  `You added ${count > 1 ? 'these extensions' : 'this extension'} on another device. Secret settings, such as keys, do not sync: enter them again in its settings on this device.`;

/** Shows what extensions want before they are installed or updated, and asks for the user's consent. */
export function ExtensionInstallScreen() {
  const styles = useStyles(makeConsentStyles);
  const { source, entries, loading, installing, notice } = useInstallRequest();
  /** By extension: only what the user has touched. */
  const [switches, setSwitches] = useState<Record<string, GrantSwitches>>({});
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      // Left by the back key, too, the request waits for no answer. What is being installed comes to its end.
      if (isOpen.current && !useInstallRequest.getState().installing) cancelInstallRequest();
      isOpen.current = false;
    };
  }, []);
  const close = () => {
    cancelInstallRequest();
    if (isOpen.current) goBack();
    isOpen.current = false;
  };

  const visible = entries.filter(({ done }) => !done);
  const pending = pendingCandidates(entries);
  const fromAccount = source === 'account';
  const confirm = async () => {
    const outcome = await confirmInstallRequest((candidate) =>
      install(candidate, chosenGrants(candidate, switches[candidate.manifest.id])),
    );
    if (outcome.kind === 'partial') toastWarning(outcome.message);
    if (outcome.kind === 'partial' && !isOpen.current) cancelInstallRequest();
    if (outcome.kind !== 'done') return;
    const { names } = outcome;
    const told = names.length === 1 ? `${names[0]} is on` : `${names.length} extensions are on`;
    toast(told, { icon: 'checkmark' });
    close();
  };
  const buttonTitle = () => {
    if (pending.length > 1) return `Add ${pending.length} extensions`;
    return pending[0]?.installed ? 'Update' : 'Add';
  };

  return (
    <ModalPage
      title={titleOf(fromAccount, visible)}
      closeLabel={fromAccount ? 'Not now' : 'Cancel'}
      modal={!isTV}
      onClose={close}
    >
      {visible.map((entry, at) =>
        entry.candidate ? (
          <Summary
            key={entry.input}
            stops={isTV && at > 0}
            candidate={entry.candidate}
            grants={chosenGrants(entry.candidate, switches[entry.candidate.manifest.id])}
            setGrant={(key, value) => {
              const id = entry.candidate?.manifest.id ?? '';
              setSwitches((old) => ({ ...old, [id]: { ...old[id], [key]: value } }));
            }}
          />
        ) : (
          <Unloaded key={entry.input} entry={entry} stops={isTV && at > 0} />
        ),
      )}
      {notice && (
        <Group>
          <Trouble text={notice} />
        </Group>
      )}
      {!loading && pending.length > 0 && (
        <View style={styles.action}>
          <Button title={buttonTitle()} containerStyle={WIDE} loading={installing} onPress={confirm} />
          {fromAccount && <Text style={styles.note}>{accountNote(pending.length)}</Text>}
          <Text style={styles.note}>{NO_CODE_NOTE}</Text>
        </View>
      )}
    </ModalPage>
  );
}

function titleOf(fromAccount: boolean, visible: readonly InstallRequestEntry[]): string {
  if (fromAccount) return 'From your account';
  if (visible.length > 1) return 'Add extensions';
  return visible[0]?.candidate?.installed ? 'Update extension' : 'Add extension';
}

function Unloaded({ entry: { input, error }, stops }: { entry: InstallRequestEntry; stops: boolean }) {
  const { c } = useTheme();
  const styles = useStyles(makeConsentStyles);
  if (error !== undefined)
    return (
      <Group title={safeHost(input)}>
        <ReadingStop isOn={stops}>
          <Trouble text={error} />
        </ReadingStop>
      </Group>
    );
  return (
    <View style={styles.loading}>
      <ActivityIndicator color={c.text2} />
      <Text style={styles.detail}>{`Loading ${input}`}</Text>
    </View>
  );
}

function Trouble({ text }: { text: string }) {
  const { c } = useTheme();
  const settings = useStyles(makeSettingsStyles);
  const styles = useStyles(makeConsentStyles);
  return (
    <View accessible accessibilityRole="alert" style={settings.rowPad}>
      <Icon name="exclamationmark.triangle" size={ROW_ICON} color={c.danger} />
      <View style={[settings.row, settings.rowBody]}>
        <Text style={styles.trouble}>{text}</Text>
      </View>
    </View>
  );
}
