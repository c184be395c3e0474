import { act, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { create } from 'zustand';
import type { Told } from './faces';
import { createRegistry } from './registry';
import { useShown } from './shown';

const labels = createRegistry<Told<{ label: string }>>();

const useCount = create(() => 1);
const useLate = () => [{ label: `late ${useCount()}` }];

function Labels() {
  const { shown, late } = useShown(labels);
  return (
    <p role="note">
      {late}
      {shown.map(({ label }) => label).join(' ')}
    </p>
  );
}

test('entries show whenever they come, follow what their hooks hear, and go', () => {
  const removeFirst = labels.register({ id: 'first', order: 1, useShown: () => ({ label: 'first' }) });
  labels.register({ id: 'last', order: 3, useShown: () => ({ label: 'last' }) });
  render(<Labels />);
  const seen = () => screen.getByRole('note').textContent;
  expect(seen()).toBe('first last');

  act(() => void labels.register({ id: 'late', order: 2, useShown: useLate }));
  expect(seen()).toBe('first late 1 last');
  act(() => useCount.setState(2, true));
  expect(seen()).toBe('first late 2 last');

  // It takes the place of the old one, but has no hooks.
  act(() => void labels.register({ id: 'late', order: 2, useShown: () => null }));
  act(removeFirst);
  expect(seen()).toBe('last');
});
