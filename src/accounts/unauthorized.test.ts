import axios from 'axios';
import { beforeEach, expect, test, vi } from 'vitest';
import { keyOf } from './keys';
import { useSessionStore } from './session';
import { beginSignIn, beginTokenChange, endDeadSession } from './unauthorized';

const baseUrl = 'http://den';
const rejected = { key: keyOf('kim-token'), baseUrl };
const ownServer = async () => ({ id: 'den' });
const usersMe = (status: number) => vi.spyOn(axios, 'get').mockResolvedValue({ status });

beforeEach(() => {
  for (const userId of ['ben', 'mara', 'kim'])
    useSessionStore.getState().signIn({
      serverUrl: baseUrl,
      serverId: 'den',
      serverName: 'Den',
      serverVersion: null,
      userId,
      userName: userId,
      userImageTag: null,
      token: `${userId}-token`,
    });
});
const users = () => useSessionStore.getState().accounts.servers[0]?.users.map((user) => user.userId);

test('ten refusals of one dead token end that session and no other', async () => {
  const asked = usersMe(401);
  const ended = await Promise.all(Array.from({ length: 10 }, () => endDeadSession(rejected, ownServer)));
  expect(ended.filter((session) => session?.userId === 'kim')).toHaveLength(1);
  expect(await endDeadSession(rejected, ownServer)).toBeNull();
  expect(users()).toEqual(['ben', 'mara']);
  expect(asked).toHaveBeenCalledTimes(1);
  expect(asked.mock.calls[0]?.[1]?.headers?.Authorization).toContain('Token="kim-token"');
});

test.each([
  ['the token is good', rejected, ownServer, 200],
  ['the user may not watch at this hour', rejected, ownServer, 403],
  ["another home's server answers", rejected, async () => ({ id: 'stranger' }), 401],
  ['the server has gone', rejected, () => Promise.reject(new Error('gone')), 401],
  ['it was the token of another account', { ...rejected, key: keyOf('mara-token') }, ownServer, 401],
])('the session stays when %s', async (_case, refusal, probe, status) => {
  usersMe(status);
  expect(await endDeadSession(refusal, probe)).toBeNull();
  expect(users()).toEqual(['ben', 'mara', 'kim']);
});

test.each([
  ['succeeds', 'kim-new', ['ben', 'mara', 'kim']],
  ['fails', null, ['ben', 'mara']],
])('a refusal waits for the sign-in that ended the token, which then %s', async (_case, token, left) => {
  usersMe(401);
  const end = beginTokenChange('D-EN');
  const outcome = endDeadSession(rejected, ownServer);
  await new Promise((resolve) => setTimeout(resolve));
  expect(users()).toEqual(['ben', 'mara', 'kim']);
  const { session, signIn } = useSessionStore.getState();
  if (session && token) signIn({ ...session, token });
  end();
  await outcome;
  expect(users()).toEqual(left);
});

test.each([
  ['is lost on its way', new Error('Network Error'), ['ben', 'mara', 'kim'], 'needed'],
  ['reaches a gateway whose server is silent', { status: 504 }, ['ben', 'mara', 'kim'], 'needed'],
  ['is refused', { status: 401 }, ['ben', 'mara'], undefined],
])('where a sign-in %s, the saved account is left with %o %o', async (_case, failure, left, signIn) => {
  usersMe(401);
  const end = beginSignIn('D-EN');
  end(failure);
  expect(await endDeadSession(rejected, ownServer)).toMatchObject({ userId: 'kim' });
  const { accounts, session, switchTo } = useSessionStore.getState();
  expect(users()).toEqual(left);
  expect(accounts.servers[0]?.users[2]?.signIn).toBe(signIn);
  expect([session?.userId, switchTo({ serverId: 'den', userId: 'kim' })]).toEqual(['ben', false]);
});

test.each([
  ['first', [0, 1]],
  ['last', [1, 0]],
])(
  'of two sign-ins at once one is lost on its way: no account is, also if the other ends %s',
  async (_case, order) => {
    usersMe(401);
    const { session, signIn } = useSessionStore.getState();
    const ends = [beginSignIn('den'), beginSignIn('den')];
    const failures = [undefined, new Error('Network Error')];
    for (const at of order) {
      // The lost one may have ended the token that the other brings.
      if (!failures[at] && session) signIn({ ...session, token: 'kim-new' });
      ends[at]?.(failures[at]);
    }
    expect(await endDeadSession({ key: keyOf('kim-new'), baseUrl }, ownServer)).toMatchObject({
      userId: 'kim',
    });
    expect(users()).toEqual(['ben', 'mara', 'kim']);
  },
);
