import { expect, test, vi } from 'vitest';
import { useDownloadsStore } from '@/downloads/store';
import { useOnlineStore } from '@/net/reachability';
import { savedRecord } from '../../tests/unit/downloads';
import { keepDownloading, WAITS_FOR_MS } from './notice';

const keepRunning = vi.hoisted(() => vi.fn());
vi.mock('@/platform/notInFront', () => ({ keepRunning }));
vi.mock('./accounts', async () => {
  const { isOffline } = await import('@/net/reachability');
  return { ownerOf: () => ({}), isCutOff: isOffline };
});

test('downloads keep the device awake, but not all night for a server that is gone', () => {
  vi.useFakeTimers();
  keepDownloading();
  const isAwake = () => keepRunning.mock.lastCall?.[1];
  const download = (state: 'queued' | 'completed') =>
    useDownloadsStore.setState({ records: { song: savedRecord({ Id: 'song' }, { state }) } });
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
});
