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
  hearTime(new Date(T).toUTCString(), 'den');
  const first = timeNow('den');
  expect(Math.abs(first - T)).toBeLessThan(5000);
  expect(timeNow('den')).toBeGreaterThan(first);
  vi.setSystemTime(T + 2 * HOUR);
  hearTime(new Date(T + 2 * HOUR).toUTCString(), 'den');
  expect(Math.abs(timeNow('den') - T - 2 * HOUR)).toBeLessThan(5000);
});

test('a server whose clock is ahead dates nothing that another one is told', async () => {
  const { hearTime, timeNow } = await import('./clock');
  hearTime(new Date(T + 3 * HOUR).toUTCString(), 'barn');
  timeNow('barn');
  hearTime(new Date(T).toUTCString(), 'den');
  expect(Math.abs(timeNow('den') - T)).toBeLessThan(5000);
});
