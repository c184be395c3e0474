import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { checkServer, isOffline } from './reachability';

let refuses = true;
vi.mock('@/accounts/publicInfo', () => ({
  probeSystemInfo: async () => {
    if (refuses) throw new Error('500');
    return { id: 'den' };
  },
}));

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('after a hiccup of a second the server is soon found again', async () => {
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
  void checkServer();
  await vi.advanceTimersByTimeAsync(1000);
  expect(isOffline()).toBe(true);
  refuses = false;
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOffline()).toBe(false);
});
