import { expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { cleanCode, completeSignIn, isCompleteCode, quickConnectLink } from './login';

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
    token: 't',
  });
});
