import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ServerAddress } from '@/accounts/addresses';
import { useSessionStore } from '@/accounts/session';
import type { NetworkFacts } from '@/platform/network';
import { connectionOf, leaveSilentAddress } from './connection';
import {
  answersNow,
  checkServer,
  isOffline,
  serverOrLocal,
  useOffline,
  useOnlineStore,
} from './reachability';

type Answer = () => Promise<{ id: string }>;

const HOME = 'http://192.168.1.5:8096';
const PUBLIC = 'https://den.example.org';
let answers: Record<string, Answer>;
let network: NetworkFacts;
vi.mock('@/accounts/publicInfo', () => ({ probeSystemInfo: (url: string) => answers[url]?.() }));
vi.mock('@/platform/network', () => ({
  knowsWifiName: true,
  readNetwork: async () => network,
}));

const refuses: Answer = () => Promise.reject(new Error('500'));
const after =
  (ms: number): Answer =>
  () =>
    new Promise((resolve) => setTimeout(resolve, ms, { id: 'den' }));
const never = after(1e9);

const addresses = (...urls: string[]) =>
  useSessionStore.getState().updateServer('den', {
    addresses: urls.map((url): ServerAddress => ({ url, kind: url === HOME ? 'internal' : 'external' })),
  });

beforeEach(() => {
  vi.useFakeTimers();
  network = { type: 'wifi', ssid: null, ipAddress: null, subnet: null };
  useOnlineStore.setState({ reachable: null, checkedAt: 0, offlineCount: 0 });
  useSessionStore.getState().signIn({
    serverUrl: PUBLIC,
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId: 'mara',
    userName: 'mara',
    userImageTag: null,
    token: 'secret',
  });
  addresses(PUBLIC);
});
afterEach(async () => {
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
});

test('after a hiccup of a second the server is soon found again', async () => {
  answers = { [PUBLIC]: refuses };
  void checkServer();
  await vi.advanceTimersByTimeAsync(500);
  expect(isOffline()).toBe(true);
  answers = { [PUBLIC]: after(0) };
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOffline()).toBe(false);
});

test.each([2000, 10_000])('a server that takes %i ms is never taken for gone', async (ms) => {
  answers = { [PUBLIC]: after(ms) };
  for (let check = 0; check < 2; check++) {
    void checkServer();
    await vi.advanceTimersByTimeAsync(1700);
    expect(useOnlineStore.getState().reachable).toBe(null);
    await vi.advanceTimersByTimeAsync(ms);
    expect(useOnlineStore.getState()).toMatchObject({ reachable: true, offlineCount: 0 });
    expect(connectionOf('den')).toMatchObject({ status: 'connected', checking: false, url: PUBLIC });
  }
});

test.each([
  ['Nobody answers for long', { type: 'wifi' }, PUBLIC, 14_000],
  ['At home nobody answers for long', { type: 'wifi', ipAddress: '192.168.1.77' }, HOME, 14_000],
  ['The device is in another network', { type: 'wifi', ipAddress: '10.0.0.77' }, HOME, 1600],
  ['The device has mobile data', { type: 'cellular' }, HOME, 1600],
  ['There is no network', { type: 'none' }, PUBLIC, 1600],
] as const)('%s: the server is gone', async (_, facts, url, ms) => {
  network = { ...network, subnet: '255.255.255.0', ...facts };
  answers = { [url]: never };
  addresses(url);
  void checkServer();
  await vi.advanceTimersByTimeAsync(Math.max(1400, ms - 2000));
  expect(isOffline()).toBe(false);
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOffline()).toBe(true);
  expect(connectionOf('den')).toMatchObject({ status: 'unreachable', checking: false });
});

test('a slow server at home is found by mobile data, too, where that leads home', async () => {
  network = { ...network, type: 'cellular' };
  answers = { [HOME]: after(3000) };
  addresses(HOME);
  void checkServer();
  await vi.advanceTimersByTimeAsync(5000);
  expect(isOffline()).toBe(false);
  expect(connectionOf('den').status).toBe('connected');
});

test('away from home a slow line is no hindrance', async () => {
  answers = { [HOME]: never, [PUBLIC]: after(2500) };
  addresses(HOME, PUBLIC);
  void checkServer();
  await vi.advanceTimersByTimeAsync(5000);
  expect(useOnlineStore.getState().reachable).toBe(true);
  expect(useSessionStore.getState().session?.serverUrl).toBe(PUBLIC);
});

test.each([
  ['has fallen silent', never, after(100), 1700],
  ['refuses', refuses, after(3000), 3000],
  ['answers', after(100), after(50), null],
  ['is as slow as the other one, as on a bad line', after(6000), after(5000), null],
  ['is silent like the other one', never, never, null],
])('a stream stands still, and the address that it comes from %s', async (_, inUse, other, leftAfterMs) => {
  answers = { [PUBLIC]: inUse, [HOME]: other };
  addresses(HOME, PUBLIC);
  void leaveSilentAddress();
  await vi.advanceTimersByTimeAsync(leftAfterMs ?? 30_000);
  expect(useSessionStore.getState().session?.serverUrl).toBe(leftAfterMs ? HOME : PUBLIC);
});

test('whoever waits for what broke off soon hears that nobody answers, and then that somebody does', async () => {
  answers = { [PUBLIC]: after(4000) };
  const answer = answersNow();
  await vi.advanceTimersByTimeAsync(1600);
  expect([await answer, isOffline()]).toEqual([false, true]);
  await vi.advanceTimersByTimeAsync(4000);
  expect(useOnlineStore.getState()).toMatchObject({ reachable: true, offlineCount: 1 });
});

test('whoever asked a server that turns out to be gone has the copy of the device instead', async () => {
  answers = { [PUBLIC]: never };
  void checkServer();
  const asked = serverOrLocal(
    () => new Promise<string>(() => {}),
    () => (isOffline() ? 'copy' : null),
  );
  await vi.advanceTimersByTimeAsync(16_000);
  expect(await asked).toBe('copy');
});

test('screens show a loss at the start at once, and none for the moment between two networks', async () => {
  const { result } = renderHook(useOffline);
  const shows = async (reachable: boolean, ms: number) => {
    await act(async () => {
      useOnlineStore.setState({ reachable });
      await vi.advanceTimersByTimeAsync(ms);
    });
    return result.current;
  };
  expect(await shows(false, 0)).toBe(true);
  expect(await shows(true, 0)).toBe(false);
  expect(await shows(false, 1000)).toBe(false);
  expect(await shows(true, 3000)).toBe(false);
  expect(await shows(false, 2000)).toBe(true);
});
