import { expect, test } from 'vitest';
import { keepItems } from './search';

test('an answer keeps what the one before had, and is the same one when nothing changed', () => {
  const [film, song, show] = ['film', 'song', 'show'].map((Id) => ({ Id, UserData: { Played: false } }));
  const before = [film, song, show];
  const copy = (items: unknown) => JSON.parse(JSON.stringify(items));
  expect(keepItems(before, copy(before))).toBe(before);

  const next = keepItems(before, copy([show, { ...song, UserData: { Played: true } }, { Id: 'new' }]));
  expect(next[0]).toBe(show);
  expect(next[1]).toEqual({ ...song, UserData: { Played: true } });
  expect(next).toHaveLength(3);
  expect(keepItems(undefined, before)).toEqual(before);
});
