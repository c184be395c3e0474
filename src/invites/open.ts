import { router } from 'expo-router';

/** For an administrator, to let somebody into the server. */
export const openInvite = ({ serverId }: { serverId: string }): void =>
  router.push({ pathname: '/(tabs)/(home)/invite/[id]', params: { id: serverId } });
