import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getApi } from '@/accounts/client';
import { offlineError } from '@/accounts/errors';
import { useSessionStore } from '@/accounts/session';
import * as server from '@/api/server';
import { signInAs } from '../../tests/unit/signIn';
import { createQuickConnect, type FinishSignIn } from './quickConnect';

vi.mock('@/api/server', () => ({
  initiateQuickConnect: vi.fn(),
  quickConnectState: vi.fn(),
  authenticateWithQuickConnect: vi.fn(),
  logout: vi.fn(),
}));

const target = { url: 'http://den', serverId: 'den', serverName: 'Den', version: null };
const answer = { AccessToken: 'new', User: { Id: 'sam' } };
const poll = vi.mocked(server.quickConnectState);
const signIn = vi.mocked(server.authenticateWithQuickConnect);
const finish = vi.fn<FinishSignIn>();

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  vi.mocked(server.initiateQuickConnect).mockResolvedValue({ Secret: 's3', Code: '482913' });
  poll.mockResolvedValue({ Authenticated: false });
  signIn.mockResolvedValue(answer);
  finish.mockResolvedValue();
});
afterEach(() => vi.useRealTimers());

const begin = async () => {
  const attempt = createQuickConnect(getApi(target.url, null), target, finish);
  attempt.start();
  attempt.start();
  await vi.advanceTimersByTimeAsync(1999);
  expect(server.initiateQuickConnect).toHaveBeenCalledOnce();
  expect(poll).not.toHaveBeenCalled();
  return attempt;
};
/** Settles that long after the call. */
const later =
  <T>(ms: number, outcome: () => T) =>
  async () => {
    await new Promise((resolve) => setTimeout(resolve, ms));
    return outcome();
  };

test('an approval signs in once, whatever older polls say afterwards', async () => {
  const fail = () => {
    throw offlineError();
  };
  poll
    .mockImplementationOnce(later(4000, fail))
    .mockImplementationOnce(later(500, () => ({ Authenticated: true })))
    .mockResolvedValue({ Authenticated: true });
  signIn.mockImplementation(later(9000, () => answer));
  const { store } = await begin();
  expect(store.getState().phase).toEqual({ name: 'waiting', code: '482913' });
  await vi.advanceTimersByTimeAsync(5000);
  expect(store.getState()).toEqual({ phase: { name: 'finishing', code: '482913' }, error: null });
  await vi.advanceTimersByTimeAsync(20_000);
  expect([finish.mock.calls, signIn.mock.calls.length, poll.mock.calls.length]).toEqual([
    [[answer, expect.any(Function)]],
    1,
    2,
  ]);
});

test('a cancelled attempt signs nobody in', async () => {
  poll.mockResolvedValue({ Authenticated: true });
  signIn.mockImplementation(later(1000, () => answer));
  const { store, cancel } = await begin();
  await vi.advanceTimersByTimeAsync(500);
  expect(store.getState().phase.name).toBe('finishing');
  cancel();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(finish).not.toHaveBeenCalled();
  expect(store.getState()).toEqual({ phase: { name: 'idle' }, error: null });
});

const marks = () => useSessionStore.getState().accounts.servers[0]?.users.map((user) => user.signIn);

test('a code that was given up before anybody approved it leaves the saved accounts as they were', async () => {
  signInAs('sam');
  signIn.mockRejectedValue({ status: 404 });
  const { cancel } = await begin();
  expect(marks()).toEqual(['open']);
  cancel();
  await vi.advanceTimersByTimeAsync(0);
  expect(marks()).toEqual([undefined]);
  useSessionStore.getState().removeServer('den');
});

test('an approved code of which nothing comes here loses no saved account, though its key is gone', async () => {
  signInAs('sam');
  poll.mockResolvedValue({ Authenticated: true });
  const fail = () => {
    throw new Error('The device keeps no secrets.');
  };
  finish.mockImplementation(later(1000, fail));
  const { cancel } = await begin();
  await vi.advanceTimersByTimeAsync(10);
  cancel();
  await vi.advanceTimersByTimeAsync(5000);
  expect(marks()).toEqual(['open']);
  useSessionStore.getState().removeServer('den');
});

test.each([
  ['an old code', { status: 404 }, 'The code has expired. Start again.'],
  [
    'a locked account',
    { status: 403 },
    "This account may not sign in here now. Ask the server's administrator.",
  ],
])('%s ends the attempt with a reason', async (_case, failure, reason) => {
  poll.mockRejectedValue(failure);
  const { store, start } = await begin();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(store.getState()).toEqual({ phase: { name: 'idle' }, error: `Quick Connect stopped. ${reason}` });
  expect(poll).toHaveBeenCalledOnce();
  start();
  expect(store.getState()).toEqual({ phase: { name: 'starting' }, error: null });
});

test('a lost poll leaves the code on the screen, a lasting loss ends the attempt', async () => {
  poll.mockRejectedValue(offlineError());
  const { store } = await begin();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(store.getState().phase).toEqual({ name: 'waiting', code: '482913' });
  await vi.advanceTimersByTimeAsync(20_000);
  const error = 'Quick Connect stopped. Check that this device is online and the server is running.';
  expect(store.getState()).toEqual({ phase: { name: 'idle' }, error });
});

test('an answer without a session, and one without a code, are failures', async () => {
  poll.mockResolvedValue({ Authenticated: true });
  finish.mockRejectedValue(new Error('The server did not return a session.'));
  const { store, start } = await begin();
  await vi.advanceTimersByTimeAsync(10);
  expect(store.getState().error).toBe('Quick Connect stopped. The server did not return a session.');
  vi.mocked(server.initiateQuickConnect).mockResolvedValue({ Secret: 's3' });
  start();
  await vi.advanceTimersByTimeAsync(10);
  expect(store.getState()).toEqual({ phase: { name: 'idle' }, error: 'Request failed' });
});
