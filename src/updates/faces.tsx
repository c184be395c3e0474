import { deviceRows, hosts, services } from '@/registry/faces';
import { startUpdateChecks, updatesSupported } from './appUpdates';
import { UpdateCardHost } from './cardHost';
import { otaActive, startOtaChecks } from './ota';
import { UpdateSettingsRow } from './settingsRow';

if (updatesSupported || otaActive()) {
  services.register({ id: 'updates', order: 20, signedIn: false, start: startUpdateChecks });
  services.register({ id: 'ota', order: 21, signedIn: false, start: startOtaChecks });
  hosts.register({ id: 'updates', order: 60, signedIn: false, component: () => <UpdateCardHost /> });
  deviceRows.register({ id: 'updates', order: 10, component: () => <UpdateSettingsRow /> });
}
