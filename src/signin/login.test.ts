import type { UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test, vi } from 'vitest';
import { getApi } from '@/accounts/client';
import { keyOf } from '@/accounts/keys';
import { useSessionStore } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import { fetchMe } from '@/api/rights';
import { authorizeQuickConnect, getCurrentUser } from '@/api/server';
import type { AlertButton } from '@/platform/alert';
import { type Account, startServer } from '../../tests/unit/server';
import {
  cleanCode,
  completeSignIn,
  dropSignIn,
  isCompleteCode,
  meetAgain,
  quickConnectLink,
  signInErrorText,
} from './login';
import { createQuickConnect } from './quickConnect';

let isSame = false;
const questions: string[] = [];
vi.mock('@/platform/alert', () => ({
  showAlert(title: string, _: string, buttons: AlertButton[]) {
    questions.push(title);
    buttons.find(({ text }) => text === (isSame ? 'Yes' : 'No'))?.onPress?.();
  },
}));

test('the link of a code holds its digits, however the code is written', () => {
  expect([cleanCode('48 29 13'), cleanCode('482-9137'), cleanCode('4 8')]).toEqual([
    '482913',
    '482913',
    '48',
  ]);
  expect(['48291', '482913', '4829137', '48291x'].map(isCompleteCode)).toEqual([false, true, false, false]);
  expect(quickConnectLink('482-913', 'a&b')).toBe('quorvane://quick-connect?code=482913&server=a%26b');
});

