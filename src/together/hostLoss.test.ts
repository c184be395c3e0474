import { expect, test } from 'vitest';
import { afterHostLoss, handoverAnchor, retryDelay, shouldRetry } from './hostLoss';

test('tries come ever more slowly, for two minutes', () => {
  expect([0, 1, 4, 5, 20].map(retryDelay)).toEqual([500, 1000, 8000, 10_000, 10_000]);
  expect([shouldRetry(5, 120_004), shouldRetry(5, 120_005)]).toEqual([true, false]);
});

const can = (id: string, joinedAt?: number, rest = {}) => ({ id, joinedAt, canHost: true, ...rest });
const me = can('me', 30);

test.each([
  ['too early', 5999, [me], 'retry'],
  ['nobody else has the film', 6000, [me, { id: 'a', joinedAt: 1 }], 'become-host'],
  ['somebody came earlier', 6000, [me, can('a', 20)], 'follow'],
  ['the earlier one isn’t heard of', 15_999, [me, can('a', 20)], 'follow'],
  ['he is on the other side of a torn network', 16_000, [me, can('a', 20)], 'become-host'],
  ['the earlier one is away', 6000, [me, can('a', 20, { away: true })], 'become-host'],
  ['the earlier one can’t play it', 6000, [me, can('a', 20, { noMedia: true })], 'become-host'],
  ['at the same time', 6000, [me, can('z', 30), can('b', 30)], 'follow'],
  ['the old host doesn’t count', 6000, [me, can('old', 1)], 'become-host'],
  ['it isn’t known when', 6000, [me, can('a')], 'become-host'],
  ['nobody can', 6000, [{ id: 'me', canHost: false }], 'wait-for-host'],
] as const)('%s', (_, elapsed, members, expected) => {
  expect(afterHostLoss({ selfId: 'me', oldHostId: 'old', members, elapsed })).toBe(expected);
});

test('the new host goes on from its own place', () => {
  const group = { playing: true, rate: 1, hostTime: 10_000, position: 60 };
  // Its clock is 5 s behind the old host's, and it is at the film's 62nd second where the group is at the 63rd.
  expect(handoverAnchor(group, 5000, 8000, 62)).toEqual({
    anchor: { playing: true, rate: 1, hostTime: 8000, position: 62 },
    jumpSeconds: -1,
  });
});
