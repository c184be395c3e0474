import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useTopHost } from './topHost';

test('the newest host of a kind draws, and the one of the root where there is no other', () => {
  const mount = (isRoot = false, kind = 'notes') => renderHook(() => useTopHost(kind, isRoot));
  const [sheet, root, player] = [mount(), mount(true), mount()];
  const other = mount(true, 'menus');
  const draws = () => [root, sheet, player, other].map(({ result }) => result.current);
  expect(draws()).toEqual([false, false, true, true]);
  // One that was there before the others goes first.
  sheet.unmount();
  const upon = mount();
  expect([...draws(), upon.result.current]).toEqual([false, false, false, true, true]);
  upon.unmount();
  expect(player.result.current).toBe(true);
  player.unmount();
  expect(root.result.current).toBe(true);
});
