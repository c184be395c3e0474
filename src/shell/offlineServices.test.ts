import { afterEach, expect, test, vi } from 'vitest';

const flushOutbox = vi.fn(async () => 0);
const flushWholeOutbox = vi.fn(async () => 0);
const refetchFailed = vi.fn();
const refetchFailedInTime = vi.fn();
const isSomethingAwaited = vi.fn(() => false);
const reportNetworkError = vi.fn();
const currentAppState = vi.fn(() => 'active');
vi.mock('@/platform/appState', () => ({ currentAppState }));
vi.mock('@/api/askAgain', () => ({ refetchFailed, refetchFailedInTime, isSomethingAwaited }));
vi.mock('@/api/sendOutbox', () => ({ flushOutbox, flushWholeOutbox }));
vi.mock('@/net/reachability', async () => {
  const { create } = await import('zustand');
  const useOnlineStore = create(() => ({ reachable: null as boolean | null }));
  return {
    startReachability: () => {},
    reportNetworkError,
    isOffline: () => useOnlineStore.getState().reachable === false,
    useOnlineStore,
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
  expect(sent()).toEqual([3, 2, 2]);
  const looks = refetchFailedInTime.mock.calls.length;
  expect(looks).toBeGreaterThan(10);
  currentAppState.mockReturnValue('background');
  vi.advanceTimersByTime(20_000);
  expect(refetchFailedInTime).toHaveBeenCalledTimes(looks);
  currentAppState.mockReturnValue('active');
  useOnlineStore.setState({ reachable: false });
  vi.advanceTimersByTime(20_000);
  expect(refetchFailedInTime).toHaveBeenCalledTimes(looks);
  // Whoever waits for something is not left waiting for the next usual check.
  expect(reportNetworkError).not.toHaveBeenCalled();
  isSomethingAwaited.mockReturnValue(true);
  vi.advanceTimersByTime(5000);
  expect(reportNetworkError).toHaveBeenCalledTimes(1);
});
