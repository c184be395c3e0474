import { expect, test } from 'vitest';
import {
  type AudioQueue,
  addToQueue,
  advance,
  appendAutoplay,
  back,
  clearUpcoming,
  currentEntry,
  dropAutoplay,
  jumpTo,
  moveEntry,
  playNext,
  playNow,
  queueSections,
  removeEntry,
  setRepeat,
  setShuffle,
  upcomingEntry,
} from './queue';
import { restoreQueue } from './restoreQueue';
import { isAudioItemLike } from './slimItem';

let made = 0;
/** Always takes the first of what is left, so that a shuffled list comes out turned. */
const deps = { makeKey: () => `k${made++}`, random: () => 0 };
const items = (names: string) => [...names].map((Id) => ({ Id, Name: Id }));
const listen = (names: string, at = 0, options = {}) => playNow(items(names), at, options, deps);
const order = ({ entries }: AudioQueue) => entries.map(({ item }) => item.Id).join('');
const keyOf = (queue: AudioQueue, id: string) => queue.entries.find(({ item }) => item.Id === id)?.key ?? '';

test('what the user adds stands together behind the song that plays, radio at the very end', () => {
  const queue = appendAutoplay(listen('abc'), items('r'), deps);
  const added = addToQueue(playNext(queue, items('xy'), deps), items('z'), deps);
  expect(order(added)).toBe('axyzbcr');
  expect(order(playNext(added, items('1'), deps))).toBe('a1xyzbcr');
  const { current, upNext, rest, autoplay } = queueSections(added);
  const places = (list: typeof rest) => list.map(({ entry, index }) => `${entry.item.Id}${index}`).join(' ');
  expect([current?.item.Id, places(upNext), places(rest), places(autoplay)]).toEqual([
    'a',
    'x1 y2 z3',
    'b4 c5',
    'r6',
  ]);
  const first = playNext(setRepeat(clearUpcoming(listen('')), 'all'), items('ab'), deps);
  expect(first).toMatchObject({ index: 0, repeat: 'all', entries: [{ user: false }, { user: false }] });
});

test('edits touch only what is still to come, and an edit without effect gives the same queue', () => {
  const queue = listen('abcde', 2);
  expect(order(moveEntry(queue, 4, 0))).toBe('abced');
  expect(order(moveEntry(queue, 3, 9))).toBe('abced');
  expect(removeEntry(queue, keyOf(queue, 'a'))).toMatchObject({ index: 1 });
  expect(order(clearUpcoming(queue))).toBe('abc');
  for (const same of [
    moveEntry(queue, 1, 4),
    moveEntry(queue, 3, 3),
    removeEntry(queue, keyOf(queue, 'c')),
    removeEntry(queue, 'gone'),
    jumpTo(queue, 'gone'),
    dropAutoplay(queue),
    addToQueue(queue, []),
  ])
    expect(same).toBe(queue);
});

test('songs follow each other as the repeat mode says', () => {
  const last = listen('abc', 2);
  const next = (queue: AudioQueue, manual?: boolean) => advance(queue, manual)?.index;
  expect([next(last), next(last, true), upcomingEntry(last)]).toEqual([undefined, undefined, null]);
  const all = setRepeat(last, 'all');
  expect([next(all), upcomingEntry(all)?.item.Id, back({ ...all, index: 0 })?.index]).toEqual([0, 'a', 2]);
  const one = setRepeat(last, 'one');
  expect(advance(one)).toBe(one);
  expect([next(one, true), upcomingEntry(one)?.item.Id]).toEqual([0, 'c']);
  expect(back(setRepeat(listen('a'), 'all'))).toBeNull();
});

test('shuffling moves only the chosen list, and its order comes back', () => {
  const queue = appendAutoplay(playNext(listen('abcdef', 1), items('xy'), deps), items('r'), deps);
  const mixed = setShuffle(queue, true, deps);
  expect(order(mixed)).toBe('abxydefcr');
  expect(order(setShuffle(mixed, false))).toBe('abxycdefr');
  const later = setShuffle(jumpTo(mixed, keyOf(mixed, 'f')), false);
  expect([order(later), currentEntry(later)?.item.Id]).toEqual(['abcdefr', 'f']);
  expect(listen('abcde', 3, { shuffle: true })).toMatchObject({
    index: 0,
    entries: [{ item: { Id: 'd' } }, {}, {}, {}, {}],
  });
});

test('a song that the user added and moved down is still there after shuffling', () => {
  const queue = playNext(listen('abcd'), items('x'), deps);
  const moved = moveEntry(queue, 1, 3);
  expect(order(moved)).toBe('abcxd');
  const there = setShuffle(setShuffle(moved, true, deps), false);
  expect(order(there)).toBe('axbcd');
  // What of them has played is history.
  const heard = jumpTo(there, keyOf(there, 'c'));
  expect(order(setShuffle(setShuffle(heard, true, deps), false))).toBe('abcd');
});

test('a saved queue comes back whole or not at all', () => {
  const queue = addToQueue(
    listen('abc', 1, { source: { name: 'Album', id: '1', type: 'MusicAlbum' } }),
    items('x'),
    deps,
  );
  const saved = JSON.parse(JSON.stringify(queue));
  expect(restoreQueue(saved, isAudioItemLike)).toEqual(queue);
  expect(
    restoreQueue(
      { ...saved, index: 7.9, repeat: 'shuffle', original: ['gone'], source: '' },
      isAudioItemLike,
    ),
  ).toMatchObject({ index: 3, repeat: 'off', original: [], source: null });
  for (const broken of [
    null,
    [],
    { entries: [], index: 0 },
    { ...saved, entries: [...saved.entries, { key: 'k' }] },
  ])
    expect(restoreQueue(broken, isAudioItemLike)).toBeNull();
});
