/*
 * Checks `useCountdown` with fake timers in both its modes: on its own clock, where pausing is a
 * new prop, and tied to the end of a title, where the position in the store moves it.
 */
import { act, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initialPlayerState, setPlayerState } from '@/playback/store';
import { useCountdown } from './countdown';

beforeEach(() => void vi.useFakeTimers());
// The store is shared, so a position left behind would reach the next test.
afterEach(() => {
  vi.useRealTimers();
  setPlayerState(initialPlayerState);
});

const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

// Only unpaused time counts: 10 less 6 leaves 4, the minute in pause takes nothing, and 4 more
// seconds start the title.
test('stands while playback is paused, and starts the next title once', () => {
  const onPlay = vi.fn();
  const { result, rerender } = renderHook(
    (paused: boolean) => useCountdown({ running: true, paused, endsAt: undefined, onPlay }),
    { initialProps: true },
  );
  pass(5000);
  expect(result.current.seconds).toBe(10);
  rerender(false);
  pass(6000);
  rerender(true);
  pass(60_000);
  expect(result.current.seconds).toBe(4);
  rerender(false);
  pass(4000);
  expect(onPlay).toHaveBeenCalledTimes(1);

  // While the next title loads, playback stands and goes on again.
  rerender(true);
  // Going on sets the effect off again, yet nothing may fire twice.
  rerender(false);
  pass(5000);
  expect(onPlay).toHaveBeenCalledTimes(1);
});

// 60 less 52.5 leaves 7.5, shown as 8.
test('follows a title that goes on to its end, and leaves the start of the next one to it', () => {
  const onPlay = vi.fn();
  setPlayerState({ position: 52.5 });
  const { result } = renderHook(() => useCountdown({ running: true, paused: false, endsAt: 60, onPlay }));
  expect(result.current.seconds).toBe(8);
  act(() => setPlayerState({ position: 60 }));
  expect(result.current.seconds).toBe(0);
  pass(20_000);
  expect(onPlay).not.toHaveBeenCalled();
});
