import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useSessionStore } from '@/accounts/session';
import { FOCUS_REST_MS, showOnBillboard, tvFocusRest, useBillboardStore } from './billboard';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const rest = () => vi.advanceTimersByTime(FOCUS_REST_MS);

test('only the tile on which the focus rests has its turn', () => {
  const [first, second] = [vi.fn(), vi.fn()];
  tvFocusRest.push(first, 'a');
  vi.advanceTimersByTime(FOCUS_REST_MS - 1);
  tvFocusRest.push(second, 'b');
  tvFocusRest.drop('a');
  rest();
  expect(first).not.toHaveBeenCalled();
  expect(second).toHaveBeenCalledOnce();

  tvFocusRest.push(first, 'a');
  tvFocusRest.drop('a');
  rest();
  expect(first).not.toHaveBeenCalled();
});

test('another account finds an empty billboard, and nothing on its way there', () => {
  showOnBillboard({ Id: 'a' });
  tvFocusRest.push(() => showOnBillboard({ Id: 'b' }), 'b');
  useSessionStore.setState({ session: { userId: 'other' } as never });
  rest();
  expect(useBillboardStore.getState().item).toBeNull();
});
