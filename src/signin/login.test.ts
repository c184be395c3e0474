import { expect, test, vi } from 'vitest';
import { getApi } from '@/accounts/client';
import { keyOf } from '@/accounts/keys';
import { useSessionStore } from '@/accounts/session';
import { authorizeQuickConnect, getCurrentUser } from '@/api/server';
import { type Account, startServer } from '../../tests/unit/server';
import { cleanCode, completeSignIn, dropSignIn, isCompleteCode, quickConnectLink } from './login';
import { createQuickConnect } from './quickConnect';

test('the link of a code holds its digits, however the code is written', () => {
  expect([cleanCode('48 29 13'), cleanCode('482-9137'), cleanCode('4 8')]).toEqual([
    '482913',
    '482913',
    '48',
  ]);
  expect(['48291', '482913', '4829137', '48291x'].map(isCompleteCode)).toEqual([false, true, false, false]);
  expect(quickConnectLink('482-913', 'a&b')).toBe('quorvane://quick-connect?code=482913&server=a%26b');
});

test("the server's answer becomes the session; an answer without token or user does not", () => {
  const target = { url: 'http://den', serverId: 'old', serverName: 'Den', version: null };
  expect(() => completeSignIn(target, { AccessToken: 't' })).toThrow('The server did not return a session.');
  expect(useSessionStore.getState().session).toBeNull();
  completeSignIn(target, { AccessToken: 't', ServerId: 'den', User: { Id: 'sam' } });
  expect(useSessionStore.getState().session).toEqual({
    serverUrl: 'http://den',
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId: 'sam',
    userName: 'User',
    userImageTag: null,
    key: keyOf('t'),
  });
});

test('a sign-in that was given up changes no account, and leaves no session on the server', async () => {
  const den = await startServer();
  const { api: _, token, ...family } = await den.account('family');
  useSessionStore.getState().signIn({ ...family, token });
  const target = { url: den.url, serverId: den.id, serverName: 'Den', version: null };
  const lateAnswer = ({ token, userId }: Account) =>
    dropSignIn(target, { AccessToken: token, ServerId: den.id, User: { Id: userId } });

  const guest = await den.account('guest', '');
  await lateAnswer(guest);
  await expect(getCurrentUser(guest.api)).rejects.toMatchObject({ response: { status: 401 } });
  // The server has ended the saved account's first token with this sign-in.
  const again = await den.account('family');
  await lateAnswer(again);
  const { session, accounts } = useSessionStore.getState();
  expect(session).toEqual({ ...family, key: again.key });
  expect(accounts.servers.flatMap(({ users }) => users.map(({ userName }) => userName))).toEqual([
    'User',
    'family',
  ]);
  await den.close();
});

test('a code that was approved just before the user gave up costs nobody the account', async () => {
  const den = await startServer();
  const { api, ...family } = await den.account('family');
  useSessionStore.getState().signIn(family);
  const target = { url: den.url, serverId: den.id, serverName: 'Den', version: null };
  const { store, start, cancel } = createQuickConnect(getApi(den.url, null), target, () => {});
  start();
  const code = await vi.waitUntil(() => {
    const { phase } = store.getState();
    return 'code' in phase && phase.code;
  });
  await authorizeQuickConnect(api, code, family.userId);
  cancel();
  await vi.waitFor(async () => {
    const { serverUrl, key } = useSessionStore.getState().session ?? family;
    expect((await getCurrentUser(getApi(serverUrl, key))).Name).toBe('family');
  });
  await den.close();
});
