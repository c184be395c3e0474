import { clientIdentity, otaLabel, runningOta } from '@/accounts/identity';
import { device } from '@/platform/device';
import { Group, InfoRow } from '@/ui/settingsRows';

function versionText(): string {
  const { appVersion, buildNumber } = device;
  const version = appVersion || clientIdentity().version;
  return [buildNumber ? `${version} (${buildNumber})` : version, otaLabel(runningOta())]
    .filter(Boolean)
    .join(' · ');
}

export const DeviceSection = () => (
  <Group title="This device">
    <InfoRow icon="tv" label="Device" value={clientIdentity().device} />
    <InfoRow icon="square.stack" label="App version" value={versionText()} last />
  </Group>
);
