import { connect, createServer } from 'node:net';
import { QueryClientProvider } from '@tanstack/react-query';
import { renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { getApi, setUnauthorizedHandler } from '@/accounts/client';
import { useSessionStore } from '@/accounts/session';
import { endDeadSession } from '@/accounts/unauthorized';
import { getLibraryPage, getNextUp, getResume, getViews } from '@/api/browse';
import { queryClient } from '@/api/cache';
import { useViews } from '@/api/hooks';
import { getCurrentUser, logout } from '@/api/server';
import { type Account, startServer } from '../../tests/unit/server';
import { startReachability, useOnlineStore } from './reachability';

// What a user would notice, with everything between the screens and a server in place.

let den: Awaited<ReturnType<typeof startServer>>;
let accounts: Account[];
const store = useSessionStore.getState;
const current = () => {
  const { session } = store();
  if (!session) throw new Error('Nobody is signed in');
  return { session, api: getApi(session.serverUrl, session.token) };
};
const savedUsers = () =>
  store().accounts.servers.flatMap(({ users }) => users.map(({ userName }) => userName));

beforeAll(async () => {
  den = await startServer();
  setUnauthorizedHandler((rejected) => void endDeadSession(rejected));
});
beforeEach(async () => {
  accounts = [await den.account('guest', ''), await den.account('admin'), await den.account('family')];
  for (const { api, ...session } of accounts) store().signIn(session);
});
afterAll(() => {
  setUnauthorizedHandler(null);
  return den.close();
});

test('of three saved accounts, the one with a revoked token is lost, and only that one', async () => {
  const { session, api } = current();
  // Signed out from elsewhere, while a whole home screen is being loaded.
  await logout(api);
  const { userId } = session;
  const home = [getViews, getNextUp, (...who: Parameters<typeof getViews>) => getResume(...who, 'Video')];
  await Promise.allSettled([...home, ...home, ...home].map((load) => load(api, userId)));
  await waitFor(() => expect(savedUsers()).toEqual(['guest', 'admin']));
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(savedUsers()).toEqual(['guest', 'admin']);
  expect((await getCurrentUser(current().api)).Name).toBe('guest');
});

test('a library that was withdrawn ends nobody’s session', async () => {
  const [, admin] = accounts;
  const views = admin && (await getViews(admin.api, admin.userId));
  const { session, api } = current();
  const query = {
    parentId: views?.find(({ Name }) => Name === 'Archive')?.Id ?? '',
    includeItemTypes: ['Movie' as const],
    sortBy: 'SortName' as const,
    sortOrder: 'Ascending' as const,
    played: '',
    favorites: false,
    genres: [],
    years: [],
  };
  await expect(getLibraryPage(api, session.userId, query, 0, 10)).rejects.toMatchObject({ status: 401 });
  await waitFor(async () => expect(await den.requests(/Users\/Me/)).not.toEqual([]));
  expect(store().session).toBe(session);
});

/** Another way to the same server. */
async function secondAddress() {
  const far = new URL(den.url);
  const way = createServer((near) => {
    const onward = connect(Number(far.port), far.hostname);
    near.pipe(onward).pipe(near);
    for (const end of [near, onward]) end.on('error', () => [near, onward].map((it) => it.destroy()));
    way.once('close', () => near.destroy());
  });
  await new Promise<void>((resolve) => way.listen(0, '127.0.0.1', resolve));
  const address = way.address();
  const port = typeof address === 'object' ? address?.port : 0;
  return { url: `http://127.0.0.1:${port}`, close: () => way.emit('close') && way.close() };
}

test('away from home, the app goes on by the internet address without a touch', async () => {
  const home = await secondAddress();
  const { session } = current();
  store().updateServer(session.serverId, {
    addresses: [
      { url: home.url, kind: 'internal' },
      { url: den.url, kind: 'external' },
    ],
  });
  startReachability();
  await waitFor(() => expect(current().session.serverUrl).toBe(home.url));
  await waitFor(() => expect(useOnlineStore.getState().reachable).toBe(true));

  useOnlineStore.setState({ checkedAt: Date.now() - 60_000 });
  home.close();
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
  );
  const { result } = renderHook(useViews, { wrapper });
  await waitFor(() => expect(result.current.data?.length).toBeGreaterThan(3), { timeout: 4000 });
  expect(result.current.failureCount).toBe(0);
  expect(current().session.serverUrl).toBe(den.url);
});
