import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createPullRefresh } from './refresh';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms));

it.each([
  ['quick', () => wait(120), 500],
  ['slow', () => wait(2000), 2000],
  ['failing', () => Promise.reject(new Error('no')), 500],
  [
    'throwing',
    () => {
      throw new Error('no');
    },
    500,
  ],
])('a %s refresh spins until it is done, and for half a second at least', async (_name, task, until) => {
  const refreshing = vi.fn();
  const pull = createPullRefresh(refreshing);
  expect(pull.start(task)).toBe(true);
  expect(pull.start(task)).toBe(false);
  await vi.advanceTimersByTimeAsync(until - 1);
  expect(refreshing.mock.calls).toEqual([[true]]);
  await vi.advanceTimersByTimeAsync(1);
  expect(refreshing.mock.calls).toEqual([[true], [false]]);
  expect(pull.busy).toBe(false);
});

it('does not spin on when the clock is set back', async () => {
  const clock = [3_600_000, 0];
  const refreshing = vi.fn();
  createPullRefresh(refreshing, 500, () => clock.shift() ?? 0).start(() => {});
  await vi.advanceTimersByTimeAsync(500);
  expect(refreshing).toHaveBeenLastCalledWith(false);
});
