import { expect, test } from 'vitest';
import { roomPeople } from './people';
import type { NearbyPhase } from './phase';
import { initialTogether } from './store';

test('a room counts this device, and as a guest its host', () => {
  const nearby = (name: NearbyPhase['name'], others: number) =>
    roomPeople({
      ...initialTogether,
      mode: 'nearby',
      phase: { name } as NearbyPhase,
      members: Array(others).fill({}),
    });
  expect([nearby('hosting', 2), nearby('joined', 0), nearby('syncing', 4), nearby('browsing', 0)]).toEqual([
    3,
    2,
    0,
    null,
  ]);
  const group = { id: 'g', name: 'Ana', state: 'Idle', participants: [] };
  const syncplay = { ...initialTogether.syncplay, group };
  expect(roomPeople({ ...initialTogether, mode: 'syncplay', syncplay })).toBe(0);
});
