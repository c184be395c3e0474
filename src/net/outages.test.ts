import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { expectSlow } from './connection';
import { checkServer, isOffline, useOnlineStore } from './reachability';

let answer: () => Promise<{ id: string }>;
vi.mock('@/accounts/publicInfo', () => ({ probeSystemInfo: () => answer() }));

const refuses = () => Promise.reject(new Error('500'));
const answersAfter = (ms: number) => () =>
  new Promise<{ id: string }>((resolve) => setTimeout(resolve, ms, { id: 'den' }));

beforeEach(() => {
  vi.useFakeTimers();
  useOnlineStore.setState({ reachable: null, checkedAt: 0, offlineCount: 0 });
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
});
afterEach(() => void vi.useRealTimers());

test('after a hiccup of a second the server is soon found again', async () => {
  answer = refuses;
  void checkServer();
  await vi.advanceTimersByTimeAsync(1000);
  expect(isOffline()).toBe(true);
  answer = answersAfter(0);
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOffline()).toBe(false);
});

test('a server that takes two seconds is there, and one that is gone is soon known to be', async () => {
  answer = answersAfter(2000);
  for (let check = 0; check < 2; check++) {
    void checkServer();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(useOnlineStore.getState()).toMatchObject({ reachable: true, offlineCount: 1 });
  }

  answer = answersAfter(100);
  await Promise.all([checkServer(), vi.advanceTimersByTimeAsync(200)]);
  answer = answersAfter(60_000);
  void checkServer();
  await vi.advanceTimersByTimeAsync(1600);
  expect(isOffline()).toBe(true);
});

test('a slow server at which somebody has just signed in is not taken for gone', async () => {
  answer = answersAfter(3000);
  expectSlow('den');
  void checkServer();
  await vi.advanceTimersByTimeAsync(2000);
  expect(isOffline()).toBe(false);
  await vi.advanceTimersByTimeAsync(4000);
  expect(useOnlineStore.getState()).toMatchObject({ reachable: true, offlineCount: 0 });
});
