import { hosts, profileRows, services } from '@/registry/faces';
import { installPlayOn, remoteSupported } from '@/remote/port';
import { startRemoteTarget } from '@/remoteplay/target';
import { openPlayOn, openRemote } from './playOn';
import { PlayOnHost } from './playOnSheet';

if (remoteSupported) {
  installPlayOn((item) => openPlayOn(item));
  profileRows.register({
    id: 'remote',
    order: 30,
    useShown: () => ({ icon: 'iphone', label: 'Control a device', onPress: () => openRemote() }),
  });
  hosts.register({ id: 'playOn', order: 50, signedIn: true, component: () => <PlayOnHost /> });
} else services.register({ id: 'remoteTarget', order: 40, signedIn: true, start: () => startRemoteTarget() });
