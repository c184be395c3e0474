import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createSearchInput } from './searchInput';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const field = () => {
  const onQuery = vi.fn();
  const onHasText = vi.fn();
  const input = createSearchInput({ delayMs: 250, onQuery, onHasText });
  const queries = () => onQuery.mock.calls.flat();
  return { input, queries, flags: () => onHasText.mock.calls.flat() };
};

it('makes one query of a burst of typing, and never the same twice', () => {
  const { input, queries, flags } = field();
  for (const text of ['t', 'ti', 'tid']) {
    input.change(text);
    vi.advanceTimersByTime(249);
  }
  expect(queries()).toEqual([]);
  vi.advanceTimersByTime(1);
  input.change('tid ');
  input.change('tide');
  input.change('tid');
  vi.advanceTimersByTime(250);
  input.now();
  expect(queries()).toEqual(['tid']);
  expect(flags()).toEqual([true]);
});

it('empties the query at once', () => {
  const { input, queries, flags } = field();
  input.change('a');
  input.now();
  input.change('ab');
  input.change('  ');
  vi.runAllTimers();
  expect(queries()).toEqual(['a', '']);
  expect(flags()).toEqual([true, false]);
});

it('reports nothing after it was cancelled', () => {
  const { input, queries } = field();
  input.change('late');
  input.cancel();
  vi.runAllTimers();
  expect(queries()).toEqual([]);
});
