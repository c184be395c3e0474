import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { getApi } from '@/accounts/client';
import { streamUrl } from '@/accounts/gatekeeper';
import { useSessionStore } from '@/accounts/session';
import { getViews } from '@/api/browse';
import { type Account, startServer } from '../../tests/unit/server';
import { checkConnection, connectionOf, UNKNOWN_CONNECTION } from './connection';
import { connectionLine } from './connectionTexts';
import {
  checkServer,
  isOffline,
  reportNetworkError,
  serverOrLocal,
  startReachability,
  useOnlineStore,
} from './reachability';

type Server = Awaited<ReturnType<typeof startServer>>;
let den: Server;
let barn: Server;
let family: Account;
let farmer: Account;
const store = useSessionStore.getState;

beforeAll(async () => {
  den = await startServer();
  barn = await startServer({ name: 'Barn' });
  farmer = await barn.account('admin');
  family = await den.account('family');
});
beforeEach(() => {
  useOnlineStore.setState({ reachable: null, checkedAt: 0, offlineCount: 0 });
  for (const { api, ...session } of [farmer, family]) store().signIn(session);
});
afterAll(() => Promise.all([den.close(), barn.close()]));

const DEAD = 'http://127.0.0.1:1';
const addresses = (...urls: string[]) =>
  store().updateServer(family.serverId, {
    addresses: urls.map((url, i) => ({ url, kind: i ? 'external' : 'internal' })),
  });

test('a server that moves to its other address goes on answering', async () => {
  addresses(DEAD, den.url);
  expect(await checkServer()).toBe(true);
  expect(store().session?.serverUrl).toBe(den.url);
  expect(connectionOf(family.serverId)).toMatchObject({
    status: 'connected',
    kind: 'external',
    results: { [DEAD]: { ok: false }, [den.url]: { ok: true } },
  });
  addresses(den.url);
  await checkServer();
  expect(Object.keys(connectionOf(family.serverId).results)).toEqual([den.url]);
});

test('a server that got another name or version shows it after the next check', async () => {
  const { serverName, serverVersion } = family;
  addresses(den.url);
  store().updateServer(family.serverId, { name: 'Old', version: '10.10.0' });
  expect(store().session?.serverName).toBe('Old');
  await checkServer();
  expect(store().session).toMatchObject({ serverName, serverVersion });
});

test('nothing of the account goes to another server at a known address', async () => {
  addresses(barn.url);
  expect(await checkServer()).toBe(false);
  expect(connectionLine(connectionOf(family.serverId)).detail).toBe(
    'A different Jellyfin server answers at one address. The app does not send your sign-in there.',
  );
  await barn.forget();
  const { serverUrl, key, userId } = store().session ?? family;
  expect(serverUrl).toBe(barn.url);
  await expect(getViews(getApi(serverUrl, key), userId)).rejects.toMatchObject({ code: 'ERR_NETWORK' });
  expect(await barn.requests(/UserViews/)).toEqual([]);
  const picture = (url: string) => streamUrl(`${url}/Items/1/Images/Primary?tag=1`, key);
  expect(picture(barn.url)).not.toContain('ApiKey');
  expect(picture(den.url)).not.toContain('ApiKey');
  addresses(barn.url, den.url);
  expect(picture(den.url)).toContain(`&ApiKey=${family.token}`);
});

test('each loss of the connection counts once, a new sign-in looks for its end, and another account starts unknown', async () => {
  startReachability();
  await vi.waitFor(() => expect(useOnlineStore.getState().reachable).toBe(true));
  expect(isOffline()).toBe(false);
  addresses(DEAD);
  await checkServer();
  await checkServer();
  expect(useOnlineStore.getState()).toMatchObject({ reachable: false, offlineCount: 1 });
  store().signIn({ ...family, token: 'newer' });
  expect([isOffline(), connectionOf(family.serverId).checking]).toEqual([true, true]);
  store().switchTo(farmer);
  expect(useOnlineStore.getState()).toMatchObject({ reachable: null, checkedAt: 0, offlineCount: 1 });
  await vi.waitFor(() => expect(useOnlineStore.getState().reachable).toBe(true));
});

test('a failed request leads to a check, but not right after one, whatever the clock does', async () => {
  await checkServer();
  const countProbes = async () => (await den.requests(/Info\/Public/)).length;
  const before = await countProbes();
  reportNetworkError();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(await countProbes()).toBe(before);
  useOnlineStore.setState({ checkedAt: Date.now() + 3_600_000 });
  reportNetworkError();
  await vi.waitFor(async () => expect(await countProbes()).toBe(before + 1));
});

test('a check of a server that isn’t saved changes nothing', async () => {
  expect(await checkConnection('gone')).toBe(false);
  expect(connectionOf('gone')).toBe(UNKNOWN_CONNECTION);
});

const offline = Object.assign(new Error('Network Error'), { code: 'ERR_NETWORK' });
const notFound = { response: { status: 404 } };

test.each([
  ['known offline with a copy', false, 'server', 'copy', 'copy', 0],
  ['known offline without a copy', false, 'server', null, 'server', 1],
  ['network lost with a copy', true, offline, 'copy', 'copy', 1],
  ['network lost without a copy', true, offline, null, offline, 1],
  ['gone from the server', true, notFound, 'copy', notFound, 1],
])('read from server or device: %s', async (_, reachable, answer, copy, result, asked) => {
  useOnlineStore.setState({ reachable, checkedAt: Date.now() });
  const server = vi.fn(async () => {
    if (typeof answer === 'string') return answer;
    throw answer;
  });
  const outcome = await serverOrLocal(server, () => copy).catch((error: unknown) => error);
  expect(outcome).toBe(result);
  expect(server).toHaveBeenCalledTimes(asked);
});

test('the Wi-Fi rule’s wish is named when its address doesn’t answer', () => {
  const connection = {
    ...UNKNOWN_CONNECTION,
    status: 'connected',
    kind: 'external',
    wanted: 'internal',
  } as const;
  expect(connectionLine(connection)).toEqual({
    text: 'Connected through Internet (external)',
    detail:
      'The Wi-Fi rule asks for the internal address, but it does not answer. The app uses the external address.',
    tone: 'warning',
  });
  expect(connectionLine({ ...connection, wanted: null }).tone).toBe('ok');
});
