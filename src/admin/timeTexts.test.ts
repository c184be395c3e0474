import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useSince } from './timeTexts';

afterEach(() => void vi.useRealTimers());

test('what happened a moment ago is told anew as the minutes pass', () => {
  vi.useFakeTimers();
  const time = new Date().toISOString();
  const { result, unmount } = renderHook(() => useSince(time));
  expect(result.current).toBe('just now');
  act(() => void vi.advanceTimersByTime(3 * 60_000));
  expect(result.current).toBe('3 min ago');
  unmount();
  expect(vi.getTimerCount()).toBe(0);
});
