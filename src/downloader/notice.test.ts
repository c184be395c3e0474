import { expect, test, vi } from 'vitest';
import type { DownloadState } from '@/downloads/records';
import { useDownloadsStore } from '@/downloads/store';
import { useOnlineStore } from '@/net/reachability';
import { savedRecord } from '../../tests/unit/downloads';
import { keepDownloading, WAITS_FOR_MS } from './notice';

const keepRunning = vi.hoisted(() => vi.fn());
vi.mock('@/platform/notInFront', () => ({ keepRunning }));
vi.mock('./origins', async () => {
  const { isOffline } = await import('@/net/reachability');
  return { isOwned: () => true, isCutOff: isOffline };
});

test('downloads keep the device awake, but not all night for a server that is gone', () => {
  vi.useFakeTimers();
  keepDownloading();
  const isAwake = () => keepRunning.mock.lastCall?.[1];
  const download = (state: DownloadState, attempts = 0) =>
    useDownloadsStore.setState({
      records: { song: savedRecord({ Id: 'song' }, { state, attempts, retryAt: attempts || null }) },
    });
  expect(isAwake()).toBe(false);
  download('queued');
  expect(isAwake()).toBe(true);
  useOnlineStore.setState({ reachable: false });
  vi.advanceTimersByTime(WAITS_FOR_MS - 1);
  expect(isAwake()).toBe(true);
  vi.advanceTimersByTime(1);
  expect(isAwake()).toBe(false);
  useOnlineStore.setState({ reachable: true });
  expect(isAwake()).toBe(true);
  download('completed');
  expect(isAwake()).toBe(false);
  // Of another server nobody learns that it is gone.
  download('failed', 4);
  expect(isAwake()).toBe(true);
  download('failed', 5);
  expect(isAwake()).toBe(false);
});
