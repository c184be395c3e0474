import { expect, test } from 'vitest';
import { fnv1a } from './fnv1a';

test('the hash is the published one, also in two steps', () => {
  expect(['', 'abc'].map((text) => fnv1a(text))).toEqual([2166136261, 440920331]);
  expect(fnv1a('bc', fnv1a('a'))).toBe(440920331);
});
