import { profileRows, services } from '@/registry/faces';
import { openRemote, remoteSupported, startRemoteTarget } from '@/remote/port';

if (remoteSupported)
  profileRows.register({
    id: 'remote',
    order: 30,
    useShown: () => ({ icon: 'iphone', label: 'Control a device', onPress: () => openRemote() }),
  });
services.register({ id: 'remoteTarget', order: 40, signedIn: true, start: startRemoteTarget });
