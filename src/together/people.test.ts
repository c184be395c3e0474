import { expect, test } from 'vitest';
import { roomPeople } from './people';
import { togetherState } from './port';

test('a room counts this device, and as a guest its host', () => {
  const nearby = (name: 'hosting' | 'joined' | 'syncing' | 'browsing', others: number) =>
    roomPeople({ ...togetherState(), mode: 'nearby', phase: { name }, members: Array(others).fill(0) });
  expect([nearby('hosting', 2), nearby('joined', 0), nearby('syncing', 4), nearby('browsing', 0)]).toEqual([
    3,
    2,
    0,
    null,
  ]);
  expect(roomPeople({ ...togetherState(), mode: 'syncplay', syncplay: { group: { people: null } } })).toBe(0);
});
