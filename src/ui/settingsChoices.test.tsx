import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { SwitchRow } from './settingsChoices';

test.each([
  ['switch', () => screen.getAllByRole('switch')[1]],
  ['row', () => screen.getByText('Previews')],
])('a press on the %s toggles once', (_name, find) => {
  const onChange = vi.fn();
  render(<SwitchRow icon="gauge" label="Previews" value={false} onChange={onChange} />);
  fireEvent.click(find() as HTMLElement);
  expect(onChange.mock.calls).toEqual([[true]]);
});
