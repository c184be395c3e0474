import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/accounts/stores';
import { savedCollection, savedRecord } from '../../tests/unit/downloads';
import type { DownloadRecord } from './records';
import { collectionCounts, statusOf } from './status';
import {
  downloadsState,
  dropRecords,
  patchRecord,
  persist,
  putCollection,
  putRecord,
  rekeyRecord,
  replaceDownloads,
  showProgress,
} from './store';

const record = (id: string, more: Partial<DownloadRecord> = {}) =>
  savedRecord({ Id: id, Type: 'Movie' }, more);
let writes: string[] = [];

const LIST = ['downloads.records.v3', 'downloads.records'];

beforeEach(() => {
  vi.useFakeTimers();
  replaceDownloads({}, {});
  putRecord(record('first'));
  writes = [];
  vi.spyOn(storage, 'set').mockImplementation((key) => void writes.push(key));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('frequent changes are saved together, two seconds after the first; a save at once takes their place', () => {
  putRecord(record('a'), false);
  vi.advanceTimersByTime(1900);
  putRecord(record('b'), false);
  expect(writes).toEqual([]);
  vi.advanceTimersByTime(100);
  // Each goes by itself, and the long list follows when the app is left.
  expect(writes).toHaveLength(2);

  persist();
  putRecord(record('c'));
  expect(writes).toHaveLength(3);
  patchRecord('c', (it) => it);
  showProgress('c', (it) => ({ ...it, bytesDone: 5 }));
  vi.advanceTimersByTime(5000);
  expect([writes.length, downloadsState().records.c?.bytesDone]).toEqual([3, 5]);
  vi.advanceTimersByTime(60_000);
  expect(writes).not.toContain(LIST[0]);
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(writes.filter((key) => LIST.includes(key))).toEqual(LIST);
});

test('a device that refuses the write stops nothing, and gets it again once there is room', () => {
  const set = vi.spyOn(storage, 'set').mockImplementation(() => {
    throw new Error('full');
  });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  putRecord(record('a'));
  putRecord(record('b'));
  expect([Object.keys(downloadsState().records), warn.mock.calls.length]).toEqual([['first', 'a', 'b'], 1]);
  set.mockReset();
  vi.advanceTimersByTime(2000);
  expect(String(set.mock.calls)).toMatch(/"a".*"b"/);
});

test('a collection goes with its last member', () => {
  for (const id of ['a', 'b']) putRecord(record(id));
  putCollection(savedCollection({ Id: 'p' }, ['a', 'b', 'lost']));
  putCollection(savedCollection({ Id: 'q' }, ['a']));
  expect(dropRecords(['a']).map(({ id }) => id)).toEqual(['q']);
  expect(downloadsState().collections).toMatchObject({ p: { itemIds: ['b'] } });
});

test('an item that the server has under another id begins anew there, once', () => {
  putRecord(record('a', { state: 'downloading', validator: 'x' }));
  putCollection(savedCollection({ Id: 'p' }, ['a', 'b']));
  expect(rekeyRecord('a', 'a', 'downloads/a')).toBe('missing');
  expect(rekeyRecord('a', 'b', 'downloads/b')).toBe('moved');
  const { records, collections } = downloadsState();
  expect(records.b).toMatchObject({
    itemId: 'b',
    dir: 'downloads/b',
    state: 'downloading',
    bytesDone: 0,
    validator: null,
    item: { Id: 'b' },
    group: { id: 'b' },
    mediaSourceId: 'b',
  });
  expect(collections.p?.itemIds).toEqual(['b']);
  putRecord(record('c'));
  expect(rekeyRecord('b', 'c', 'downloads/c')).toBe('exists');
  expect(downloadsState().records.c?.state).toBe('completed');
});

test.each<[DownloadRecord['state'][], string, number | undefined]>([
  [['completed', 'completed'], 'completed', undefined],
  [['completed', 'queued'], 'queued', 0.5],
  [['downloading', 'failed'], 'downloading', 0],
  [['paused', 'failed'], 'failed', 0],
  [['paused', 'paused'], 'paused', 0],
  [[], 'none', undefined],
])('a collection of %j is %s', (states, state, progress) => {
  const records = Object.fromEntries(
    states.map((it, at) => [
      `m${at}`,
      record(`m${at}`, { state: it, bytesDone: it === 'completed' ? 1000 : 0 }),
    ]),
  );
  const collection = savedCollection({ Id: 'p' }, ['m0', 'm1']);
  expect(statusOf('p', { records, collections: { p: collection } })).toEqual({
    state,
    ...(progress !== undefined && { progress }),
  });
  const done = states.filter((it) => it === 'completed').length;
  expect(collectionCounts(collection, records)).toEqual(states.length ? { done, total: 2 } : null);
});
