import { expect, it } from 'vitest';
import { createPagerLock } from './pagerLock';

it('keeps swiping off until the last of several gestures ends', () => {
  const lock = createPagerLock();
  const calls: boolean[] = [];
  const detach = lock.attach((on) => calls.push(on));
  lock.release();
  lock.hold();
  lock.hold();
  lock.release();
  expect(calls).toEqual([false]);
  lock.release();
  expect(calls).toEqual([false, true]);

  const later: boolean[] = [];
  lock.attach((on) => later.push(on));
  detach();
  lock.hold();
  expect([calls, later]).toEqual([[false, true], [false]]);
});
