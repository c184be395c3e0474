import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createChannelHolds, RELEASE_DELAY_MS } from './holds';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('lists go a while after the last screen let them go, on small devices only', () => {
  const release = vi.fn();
  let isLite = false;
  const holds = createChannelHolds({ release, enabled: () => isLite });
  const wait = (ms: number) => vi.advanceTimersByTime(ms);
  holds.hold()();
  wait(RELEASE_DELAY_MS * 2);
  expect(release).not.toHaveBeenCalled();

  isLite = true;
  const [first, second] = [holds.hold(), holds.hold()];
  first();
  first();
  wait(RELEASE_DELAY_MS * 2);
  expect(release).not.toHaveBeenCalled();
  second();
  wait(RELEASE_DELAY_MS - 1);
  const back = holds.hold();
  wait(RELEASE_DELAY_MS);
  expect(release).not.toHaveBeenCalled();
  back();
  wait(RELEASE_DELAY_MS);
  expect(release).toHaveBeenCalledOnce();
});
