import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const HOUR = 3_600_000;
const T = Date.UTC(2031, 0, 1, 20);
beforeEach(() => {
  vi.resetModules();
  vi.useFakeTimers({ now: T });
});
afterEach(() => vi.useRealTimers());

test.each([
  ['right', T],
  ['an hour behind', T - HOUR],
  ['an hour ahead', T + HOUR],
  ['not set yet', 0],
])('a clock that is %s tells the time of the servers', async (_, device) => {
  const { hearTime, timeNow } = await import('./clock');
  vi.setSystemTime(device);
  hearTime(undefined);
  hearTime(new Date(T).toUTCString());
  const first = timeNow();
  expect(Math.abs(first - T)).toBeLessThan(5000);
  expect(timeNow()).toBeGreaterThan(first);
  vi.setSystemTime(T + 2 * HOUR);
  hearTime(new Date(T + 2 * HOUR).toUTCString());
  expect(Math.abs(timeNow() - T - 2 * HOUR)).toBeLessThan(5000);
});
