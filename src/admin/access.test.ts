import { act, renderHook, waitFor } from '@testing-library/react';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { queryClient } from '@/api/cache';
import { wait } from '@/basics/wait';
import { useOnlineStore } from '@/net/reachability';
import { wrapper } from '../../tests/unit/queries';
import { startServer } from '../../tests/unit/server';
import { accessQuery, candidatesFor, watchRefusals } from './access';
import { useAdminAccess } from './useAdminAccess';

let den: Awaited<ReturnType<typeof startServer>>;
beforeAll(async () => {
  den = await startServer({ name: 'Den' });
});
afterAll(() => den.close());
beforeEach(async () => {
  await den.reset();
  const { accounts, removeServer } = useSessionStore.getState();
  for (const { id } of accounts.servers) removeServer(id);
});

/** Signs these in on the device, the last one as the active account. */
async function signIn(...names: string[]) {
  for (const name of names)
    useSessionStore.getState().signIn(await den.account(name, name === 'guest' ? '' : name));
  await den.forget();
}

function query() {
  const { accounts, session } = useSessionStore.getState();
  const [server = null] = accounts.servers;
  return accessQuery(server?.id, candidatesFor(server, session));
}

const whoWasAsked = async () => (await den.requests(/Users\/Me/)).length;

test('any saved account will do, the active one first', async () => {
  await signIn('admin', 'family');
  const { session, accounts } = useSessionStore.getState();
  const [admin] = accounts.servers[0]?.users ?? [];
  expect(session?.userName).toBe('family');
  expect(await query().queryFn()).toBe(admin?.userId);
  expect(await whoWasAsked()).toBe(2);

  await signIn('admin');
  expect(await query().queryFn()).toBe(admin?.userId);
  expect(await whoWasAsked()).toBe(1);
});

test('an account that cannot be asked may be an administrator: that is a failure, not a no', async () => {
  await signIn('guest', 'family');
  await den.fail({ path: '/Users/Me', drop: true, times: 1 });
  await expect(query().queryFn()).rejects.toMatchObject({ code: 'ERR_NETWORK' });
  await den.fail({ path: '/Users/Me', status: 401, times: 1 });
  expect(await query().queryFn()).toBeNull();
});

test.each([401, 403])(
  'whoever is refused something is asked again whether he still may: %i',
  async (refusal) => {
    await signIn('admin');
    const { queryKey, queryFn } = query();
    const isFresh = () => !queryClient.getQueryState(queryKey)?.isInvalidated;
    await queryClient.fetchQuery({ queryKey, queryFn });
    const stop = watchRefusals();
    const read = (status: number) =>
      queryClient.fetchQuery({
        queryKey: ['admin', 'den', 'tasks'],
        queryFn: () => Promise.reject(Object.assign(new Error('Refused'), { status })),
        retry: false,
      });
    await expect(read(500)).rejects.toThrow();
    expect(isFresh()).toBe(true);
    await expect(read(refusal)).rejects.toThrow();
    expect(isFresh()).toBe(false);
    stop();
  },
);

test('a page stays open when the line is lost as its account is asked again', async () => {
  await signIn('admin');
  const { queryKey } = query();
  const serverId = useSessionStore.getState().session?.serverId;
  const { result } = renderHook(() => useAdminAccess(serverId), { wrapper });
  await waitFor(() => expect(result.current.status).toBe('ready'));
  await den.fail({ path: '/Users/Me', drop: true });
  useOnlineStore.setState({ reachable: false });
  await act(async () => {
    await queryClient.refetchQueries({ queryKey });
    // The page hears of it a moment later.
    await wait();
  });
  useOnlineStore.setState({ reachable: true });
  expect(queryClient.getQueryState(queryKey)?.status).toBe('error');
  expect(result.current.status).toBe('ready');
});

test('without a saved key nobody is asked', async () => {
  await signIn('admin');
  expect(query().enabled).toBe(true);
  const { accounts, removeUser } = useSessionStore.getState();
  if (accounts.active) removeUser(accounts.active);
  expect(query().enabled).toBe(false);
});
