import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { type AudioQueue, emptyQueue } from '@/audio/queue';
import { isPick, isQueue } from '@/together/wire';
import { pickOf, requestOfPick, routeInRoom } from './picks';
import {
  fromSharedQueue,
  queueSignature,
  sharedAudioItem,
  toSharedQueue,
  waitForGapless,
} from './sharedQueue';

const song = (n: number): BaseItemDto & { Id: string } => ({ Id: `s${n}`, Name: `Song ${n}`, Type: 'Audio' });
const songs = (count: number) => Array.from({ length: count }, (_, n) => song(n));
const queueAt = (index: number): AudioQueue => ({
  ...emptyQueue(),
  entries: songs(500).map((item, n) => ({ key: `k${n}`, item, user: false })),
  index,
});
const share = (index: number) =>
  toSharedQueue(queueAt(index), false, ({ item }) => sharedAudioItem(item, { path: null, art: null }));

test('of a long queue the part around its song is shared', () => {
  const parts = [250, 10, 499].map(share);
  expect(parts.every(isQueue)).toBe(true);
  expect(parts.map(({ entries, index }) => [entries[0]?.key, entries.length, index])).toEqual([
    ['k190', 300, 60],
    ['k0', 300, 10],
    ['k439', 61, 60],
  ]);
  const [part] = parts as [(typeof parts)[0]];
  expect(fromSharedQueue(part)).toMatchObject({
    index: 60,
    entries: { 60: { key: 'k250', item: { Name: 'Song 250' } } },
  });
  expect(queueSignature({ shuffle: true, repeat: 'off', entries: [{ key: 'qa' }, { key: 'qb' }] })).toBe(
    '1off|qa,qb',
  );
});

test('who is about to reach the next song by himself is left to it', () => {
  const at = { queue: share(0), playerTrack: 'k0', groupTrack: 'k1', rate: 1 };
  expect(
    [
      { ...at, remaining: 1.5 },
      { ...at, remaining: 2.5 },
      { ...at, remaining: 3, rate: 2 },
      { ...at, remaining: 1, groupTrack: 'k2' },
    ].map(waitForGapless),
  ).toEqual([2000, null, 2000, null]);
});

test('a pick from a long list takes the list around it along', () => {
  const list = songs(1000);
  const picked = (index?: number) => pickOf({ item: song(0), list, index });
  const picks = [picked(500), picked(10), picked(990), picked()];
  expect(picks.every(isPick)).toBe(true);
  expect(picks.map((pick) => [pick.list?.[0]?.id, pick.index])).toEqual([
    ['s480', 20],
    ['s0', 10],
    ['s700', 290],
    ['s0', 0],
  ]);
  const [pick] = picks as [(typeof picks)[0]];
  expect(requestOfPick({ ...pick, index: 900 })).toMatchObject({ index: 299, item: { Id: 's0' } });
});

test('songs that a guest picks keep their lengths, by which the others know where each one ends', () => {
  const item = { ...song(0), RunTimeTicks: 200e7 };
  expect(requestOfPick(pickOf({ item, list: [item] })).list).toMatchObject([item]);
});

test('whose picks play', () => {
  const request = { item: song(1), autoplay: true };
  const guest = { role: 'guest', onlyHostControls: true } as const;
  expect(routeInRoom({ role: 'host' }, request, false)).toMatchObject({ request: { autoplay: false } });
  expect(routeInRoom({ role: 'host' }, request, true)).toMatchObject({ request: { autoplay: true } });
  expect(routeInRoom(guest, request, true)).toEqual({
    kind: 'denied',
    reason: 'Only the host picks what plays.',
  });
  expect(routeInRoom({ ...guest, onlyHostControls: false }, request, true).kind).toBe('pick');
});
