import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { DeviceList } from './deviceList';

const [tv, kitchen, late] = ['TV', 'Kitchen', 'Tablet'].map((DeviceName) => ({ Id: DeviceName, DeviceName }));
const list = (...sessions: (typeof tv)[]) => (
  <DeviceList sessions={sessions.flatMap((it) => it ?? [])} selectedId="TV" onSelect={() => {}} />
);
const names = () => screen.getAllByRole('radio').map((row) => row.getAttribute('aria-label')?.split(',')[0]);

test('a device stays where it is while others come, go and play', () => {
  const { rerender } = render(list(tv, kitchen));
  rerender(list(late, kitchen, tv));
  expect(names()).toEqual(['TV', 'Kitchen', 'Tablet']);
  rerender(list(late, tv));
  expect(names()).toEqual(['TV', 'Tablet']);
});
