import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setNetworkErrorHandler, setUnauthorizedHandler } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { startServer } from '../../tests/unit/server';
import { accessQuery } from './access';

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
  for (const name of names) useSessionStore.getState().signIn(await den.account(name));
  await den.forget();
}

function query() {
  const { accounts, session } = useSessionStore.getState();
  return accessQuery(accounts.servers[0] ?? null, session);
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

test('an account that cannot be asked may be an administrator: that is no "no"', async () => {
  const lost = vi.fn();
  const refused = vi.fn();
  setNetworkErrorHandler(lost);
  setUnauthorizedHandler(refused);
  await signIn('admin', 'family');
  await den.fail({ path: '/Users/Me', delayMs: 0, times: 1, json: { Policy: { IsAdministrator: false } } });
  await den.fail({ path: '/Users/Me', drop: true, times: 1 });
  await expect(query().queryFn()).rejects.toMatchObject({ code: 'ERR_NETWORK' });
  expect(lost).not.toHaveBeenCalled();

  await den.heal();
  await den.fail({ path: '/Users/Me', status: 401, times: 2 });
  expect(await query().queryFn()).toBeNull();
  // The session ends with its own token only.
  expect(refused).toHaveBeenCalledTimes(1);
  setNetworkErrorHandler(null);
  setUnauthorizedHandler(null);
});

test('no token is kept with the answer, and nobody is asked without one', async () => {
  await signIn('admin');
  const { token = '' } = useSessionStore.getState().session ?? {};
  const { queryKey, queryFn, enabled } = query();
  expect(enabled).toBe(true);
  expect(queryKey[0]).toBe('admin');
  expect(JSON.stringify([queryKey, await queryFn()])).not.toContain(token);
  expect(accessQuery(null, null).enabled).toBe(false);
});
