import { expect, test } from 'vitest';
import {
  canonical,
  hashText,
  mergeStamped,
  readStampedMap,
  type StampedMap,
  sortedAlive,
  stampsOf,
  TOMBSTONE_TTL_MS,
} from './stamped';

test('equal values have one text', () => {
  const text = '{"a":[true,null,null],"b":1,"é\\n":"x"}';
  expect(canonical({ 'é\n': 'x', b: 1, c: undefined, a: [true, null, undefined] })).toBe(text);
  expect([1e21, 1e-7, 0.1, Number.NaN, undefined].map(canonical)).toEqual([
    '1e+21',
    '1e-7',
    '0.1',
    'null',
    'null',
  ]);
});

test('the hash is the published one', () => {
  const hashes = ['a', 'b', 'revenge', 'revenue'].map((text) => Number.parseInt(hashText(text), 36));
  expect(hashes).toEqual([7929297801672961, 8684336938537663, 4051478007546757, 8309097637345594]);
});

const ALL = Number.MAX_SAFE_INTEGER;
const merged = (a: StampedMap<string>, b: StampedMap<string>, now = 0, limit = ALL) =>
  Object.entries(mergeStamped(a, b, now, limit));

test.each([
  ['the later change wins', { at: 1, val: 'a' }, { at: 2, val: 'b' }, 'second'],
  ['of equal age: a deletion', { at: 1, val: 'a' }, { at: 1, del: true }, 'second'],
  ['of equal age: a known value', { at: 1 }, { at: 1, val: 'b' }, 'second'],
  ['of equal age: the first map', { at: 1, val: 'a' }, { at: 1, val: 'b' }, 'first'],
] as const)('%s', (_case, first, second, winner) => {
  expect(merged({ k: first }, { k: second })).toEqual([['k', winner === 'first' ? first : second]]);
});

test('old deletions are forgotten, and a full map loses its oldest keys', () => {
  const gone = { k: { at: 0, del: true } } as const;
  expect(merged(gone, {}, TOMBSTONE_TTL_MS)).toHaveLength(1);
  expect(merged(gone, {}, TOMBSTONE_TTL_MS + 1)).toHaveLength(0);
  const keys = merged({ a: { at: 1 }, b: { at: 3 } }, { c: { at: 2 }, ...gone }, 0, 2).map(([key]) => key);
  expect(keys).toEqual(['b', 'c', 'k']);
});

test('a key of the server cannot reach the prototype of objects', () => {
  const stored = JSON.parse('{"__proto__":{"at":1,"val":{"polluted":true}},"toString":{"at":1}}');
  const read = readStampedMap(stored, (_key, value) => value, 9);
  const both = mergeStamped(read, stored, 0, ALL);
  expect(Object.keys(both)).toEqual(['__proto__', 'toString']);
  expect(Object.keys(stampsOf(both))).toEqual(['__proto__', 'toString']);
  expect(mergeStamped({}, read, 0, ALL).toString).toEqual({ at: 1 });
  expect(({} as { polluted?: boolean }).polluted).toBeUndefined();
});

test('a stored map is read up to its limit, bad entries aside', () => {
  const stored = {
    a: 5,
    b: { at: 1, val: 'no' },
    c: { at: 2, del: true, val: 'x' },
    d: { at: 3, val: 'yes' },
  };
  const read = (limit: number) =>
    readStampedMap(stored, (_key, value) => (value === 'yes' ? value : null), limit);
  expect({ ...read(2) }).toEqual({ b: { at: 1 }, c: { at: 2, del: true } });
  expect(sortedAlive(read(9)).map(([key]) => key)).toEqual(['d', 'b']);
  expect({ ...readStampedMap([], () => 1, 9) }).toEqual({});
});
