import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { InstalledExtension } from '@/extensions/records';
import { useExtensions } from '@/extensions/store';
import { wrapper } from '../../tests/unit/queries';
import { signInAs } from '../../tests/unit/signIn';
import { useFeedSection } from './feeds';

const page = vi.hoisted(() => ({ isInFront: true, load: vi.fn(async () => ({ rows: [], next: null })) }));
vi.mock('expo-router', () => ({ useIsFocused: () => page.isInFront }));
vi.mock('@/extensions/feedRows', () => ({ loadFeedPage: page.load }));

test('a list renews itself while somebody looks, and catches up when its page comes back', async () => {
  vi.useFakeTimers();
  signInAs('a');
  useExtensions.setState({ list: [{ manifest: { id: 'x' }, enabled: true } as InstalledExtension] });
  const source = { extId: 'x', feed: 'f', refreshSeconds: 5 };
  const { rerender } = renderHook(() => useFeedSection(source), { wrapper });
  const askedWithin = async (seconds: number) => {
    page.load.mockClear();
    rerender();
    await act(() => vi.advanceTimersByTimeAsync(seconds * 1000));
    return page.load.mock.calls.length;
  };
  expect(await askedWithin(11)).toBe(2);
  page.isInFront = false;
  expect(await askedWithin(60)).toBe(0);
  page.isInFront = true;
  expect(await askedWithin(1)).toBe(1);
  vi.useRealTimers();
});
