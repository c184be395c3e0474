import { afterEach, expect, test, vi } from 'vitest';

const flushOutbox = vi.fn(async () => 0);
const hasOtherAccountEntries = vi.fn(() => false);
const flushExtensionReports = vi.fn(async () => {});
vi.mock('@/outbox/outbox', () => ({ flushOutbox, hasOtherAccountEntries }));
vi.mock('@/extensions/port', () => ({ flushExtensionReports }));
vi.mock('@/net/reachability', async () => {
  const { create } = await import('zustand');
  return {
    startReachability: () => {},
    useOnlineStore: create(() => ({ reachable: null as boolean | null })),
  };
});

afterEach(() => vi.useRealTimers());

test('progress is sent at the start, on each return to the server, and in time for other accounts', async () => {
  vi.useFakeTimers();
  const { startOfflineServices } = await import('./offlineServices');
  const { useOnlineStore } = await import('@/net/reachability');
  const sent = () => [flushOutbox.mock.calls.length, flushExtensionReports.mock.calls.length];
  startOfflineServices();
  startOfflineServices();
  expect(sent()).toEqual([1, 1]);
  for (const reachable of [true, true, false, null, true]) useOnlineStore.setState({ reachable });
  expect(sent()).toEqual([3, 3]);
  vi.advanceTimersByTime(120_000);
  expect(sent()).toEqual([3, 4]);
  hasOtherAccountEntries.mockReturnValue(true);
  vi.advanceTimersByTime(120_000);
  expect(sent()).toEqual([4, 5]);
});
