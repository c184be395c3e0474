import { afterEach, expect, test, vi } from 'vitest';

const flushOutbox = vi.fn(async () => 0);
const flushWholeOutbox = vi.fn(async () => 0);
const refetchFailed = vi.fn(async () => {});
vi.mock('@/api/cache', () => ({ refetchFailed }));
vi.mock('@/outbox/sending', () => ({ flushOutbox, flushWholeOutbox }));
vi.mock('@/net/reachability', async () => {
  const { create } = await import('zustand');
  return {
    startReachability: () => {},
    useOnlineStore: create(() => ({ reachable: null as boolean | null })),
  };
});

afterEach(() => vi.useRealTimers());

test('progress is sent at the start and in time, and a server that is back is asked for what failed', async () => {
  vi.useFakeTimers();
  const { startOfflineServices } = await import('./offlineServices');
  const { useOnlineStore } = await import('@/net/reachability');
  const sent = () => [flushOutbox, flushWholeOutbox, refetchFailed].map(({ mock }) => mock.calls.length);
  startOfflineServices();
  startOfflineServices();
  expect(sent()).toEqual([1, 0, 0]);
  for (const reachable of [true, true, false, null, true]) useOnlineStore.setState({ reachable });
  expect(sent()).toEqual([1, 2, 2]);
  vi.advanceTimersByTime(120_000);
  expect(sent()).toEqual([2, 2, 2]);
});
