import { router } from 'expo-router';
import { clientIdentity, otaLabel, runningOta } from '@/accounts/identity';
import { device } from '@/platform/device';
import { openUrl } from '@/platform/openUrl';
import { deviceRows, useEntries } from '@/registry/faces';
import { isTV } from '@/theme/flags';
import { joined } from '@/ui/format';
import { Group, InfoRow, SettingsRow } from '@/ui/settingsRows';
import { toast } from '@/ui/toast';
import { HELP_PAGE, PRIVACY_PAGE } from './maker';
import { versionLabel } from './reportText';

const version = () => joined(versionLabel(device), otaLabel(runningOta()));

/** A TV may have nothing that opens a page. */
const openPage = (url: string) =>
  void openUrl(url).catch(() => toast(`Open ${url} on another device.`, { icon: 'globe' }));

export function DeviceSection() {
  const rows = useEntries(deviceRows);
  return (
    <Group title="This device">
      <InfoRow icon="tv" label="Device" value={clientIdentity().device} />
      <InfoRow icon="square.stack" label="App version" value={version()} />
      {rows.map(({ id, component: Row }) => (
        <Row key={id} />
      ))}
      <SettingsRow icon="lock.fill" label="Privacy policy" onPress={() => openPage(PRIVACY_PAGE)} />
      <SettingsRow
        icon="info.circle"
        label="Help and support"
        onPress={() => openPage(HELP_PAGE)}
        last={isTV}
      />
      {!isTV && (
        <SettingsRow
          icon="exclamationmark.triangle"
          label="Report a problem"
          onPress={() => router.push('/(tabs)/(home)/report')}
          last
        />
      )}
    </Group>
  );
}
