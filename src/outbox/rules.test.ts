import { expect, test } from 'vitest';
import {
  due,
  flush,
  flushByAccount,
  isOutdated,
  markFailed,
  migrateOutbox,
  type OutboxStore,
  type PlayedProgressEntry,
  pendingAccounts,
  record,
} from './rules';

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const LENGTH = 100 * 60 * 10_000_000;
const T = Date.UTC(2031, 0, 1, 9);

const anna = { serverId: 'den', userId: 'anna' };
const ben = { serverId: 'barn', userId: 'ben' };
const at = (time: number, fraction = 0.5, more: object = {}) => ({
  ...anna,
  itemId: 'film',
  positionTicks: LENGTH * fraction,
  runTimeTicks: LENGTH,
  at: time,
  ...more,
});

const stateOf = (entries: readonly PlayedProgressEntry[]) =>
  entries.map(({ itemId, positionTicks, played }) => [itemId, played ? 'played' : positionTicks / LENGTH]);

test.each([
  ['a position near the end counts as played', [at(T, 0.95)], 'played'],
  ['without a length only the mark counts', [at(T, 0.95, { runTimeTicks: null })], 0.95],
  ['a late event never undoes a newer one', [at(T, 0.5), at(T - 1, 0.2)], 0.5],
  ['reports after the end keep the played mark', [at(T, 1), at(T + 30 * SECOND, 0.1)], 'played'],
  [
    'watching it again replaces the played mark, however often reports come',
    [at(T, 1), ...[10, 20, 30, 40, 50, 60].map((s) => at(T + s * SECOND, s / 1000))],
    0.06,
  ],
])('%s', (_, events, state) => {
  expect(stateOf(events.reduce(record, [] as readonly PlayedProgressEntry[]))).toEqual([['film', state]]);
});

test.each([
  ['seen to its end meanwhile', 0.5, true],
  ['that goes on in another file, which the server takes for seen', 0.95, false],
])('a slow server that hears of the start late: a film %s', (_, left, isOver) => {
  const [entry] = record([], at(T, left, { played: false }));
  const UserData = { Played: true, LastPlayedDate: new Date(T + SECOND).toISOString() };
  expect(entry && isOutdated(entry, UserData)).toBe(isOver);
});

test.each<[string, object, object, boolean]>([
  ['marked as played since, whenever that was', { unplayedDate: T - SECOND }, {}, true],
  ['played elsewhere since, before it was watched here', { unplayedDate: T - MINUTE }, {}, false],
  ['played before, or kept by an older version', {}, {}, false],
  ['seen to its end here, too', { unplayedDate: T - SECOND, played: true }, {}, false],
  [
    'marked as unplayed since',
    { unplayedDate: T - SECOND },
    { Played: false, LastPlayedDate: undefined },
    false,
  ],
])('the place in a film that was %s', (_, known, told, isOver) => {
  const [entry] = record([], at(T, 0.5, known));
  const UserData = { Played: true, LastPlayedDate: new Date(T - SECOND).toISOString(), ...told };
  expect(entry && isOutdated(entry, UserData)).toBe(isOver);
});

test('failed sends wait longer and longer, up to an hour', () => {
  let entries = record([], at(T));
  const waits = [1, 2, 3, 4, 5, 6].map(() => {
    entries = markFailed(entries, entries[0] as PlayedProgressEntry, T);
    return ((entries[0]?.nextTryAt ?? 0) - T) / MINUTE;
  });
  expect(waits).toEqual([0.5, 2, 8, 32, 60, 60]);
  expect(due(entries, T + 59 * MINUTE)).toEqual([]);
  expect(stateOf(record(entries, at(T + 1, 0.6)))).toEqual([['film', 0.6]]);
  expect(due(record(entries, at(T + 1, 0.6)), T + 1)).toHaveLength(1);
});

function storeOf(...events: ReturnType<typeof at>[]): OutboxStore {
  let entries = events.reduce(record, [] as readonly PlayedProgressEntry[]);
  return {
    read: () => entries,
    write: (next) => {
      entries = next;
    },
  };
}

const options = {
  now: () => T,
  isOffline: (error: unknown) => error === 'offline',
};

test.each([
  ['server error', 1],
  ['offline', 0],
])('an account is sent in order up to a failure: %s', async (failure, attempts) => {
  const store = storeOf(
    at(T - 1, 0.5, { itemId: 'c' }),
    at(T - 3, 0.5, { itemId: 'a' }),
    at(T - 2, 0.5, { itemId: 'b' }),
  );
  const seen: string[] = [];
  const send = async ({ itemId }: PlayedProgressEntry) => {
    seen.push(itemId);
    if (itemId === 'b') throw failure;
    return true;
  };
  expect(await flush(store, { send }, { ...options, scope: anna })).toBe(1);
  expect(store.read()).toMatchObject([
    { itemId: 'c', attempts: 0 },
    { itemId: 'b', attempts },
  ]);
  expect(seen).toEqual(['a', 'b']);
});

test('what happens during a flush is kept, and a short look is not sent', async () => {
  const store = storeOf(at(T - 2, 0.5), at(T - 1, 0.01, { itemId: 'glance' }));
  const seen: string[] = [];
  const send = async ({ itemId }: PlayedProgressEntry) => {
    seen.push(itemId);
    store.write(record(store.read(), at(T, 0.7)));
    return true;
  };
  await flush(store, { send }, { ...options, scope: anna });
  expect(seen).toEqual(['film']);
  expect(stateOf(store.read())).toEqual([['film', 0.7]]);
});

test('the account that waited longest goes first; one that can not be reached waits untouched', async () => {
  const store = storeOf(at(T - 1), at(T - 2, 0.5, ben), at(T - 3, 0.5, { userId: 'cara' }));
  expect(pendingAccounts(store.read())).toEqual([{ serverId: 'den', userId: 'cara' }, ben, anna]);
  const transportFor = async ({ userId }: { userId: string }) =>
    userId === 'cara' ? null : { send: async () => true };
  expect(await flushByAccount(store, transportFor, options)).toEqual([
    { account: ben, sent: 1 },
    { account: anna, sent: 1 },
  ]);
  expect(store.read()).toMatchObject([{ userId: 'cara', attempts: 0 }]);
});

test('damaged entries of a stored outbox cost no other entry', () => {
  const entry = { ...anna, itemId: 'film', positionTicks: 5 };
  const entries = [null, 'x', { ...entry, positionTicks: '5' }, { ...entry, itemId: null }, entry];
  expect(migrateOutbox({ schemaVersion: 1, entries })).toEqual([
    { ...entry, at: 0, attempts: 0, nextTryAt: 0 },
  ]);
  for (const other of [null, [], { schemaVersion: 2, entries }, { schemaVersion: 1 }])
    expect(migrateOutbox(other)).toEqual([]);
});
