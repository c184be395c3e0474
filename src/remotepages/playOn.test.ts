import { beforeEach, expect, test } from 'vitest';
import { beginPlayOn, closePlayOn, endPlayOn, openPlayOn, usePlayOn } from './playOn';

const film = { Id: 'film' };
const phase = () => usePlayOn.getState().phase;
beforeEach(closePlayOn);

test('one device gets the item, and a failure leads back to the others', () => {
  openPlayOn({ Name: 'Nothing that a server knows' });
  expect(phase().name).toBe('closed');
  openPlayOn(film);
  const begun = beginPlayOn('tv');
  expect(begun?.item).toBe(film);
  expect(beginPlayOn('kitchen')).toBeNull();
  expect(endPlayOn(begun?.token ?? 0, false)).toBe(true);
  expect(phase()).toMatchObject({ name: 'choosing', item: film });
  expect(endPlayOn(beginPlayOn('kitchen')?.token ?? 0, true)).toBe(true);
  expect(phase().name).toBe('closed');
});

test('an answer that comes late changes nothing for the next item', () => {
  openPlayOn(film);
  const late = beginPlayOn('tv')?.token ?? 0;
  openPlayOn({ Id: 'other' });
  const next = beginPlayOn('tv')?.token ?? 0;
  expect(endPlayOn(late, true)).toBe(false);
  expect(phase()).toMatchObject({ name: 'starting', token: next });
});
