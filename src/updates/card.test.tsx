import { fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Card } from './card';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a press that was under way as the card came up installs nothing', () => {
  const press = vi.fn();
  const buttons = [{ label: 'Install', press }];
  render(<Card card={{ icon: 'arrow.down.circle', title: 'New', subtitle: '', buttons, asked: false }} />);
  const install = () => fireEvent.click(screen.getByRole('button', { name: 'Install' }));
  install();
  expect(press).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1000);
  install();
  expect(press).toHaveBeenCalledOnce();
});
