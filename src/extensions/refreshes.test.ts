import { expect, test, vi } from 'vitest';
import { queryClient } from '@/api/cache';
import { signInAs } from '../../tests/unit/signIn';
import { feedQueryKey } from './feeds';
import { refreshLibrary } from './refreshes';

test('after a change to the library all is asked again, and twice more; the extension’s own lists rest', async () => {
  vi.useFakeTimers();
  signInAs('a');
  const scope = { serverId: 'den', userId: 'a' };
  const keys = [
    ['jf', 'den', 'a', 'views'],
    ...['own', 'other'].map((ext) => feedQueryKey(scope, ext, 'f', null)),
  ];
  const stale = () => keys.map((key) => queryClient.getQueryState(key)?.isInvalidated);
  /** What is asked again from here on. */
  const after = async (ms: number) => {
    for (const key of keys) queryClient.setQueryData(key, 1);
    await vi.advanceTimersByTimeAsync(ms);
    return stale();
  };
  refreshLibrary({ exceptFeedsOf: 'own' });
  await after(5000);
  refreshLibrary({ exceptFeedsOf: 'own' });
  // The repeats of the first call are gone.
  expect(await after(7000)).toEqual([false, false, false]);
  expect(await after(2000)).toEqual([true, false, true]);
  expect(await after(15_000)).toEqual([false, false, false]);
  expect(await after(2000)).toEqual([true, false, true]);
  expect(await after(60_000)).toEqual([false, false, false]);
  vi.useRealTimers();
});
