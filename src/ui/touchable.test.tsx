import { fireEvent, render, screen } from '@testing-library/react';
import { NavigationContext } from 'expo-router/react-navigation';
import type { ComponentProps } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { Touchable } from './touchable';

afterEach(() => vi.useRealTimers());

function pressAt(times: number[], props: ComponentProps<typeof Touchable>) {
  vi.useFakeTimers();
  const onPress = vi.fn();
  render(<Touchable accessibilityLabel="Film" accessibilityRole="button" {...props} onPress={onPress} />);
  let now = 0;
  for (const at of times) {
    vi.advanceTimersByTime(at - now);
    now = at;
    fireEvent.click(screen.getByLabelText('Film'));
  }
  return onPress.mock.calls.length;
}

test.each([
  ['tile', undefined, 2],
  ['row', undefined, 2],
  ['row', false, 3],
  ['button', undefined, 3],
  ['plain', true, 2],
] as const)('a %s with single %s takes %i of three quick presses', (kind, single, taken) => {
  expect(pressAt([1000, 1500, 1700], { kind, single })).toBe(taken);
});

test('a screen that is being covered takes no presses', () => {
  const onPress = vi.fn();
  const navigation = { isFocused: () => false } as ComponentProps<typeof NavigationContext>['value'];
  render(
    <NavigationContext value={navigation}>
      <Touchable accessibilityLabel="Film" onPress={onPress} />
    </NavigationContext>,
  );
  fireEvent.click(screen.getByLabelText('Film'));
  expect(onPress).not.toHaveBeenCalled();
});

test('the state is read out', () => {
  render(<Touchable accessibilityLabel="Film" disabled accessibilityState={{ checked: true }} />);
  const control = screen.getByLabelText('Film');
  expect(control.getAttribute('aria-checked')).toBe('true');
  expect(control.getAttribute('aria-disabled')).toBe('true');
});
