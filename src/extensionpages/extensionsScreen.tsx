import { router } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { EXAMPLE_ADDRESS } from '@/extensions/install/loadManifest';
import { pendingUpdatesOf, useExtensionUpdates } from '@/extensions/install/pending';
import { requestInstall } from '@/extensions/install/request';
import { takesLinks } from '@/extensions/manifest';
import { safeHost } from '@/extensions/origin';
import { useExtensions } from '@/extensions/store';
import { SettingsPage } from '@/servers/settingsPage';
import { makeFormStyles, WIDE } from '@/signin/formPage';
import { features } from '@/theme/flags';
import { useStyles } from '@/theme/theme';
import { Button } from '@/ui/button';
import { Group, SettingsRow } from '@/ui/settingsRows';
import { TextField } from '@/ui/textField';
import { makeAddStyles } from './addStyles';
import { openPanel } from './links';

const ADD_NOTE =
  "Enter the address of the extension's server, or the link to its quorvane-extension.json file. Extensions add buttons, Home rows and pages from your own servers. They run no code in the app.";

/** The account's extensions, and a way to add one by its address. */
export function ExtensionsScreen() {
  const styles = useStyles(makeFormStyles);
  const { account, list } = useExtensions();
  const waiting = useExtensionUpdates((state) => pendingUpdatesOf(state, account));
  return (
    <SettingsPage title="Extensions">
      <Shortcuts />
      {list.length > 0 && (
        <Group title="Installed">
          {list.map(({ manifest: { id, name, baseUrl }, enabled }, at) => (
            <SettingsRow
              key={id}
              icon="square.grid.2x2"
              label={name}
              value={Object.hasOwn(waiting, id) ? 'Update available' : enabled ? safeHost(baseUrl) : 'Off'}
              onPress={() => router.push({ pathname: '/(tabs)/(home)/extensions/[id]', params: { id } })}
              last={at === list.length - 1}
            />
          ))}
        </Group>
      )}
      <AddGroup />
      {!list.length && <Text style={styles.note}>No extensions yet.</Text>}
    </SettingsPage>
  );
}

function Shortcuts() {
  const enabled = useExtensions(({ list }) => list).filter((installed) => installed.enabled);
  const canSend = enabled.some(({ manifest }) => takesLinks(manifest));
  const panels = features.extensionPanels
    ? enabled.flatMap(({ manifest }) =>
        (manifest.contributes.panels ?? []).map((panel) => ({ extension: manifest, panel })),
      )
    : [];
  if (!canSend && !panels.length) return null;
  return (
    <Group>
      {canSend && (
        <SettingsRow
          icon="globe"
          label="Send a link"
          onPress={() => router.push('/share')}
          last={!panels.length}
        />
      )}
      {panels.map(({ extension: { id, name }, panel }, at) => (
        <SettingsRow
          key={`${id}.${panel.id}`}
          icon="square.grid.2x2"
          label={panel.title}
          value={name === panel.title ? undefined : name}
          onPress={() => openPanel(id, panel.id)}
          last={at === panels.length - 1}
        />
      ))}
    </Group>
  );
}

function AddGroup() {
  const styles = useStyles(makeAddStyles);
  const [address, setAddress] = useState('');
  const isEmpty = !address.trim();
  const add = () => {
    if (isEmpty) return;
    void requestInstall([address]);
    setAddress('');
  };
  return (
    <Group title="Add an extension" footer={ADD_NOTE}>
      <View style={styles.block}>
        <TextField
          label="Address"
          placeholder={EXAMPLE_ADDRESS}
          value={address}
          onChangeText={setAddress}
          autoCapitalize="none"
          autoCorrect={false}
          keyboardType="url"
          returnKeyType="go"
          onSubmitEditing={add}
        />
        <Button title="Add" containerStyle={WIDE} disabled={isEmpty} onPress={add} />
      </View>
    </Group>
  );
}
