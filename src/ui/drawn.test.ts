import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useOneByOne } from './drawn';

test('parts are drawn one by one, and one that comes later takes no place from another', () => {
  vi.useFakeTimers();
  const { result, rerender } = renderHook(({ total }) => useOneByOne(total, 2), {
    initialProps: { total: 4 },
  });
  const drawn = () => result.current;
  const frame = () => act(() => vi.advanceTimersByTime(20));
  expect(drawn()).toBe(2);
  frame();
  expect(drawn()).toBe(3);
  frame();
  expect(drawn()).toBe(4);
  rerender({ total: 5 });
  expect(drawn()).toBe(5);
  vi.useRealTimers();
});
