import { useSessionStore } from '@/accounts/session';

/** An account of the server Den. */
export const signInAs = (userId: string): void =>
  useSessionStore.getState().signIn({
    serverUrl: 'http://localhost',
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId,
    userName: userId,
    userImageTag: null,
    token: userId,
  });
