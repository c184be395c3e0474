import { expect, test } from 'vitest';
import { doubtHomes, noteProbe } from '@/accounts/gatekeeper';
import { useSessionStore } from '@/accounts/session';
import { isServerAt } from './accounts';

test('in another home no download goes on before the server there has said who it is', () => {
  const home = 'http://nas';
  useSessionStore.getState().signIn({
    serverUrl: home,
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId: 'sam',
    userName: 'Sam',
    userImageTag: null,
    token: 'TOKEN',
  });
  const mayGoOn = () => isServerAt(`${home}/Items/1/Download`, { serverId: 'den', userId: 'sam' });
  noteProbe('den', { url: home, ok: true, ms: 5 });
  expect(mayGoOn()).toBe(true);
  doubtHomes();
  expect(mayGoOn()).toBe(false);
  noteProbe('den', { url: home, ok: true, ms: 5 });
  expect(mayGoOn()).toBe(true);
});
