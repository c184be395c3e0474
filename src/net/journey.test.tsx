import { connect, createServer, type Socket } from 'node:net';
import { renderHook, waitFor } from '@testing-library/react';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { getApi, setUnauthorizedHandler } from '@/accounts/client';
import { accessFor, useSessionStore } from '@/accounts/session';
import { endDeadSession } from '@/accounts/unauthorized';
import { refetchFailed } from '@/api/askAgain';
import { getLibraryPage, getViews } from '@/api/browse';
import { queryClient } from '@/api/cache';
import { getNextUp, getResume } from '@/api/home';
import { useViews } from '@/api/hooks';
import { getCurrentUser, logout } from '@/api/server';
import { wrapper } from '../../tests/unit/queries';
import { type Account, startServer } from '../../tests/unit/server';
import { checkServer, startReachability, useOnlineStore } from './reachability';

// What a user would notice, with everything between the screens and a server in place.

let den: Awaited<ReturnType<typeof startServer>>;
let accounts: Account[];
const store = useSessionStore.getState;
const current = () => {
  const { session } = store();
  if (!session) throw new Error('Nobody is signed in');
  return { session, api: getApi(session.serverUrl, session.key) };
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

test('work for another saved account goes under its own key, whose refusal signs nobody out', async () => {
  const [, admin] = accounts;
  const work = admin && accessFor(admin);
  if (!work) throw new Error('The administrator is not saved');
  expect((await getCurrentUser(work.api)).Name).toBe('admin');
  await logout(work.api);
  await expect(getCurrentUser(work.api)).rejects.toMatchObject({ status: 401 });
  await checkServer();
  expect([savedUsers(), current().session.userName]).toEqual([['guest', 'admin', 'family'], 'family']);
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

const openWays = new Set<() => void>();
afterEach(() => {
  for (const close of openWays) close();
  openWays.clear();
});

async function way(connected: (near: Socket) => void) {
  const near = new Set<Socket>();
  const server = createServer((socket) => {
    near.add(socket);
    socket.on('error', () => socket.destroy());
    connected(socket);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const close = () => {
    for (const socket of near) socket.destroy();
    server.close();
  };
  openWays.add(close);
  const address = server.address();
  return { url: `http://127.0.0.1:${typeof address === 'object' ? address?.port : 0}`, close };
}

/** Another way to the same server. */
const passage = () =>
  way((near) => {
    const far = new URL(den.url);
    const onward = connect(Number(far.port), far.hostname);
    near.pipe(onward).pipe(near);
    near.on('close', () => onward.destroy());
    onward.on('error', () => near.destroy()).on('close', () => near.destroy());
  });

/** A proxy that sends everybody to the server's newer address. */
const signpost = () =>
  way((near) =>
    near.on('data', (request) => {
      const [, path] = String(request).split(' ');
      const head = `HTTP/1.1 301 Moved\r\nLocation: ${den.url}${path}\r\nContent-Length: 0\r\n\r\n`;
      near.write(head);
    }),
  );

const addresses = (internal: string, external: string) =>
  store().updateServer(current().session.serverId, {
    lastUrl: internal,
    addresses: [
      { url: internal, kind: 'internal' },
      { url: external, kind: 'external' },
    ],
  });

const showLibraries = () =>
  renderHook(
    () => {
      const { data, isError } = useViews();
      return { data, isError };
    },
    { wrapper },
  ).result;

test('a server that begins to send everybody to another address loses no account', async () => {
  const { url } = await signpost();
  store().updateServer(current().session.serverId, { addresses: [{ url, kind: 'external' }] });
  expect(current().session.serverUrl).toBe(url);
  await Promise.allSettled([
    getViews(current().api, current().session.userId),
    getCurrentUser(current().api),
  ]);
  startReachability();
  await checkServer();
  expect(current().session.serverUrl).toBe(den.url);
  expect(savedUsers()).toEqual(['guest', 'admin', 'family']);
  expect((await getCurrentUser(current().api)).Name).toBe('family');
});

test('away from home, the app goes on by the internet address without a touch', async () => {
  const home = await passage();
  addresses(home.url, den.url);
  await checkServer();
  expect(current().session.serverUrl).toBe(home.url);
  // The address is there, but nobody answers any more.
  home.close();
  const silent = await way(() => {});
  addresses(silent.url, den.url);
  useOnlineStore.setState({ checkedAt: 0 });
  queryClient.clear();
  const libraries = showLibraries();
  void checkServer();
  await waitFor(() => expect(libraries.current.data?.length).toBeGreaterThan(3));
  expect(current().session.serverUrl).toBe(den.url);
});

test('a page that failed shows its content once the server is back', async () => {
  await den.fail({ path: '.', status: 502 });
  await checkServer();
  queryClient.clear();
  queryClient.setDefaultOptions({ queries: { ...queryClient.getDefaultOptions().queries, retry: false } });
  const libraries = showLibraries();
  await waitFor(() => expect(libraries.current.isError).toBe(true));
  await den.heal();
  refetchFailed();
  await waitFor(() => expect(libraries.current.data?.length).toBeGreaterThan(3));
});
