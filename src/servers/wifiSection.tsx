import { useState } from 'react';
import { View } from 'react-native';
import { cleanSsids, parseSsidList, type WifiRule } from '@/accounts/addresses';
import type { SavedServer } from '@/accounts/book';
import { networkSource } from '@/net/connection';
import { scaled } from '@/theme/text';
import { spacing } from '@/theme/tokens';
import { u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Button } from '@/ui/button';
import { SwitchRow } from '@/ui/settingsChoices';
import { Group } from '@/ui/settingsRows';
import { TextField } from '@/ui/textField';
import { NoteRow } from './rowParts';
import { changeServer } from './serverChanges';

const FOOTER =
  'On these Wi-Fi networks the app uses the internal address. On other Wi-Fi networks and on cellular it uses the external address. When that address does not answer, the app uses the address that answers.';

/** The name of the Wi-Fi in use, or why it can't be told. */
async function currentWifi(): Promise<{ ssid: string } | { note: string }> {
  if (!(await networkSource.requestPermission()))
    return {
      note: 'Allow location access for Quorvane in Settings. Android tells apps the Wi-Fi name only with it.',
    };
  const network = await networkSource.snapshot();
  if (network?.type !== 'wifi') return { note: 'This device is not on Wi-Fi now.' };
  return network.ssid
    ? { ssid: network.ssid }
    : { note: 'The system did not tell the Wi-Fi name. Check that location access is on and precise.' };
}

/** Which Wi-Fi networks count as home. */
export function WifiSection({ server }: { server: SavedServer }) {
  const { wifi } = server;
  const [names, setNames] = useState(() => wifi.ssids.join(', '));
  const [note, setNote] = useState<string | null>(null);
  const keep = (patch: Partial<WifiRule>) =>
    changeServer(server.id, (now) => ({ wifi: { ...now.wifi, ...patch } }));

  const toggle = async (enabled: boolean) => {
    setNote(null);
    if (!enabled || (await networkSource.requestPermission())) return keep({ enabled });
    setNote(
      'The Wi-Fi rule needs location access. Android tells apps the Wi-Fi name only with it. Allow location for Quorvane in Settings, then try again.',
    );
  };
  const addCurrent = async () => {
    setNote(null);
    const current = await currentWifi();
    if ('note' in current) return setNote(current.note);
    const ssids = cleanSsids([...wifi.ssids, current.ssid]);
    setNames(ssids.join(', '));
    keep({ ssids });
  };
  const keepNames = () => keep({ ssids: parseSsidList(names) });
  return (
    <Group
      title="Wi-Fi rule"
      footer={server.mode === 'auto' ? FOOTER : 'The Wi-Fi rule works only in Automatic mode.'}
    >
      <SwitchRow
        icon="wifi"
        label="Use the internal address on home Wi-Fi"
        value={wifi.enabled}
        onChange={toggle}
        last={!wifi.enabled && !note}
      />
      {wifi.enabled && (
        <View style={{ gap: scaled(spacing.md), padding: isTvModern ? u(24) : scaled(spacing.lg) }}>
          <TextField
            label="Wi-Fi names"
            accessibilityLabel="Wi-Fi names, separated by commas"
            placeholder="Home, Home 5G"
            value={names}
            onChangeText={setNames}
            autoCapitalize="none"
            autoCorrect={false}
            returnKeyType="done"
            onBlur={keepNames}
            onSubmitEditing={keepNames}
          />
          <Button title="Use current Wi-Fi" icon="wifi" variant="smallTonal" onPress={addCurrent} />
        </View>
      )}
      {note && <NoteRow text={note} />}
    </Group>
  );
}
