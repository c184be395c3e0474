import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { controlGate, useShownPosition } from './groupGates';
import { setPlayerState } from './store';

test('the thumb waits where a group was asked to jump to, and goes back when it does not', () => {
  vi.useFakeTimers();
  setPlayerState({ position: 100 });
  controlGate.set(() => true);
  const { result } = renderHook(useShownPosition);
  act(() => void controlGate.intercept({ action: 'seek', position: 500 }));
  expect([result.current, controlGate.placeFor(100)]).toEqual([500, 500]);
  // A title that stands tells nothing new.
  act(() => void vi.advanceTimersByTime(2000));
  expect([result.current, controlGate.placeFor(100)]).toEqual([100, 100]);
  controlGate.set(null);
  vi.useRealTimers();
});
