import { expect, test } from 'vitest';
import { decodeAdvert, encodeAdvert, roomAdvert } from './advert';
import { decode, decodeJoinContext, decodeLink, encode, encodeLink, isPick, isQueue } from './wire';

const anchor = { playing: true, rate: 1, hostTime: 5, position: -1 };
const welcome = { t: 'welcome', sessionId: 's', item: null, stream: null, onlyHostControls: false, anchor };
const entry = { key: 'k', item: { id: 'i', name: '', type: 'Audio', path: null } };
const queue = { index: 0, shuffle: false, repeat: 'off', longForm: false };

test.each<[string, object, boolean]>([
  ['a ping', { t: 'ping', id: 3, t0: 1000 }, true],
  ['another version', { v: 2, t: 'ping', id: 3, t0: 1000 }, false],
  ['an unknown message', { t: 'hug' }, false],
  ['a welcome', welcome, true],
  ['one without a word on the item', { ...welcome, item: undefined }, false],
  ['one with an item', { ...welcome, item: { ...entry.item, seriesName: null, runTimeTicks: 5 } }, true],
  ['one whose item no screen could show', { ...welcome, item: { ...entry.item, album: {} } }, false],
  ['one without an epoch, said so', { ...welcome, epoch: null }, false],
  ['one without a key, said so', { ...welcome, key: null }, true],
  ['a timeline that stands', { t: 'state', seq: 1, waiting: false, anchor: { ...anchor, rate: 0 } }, false],
  ['four times the speed', { t: 'control', action: 'rate', rate: 4 }, true],
  ['more than that', { t: 'control', action: 'rate', rate: 4.5 }, false],
  ['a jump before the beginning', { t: 'control', action: 'seek', position: -1 }, false],
  ['play, from where it stands', { t: 'control', action: 'play' }, true],
  ['an unknown wish', { t: 'control', action: 'dance' }, false],
])('%s', (_, sent, passes) => {
  const frame = { v: 1, ...sent };
  expect(decode(JSON.stringify(frame))).toEqual(passes ? sent : null);
});

test('what nobody knows yet passes through', () => {
  const text = encode({ t: 'ping', id: 1, t0: 2, mood: 'good' } as never);
  expect(text).toMatch(/^\{"v":1,/);
  expect(decode(text)).toMatchObject({ mood: 'good' });
  expect([decode('['), decode('[]'), decode('null')]).toEqual([null, null, null]);
});

test('queues and picks keep their bounds', () => {
  const many = (count: number) => Array(count).fill(entry);
  expect(
    [
      { ...queue, entries: [] },
      { ...queue, entries: many(300), index: 299 },
      { ...queue, entries: many(3), index: 3 },
      { ...queue, entries: many(301) },
    ].map(isQueue),
  ).toEqual([true, true, false, false]);
  const item = { id: 'a', name: '', type: 'Movie' };
  expect(
    [
      { item, start: 0 },
      { item: { ...item, id: 'a'.repeat(65) } },
      { item, index: 1.5 },
      { item, context: null },
    ].map(isPick),
  ).toEqual([true, false, false, false]);
});

test('asking to join', () => {
  const ctx = { v: 1, name: 'Ben', have: false, key: 'abc' } as const;
  expect(decodeLink(encodeLink({ t: 'join', ctx }))).toEqual({ t: 'join', ctx });
  expect(decodeLink('{"v":1,"l":"decline"}')).toEqual({
    t: 'decline',
    reason: 'The host did not let you join.',
  });
  expect(decodeLink(encodeLink({ t: 'accept' }))).toEqual({ t: 'accept' });
  const read = (more: object) => decodeJoinContext(JSON.stringify({ ...ctx, ...more }));
  expect([read({ device: 'd'.repeat(65), extra: 1 }), read({ have: [] }), read({ key: null })]).toEqual([
    ctx,
    null,
    null,
  ]);
});

test('a room as its advert tells it', () => {
  const facts = {
    sessionId: 's',
    hostName: 'Ana',
    title: 'Dune',
    serverId: null,
    kind: 'video',
    epoch: 0,
  } as const;
  const film = roomAdvert({ ...facts, itemId: 'f' });
  expect(encodeAdvert(film)).toEqual({ v: '1', s: 's', h: 'Ana', i: 'f', n: 'Dune' });
  expect(decodeAdvert(encodeAdvert(film))).toEqual(film);
  expect(roomAdvert({ ...facts, itemId: null })).toMatchObject({ itemId: 'room', itemName: '' });
  expect(decodeAdvert({ v: '1', s: 'x', i: 'room', n: 'Du\n\u202ene', e: '2.5', k: 'a' })).toEqual({
    sessionId: 'x',
    hostName: 'Nearby device',
    itemId: 'room',
    itemName: 'Du ne',
    serverId: null,
    kind: 'audio',
    epoch: 0,
  });
});
