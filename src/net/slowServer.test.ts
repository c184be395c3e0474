import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { checkServer, isOffline, useOnlineStore } from './reachability';

let answersAfter = 0;
vi.mock('@/accounts/publicInfo', () => ({
  probeSystemInfo: () => new Promise((resolve) => setTimeout(() => resolve({ id: 'den' }), answersAfter)),
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a server that takes two seconds is there, and one that is gone is soon known to be', async () => {
  useSessionStore.getState().signIn({
    serverUrl: 'https://den.example.org',
    serverId: 'den',
    serverName: 'Den',
    serverVersion: null,
    userId: 'mara',
    userName: 'mara',
    userImageTag: null,
    token: 'secret',
  });
  answersAfter = 2000;
  void checkServer();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(useOnlineStore.getState()).toMatchObject({ reachable: true, offlineCount: 1 });
  void checkServer();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(useOnlineStore.getState()).toMatchObject({ reachable: true, offlineCount: 1 });

  answersAfter = 100;
  await Promise.all([checkServer(), vi.advanceTimersByTimeAsync(200)]);
  answersAfter = 60_000;
  void checkServer();
  await vi.advanceTimersByTimeAsync(1600);
  expect(isOffline()).toBe(true);
});
