import { createServer, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ApiClient, getApi } from '@/accounts/client';
import { streamUrl } from '@/accounts/gatekeeper';
import { accessFor, useSessionStore } from '@/accounts/session';
import { getCurrentUser } from '@/api/server';
import { startServer } from '../../tests/unit/server';
import { connectionOf } from './connection';
import { checkServer, isOffline, startReachability, useOnlineStore } from './reachability';

// Servers that move, and devices that do.

let den: Awaited<ReturnType<typeof startServer>>;
let barn: typeof den;
beforeAll(async () => {
  [den, barn] = await Promise.all([startServer(), startServer({ name: 'Barn' })]);
  startReachability();
});
afterAll(() => Promise.all([den.close(), barn.close()]));

const store = useSessionStore.getState;
const session = () => store().session ?? expect.unreachable('Nobody is signed in');
const api = () => getApi(session().serverUrl, session().key);
const addresses = () => store().accounts.servers.find(({ id }) => id === den.id)?.addresses;
const GONE = 'https://127.0.0.1:9';

beforeEach(async () => {
  const { api: _, ...account } = await den.account('family');
  store().signIn(account);
  await checkServer();
});

const proxies: Server[] = [];
afterEach(() => {
  vi.useRealTimers();
  for (const proxy of proxies.splice(0)) proxy.close().closeAllConnections();
  store().removeServer(den.id);
});

/** What a proxy does with a path: it asks the server behind it for one, or sends whoever asks elsewhere. */
type Rule = (path: string) => string | { status: number; location?: string };

async function startProxy(rule: Rule = (path) => path) {
  const proxy = { url: '', leadsTo: den.url };
  const server = createServer((asked, response) => {
    const { url = '', method, headers } = asked;
    const next = rule(url);
    if (typeof next !== 'string') {
      response.writeHead(next.status, { 'content-type': 'text/html', ...next }).end('<html>');
      return;
    }
    const onward = request(proxy.leadsTo + next, { method, headers }, (answer) => {
      response.writeHead(answer.statusCode ?? 500, answer.headers);
      answer.pipe(response);
    });
    asked.pipe(onward.on('error', () => response.destroy()));
  });
  proxies.push(server);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  proxy.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return proxy;
}

const below = (path: string) => (path.startsWith('/media/') ? path.slice('/media'.length) : null);

test.each<[string, Rule]>([
  [
    'a base path, and leads to its web pages',
    (path) =>
      path.startsWith('/media/web')
        ? { status: 200 }
        : (below(path) ?? { status: 302, location: '/media/web/' }),
  ],
  ['a base path, and 301 leads there', (path) => below(path) ?? { status: 301, location: `/media${path}` }],
  [
    'a base path, and 308 leads there by a detour',
    (path) =>
      below(path) ??
      (path.startsWith('/old')
        ? { status: 308, location: path.replace('/old', '/media') }
        : { status: 308, location: `/old${path}` }),
  ],
])('the server gets %s: the session follows', async (_, rule) => {
  const { url } = await startProxy(rule);
  store().updateServer(den.id, { addresses: [{ url, kind: 'internal' }] });
  useOnlineStore.setState({ checkedAt: 0 });
  // Nobody can tell whether this was done.
  await expect(api().post('/Sessions/Capabilities/Full', {})).rejects.toThrow();
  await vi.waitFor(() => expect(session().serverUrl).toBe(`${url}/media`));
  expect((await getCurrentUser(api())).Name).toBe('family');
});

test('an address that the user adds during such a check stays', async () => {
  const { url } = await startProxy((path) => below(path) ?? { status: 302, location: `/media${path}` });
  store().updateServer(den.id, { addresses: [{ url, kind: 'internal' }] });
  const check = checkServer();
  store().updateServer(den.id, { addresses: [...(addresses() ?? []), { url: GONE, kind: 'external' }] });
  await check;
  expect(addresses()?.map((it) => it.url)).toEqual([`${url}/media`, url, GONE]);
});

test('a server that begins to send everybody to an address that was only found is followed there', async () => {
  const { url } = await startProxy((path) => ({ status: 301, location: den.url + path }));
  store().updateServer(den.id, { addresses: [{ url, kind: 'internal' }] });
  store().learnAddresses([{ serverId: den.id, url: den.url }]);
  await checkServer();
  expect((await getCurrentUser(api())).Name).toBe('family');
});

test("a phone that wakes up in another home tells that home's server no token", async () => {
  const home = await startProxy();
  store().updateServer(den.id, { addresses: [{ url: home.url, kind: 'internal' }] });
  await checkServer();
  await getCurrentUser(api());
  home.leadsTo = barn.url;
  document.dispatchEvent(new Event('visibilitychange'));
  const preview = `${home.url}/Videos/1/Trickplay/320/0.jpg`;
  expect(streamUrl(preview, session().key)).toBe(preview);
  await expect(getCurrentUser(api())).rejects.toThrow();
  const asked = await barn.requests();
  expect(asked.filter(({ token }) => token)).toEqual([]);
  expect(asked).not.toEqual([]);
});

test('nor does it go on saying how the servers out of use were reached', async () => {
  const { api: _, ...account } = await barn.account('admin');
  store().signIn(account);
  await checkServer();
  expect(connectionOf(den.id).status).toBe('connected');
  document.dispatchEvent(new Event('visibilitychange'));
  expect([den, barn].map(({ id }) => connectionOf(id).status)).toEqual(['unknown', 'connected']);
  store().removeServer(barn.id);
});

test('whoever signs in at an address that was only found trusts it', async () => {
  const { url } = await startProxy();
  store().updateServer(den.id, { addresses: [{ url: GONE, kind: 'external' }] });
  store().learnAddresses([{ serverId: den.id, url }]);
  await checkServer();
  expect(isOffline()).toBe(true);
  const { api: _, ...again } = await den.account('family');
  store().signIn({ ...again, serverUrl: url });
  await checkServer();
  expect(isOffline()).toBe(false);
});

test("a server whose downloads go on behind another account's back is followed, too", async () => {
  const scope = { serverId: den.id, userId: session().userId };
  store().updateServer(den.id, { addresses: [{ url: GONE, kind: 'external' }] });
  const { api: _, ...account } = await barn.account('admin');
  store().signIn(account);
  store().updateServer(den.id, {
    addresses: [GONE, den.url].map((url) => ({ url, kind: 'external' })),
  });
  // Right after a check no other follows.
  vi.setSystemTime(Date.now() + 6000);
  const downloads = () => accessFor(scope)?.api as ApiClient;
  await expect(getCurrentUser(downloads())).rejects.toThrow();
  await vi.waitFor(async () => expect((await getCurrentUser(downloads())).Name).toBe('family'));
  store().removeServer(barn.id);
});
