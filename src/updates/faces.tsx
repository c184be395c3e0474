import { deviceRows, hosts, services } from '@/registry/faces';
import { startUpdateChecks, updatesSupported } from './appUpdates';
import { UpdateCardHost } from './cardHost';
import { otaActive, startOtaChecks } from './ota';
import { UpdateSettingsRow } from './settingsRow';

const card = { id: 'updates', order: 60, signedIn: false, component: () => <UpdateCardHost /> };
const row = { id: 'updates', order: 10, component: () => <UpdateSettingsRow /> };

/** Whether anything updates itself here is asked after the first screen, which can do without the modules that know. */
function start() {
  if (!updatesSupported && !otaActive()) return;
  hosts.register(card);
  deviceRows.register(row);
  startUpdateChecks();
  startOtaChecks();
}

services.register({ id: 'updates', order: 20, signedIn: false, start });
