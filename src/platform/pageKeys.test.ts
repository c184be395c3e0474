import { expect, it, vi } from 'vitest';
import { arePageKeysHeld, HOLD_LIMIT_MS, holdPageKeys } from './pageKeys';

vi.mock('./device', () => ({ isTV: true }));
vi.mock('./tv', () => ({ setPageKeysHeld: vi.fn() }));

it('gives the page its keys back with the last hold, and when nothing comes', () => {
  vi.useFakeTimers();
  const first = holdPageKeys();
  const second = holdPageKeys();
  first();
  first();
  expect(arePageKeysHeld()).toBe(true);
  second();
  expect(arePageKeysHeld()).toBe(false);
  holdPageKeys();
  vi.advanceTimersByTime(HOLD_LIMIT_MS);
  expect(arePageKeysHeld()).toBe(false);
  vi.useRealTimers();
});