test("the server's answer becomes the session, with the user's rights; one without token or user does not", async () => {
  const target = { url: 'http://den', serverId: 'den', serverName: 'Den', version: null };
  await expect(completeSignIn(target, { AccessToken: 't' })).rejects.toThrow('did not return a session');
  expect(useSessionStore.getState().session).toBeNull();
  const User = { Id: 'sam', Policy: { IsAdministrator: true } } as UserDto;
  await completeSignIn(target, { AccessToken: 't', ServerId: 'DEN', User });
  expect(queryClient.getQueryData(queryKeys.me({ serverId: 'den', userId: 'sam' }))).toBe(User);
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

test('what an account may see is compared with what it might before its new sign-in', async () => {
  const den = await startServer();
  const admin = await den.account('admin');
  const { api, token, ...scope } = await den.account('family');
  const target = { url: den.url, serverId: den.id, serverName: 'Den', version: null };
  const User = await fetchMe(api, scope);
  const films = queryKeys.recommendations(scope);
  queryClient.setQueryData(films, ['a film']);
  const Policy = { ...User.Policy, MaxParentalRating: 10 };
  await admin.api.post(`/Users/${scope.userId}/Policy`, Policy);
  await completeSignIn(target, {
    AccessToken: token,
    ServerId: den.id,
    User: { ...User, Policy } as UserDto,
  });
  await fetchMe(api, scope);
  expect(queryClient.getQueryData(films)).toBeUndefined();
  await den.close();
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
  // Where nobody can say whose server it was, the account must not be forgotten as one that was signed out.
  useSessionStore
    .getState()
    .updateServer(den.id, { addresses: [{ url: 'http://127.0.0.1:1', kind: 'internal' }] });
  await expect(den.account('family').then(lateAnswer)).rejects.toThrow();
  await den.close();
});

test('an answer that comes after that to a later sign-in leaves the account its newer token', async () => {
  const den = await startServer();
  const late = await den.account('family');
  const { api: _, ...family } = await den.account('family');
  useSessionStore.getState().signIn(family);
  const target = { url: den.url, serverId: den.id, serverName: 'Den', version: null };
  const lateAnswer = ({ token, userId }: Account) =>
    dropSignIn(target, { AccessToken: token, ServerId: den.id, User: { Id: userId } });
  await lateAnswer(late);
  expect(useSessionStore.getState().session?.key).toBe(keyOf(family.token));
  // Where the server can't say which one is good, the account must not be forgotten as one that was signed out.
  await den.fail({ path: '/Users/Me', drop: true, times: 1 });
  await expect(lateAnswer(late)).rejects.toThrow('Network Error');

  // The later sign-in, or a sign-out, may also come while the server is asked.
  const meanwhile = async (work: (account: Account) => void) => {
    const account = await den.account('family');
    await den.forget();
    await den.fail({ path: '/Users/Me', speed: 10_000, times: 1 });
    const over = lateAnswer(account);
    await vi.waitFor(async () => expect(await den.requests(/Me$/)).toHaveLength(1));
    work(await den.account('family'));
    await over;
  };
  let newest: Account | undefined;
  await meanwhile((account) => {
    newest = account;
    useSessionStore.getState().signIn(account);
  });
  expect(useSessionStore.getState().session?.key).toBe(newest?.key);
  await meanwhile(() => useSessionStore.getState().signOut());
  expect((await den.requests(/Logout/)).length).toBe(1);
  expect(useSessionStore.getState().switchTo({ serverId: den.id, userId: family.userId })).toBe(false);
  await den.close();
});

test('who answers where another server was found gets no password', async () => {
  const den = await startServer();
  const refusal = await meetAgain({ url: den.url, serverId: 'barn' }).catch(signInErrorText);
  expect(refusal).toBe('Another server answered here than a moment ago. Try again.');
  await expect(meetAgain({ url: den.url, serverId: den.id })).resolves.toBeUndefined();
  await den.close();
});

test('a code that was approved just before the user gave up costs nobody the account', async () => {
  const den = await startServer();
  const { api, ...family } = await den.account('family');
  useSessionStore.getState().signIn(family);
  const target = { url: den.url, serverId: den.id, serverName: 'Den', version: null };
  const { store, start, cancel } = createQuickConnect(getApi(den.url, null), target, async () => {});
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

test('a server that gives the id of a saved one gets nothing that is meant for that', async () => {
  const { getState } = useSessionStore;
  const [den, clone] = await Promise.all([startServer(), startServer()]);
  expect(clone.id).toBe(den.id);
  getState().removeServer(den.id);
  const { api: _, ...family } = await den.account('family');
  getState().signIn(family);
  const saved = () =>
    getState()
      .accounts.servers.find(({ id }) => id === den.id)
      ?.addresses.map(({ url }) => url);
  const signIn = async (server: typeof den, url = server.url, ServerId = server.id) => {
    const { token, userId, api } = await server.account('admin');
    const target = { url, serverId: den.id, serverName: 'Den', version: null };
    const answer = { AccessToken: token, ServerId, User: { Id: userId, Name: 'admin' } };
    const outcome = await completeSignIn(target, answer).catch(signInErrorText);
    return { outcome, isLeft: !(await getCurrentUser(api).catch(() => null)) };
  };
  const refused = { outcome: expect.stringMatching(/^This is another server than Den/), isLeft: true };
  expect(await signIn(clone)).toEqual(refused);
  expect(await signIn(den, den.url, 'barn')).toEqual({
    outcome: 'Another server answered here than a moment ago. Try again.',
    isLeft: true,
  });
  expect([getState().session?.userName, saved()]).toEqual(['family', [den.url]]);

  // Another address of the same server needs no question.
  const other = `http://127.0.0.2:${new URL(den.url).port}`;
  expect(await signIn(den, other)).toEqual({ outcome: true, isLeft: false });
  expect([getState().session?.serverUrl, saved()]).toEqual([other, [den.url, other]]);
  expect(questions).toEqual([]);

  // Where it can't be asked only the user knows.
  await den.close();
  expect(await signIn(clone)).toEqual(refused);
  isSame = true;
  expect((await signIn(clone)).outcome).toBe(true);
  expect(questions).toEqual(['Same server?', 'Same server?']);
  await clone.close();
});
