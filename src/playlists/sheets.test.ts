import { expect, test } from 'vitest';
import { beginAdd, closeAddSheet, endAdd, openAddToPlaylist, startNaming, useSheets } from './sheets';

const phase = () => useSheets.getState().add.name;

test('a failed addition leads back to where it came from; only one runs at a time', () => {
  openAddToPlaylist([{ Name: 'without an id' }]);
  expect(phase()).toBe('closed');
  openAddToPlaylist({ Id: 'song' });
  startNaming();
  const { token = 0 } = beginAdd('new') ?? {};
  expect(beginAdd('other')).toBeNull();
  expect(endAdd(token, false)).toBe(true);
  expect(phase()).toBe('naming');
  expect(endAdd(beginAdd('new')?.token ?? 0, true)).toBe(true);
  expect(phase()).toBe('closed');
});

test('an answer that comes after the sheet was closed and opened anew changes nothing', () => {
  openAddToPlaylist({ Id: 'song' });
  const { token = 0 } = beginAdd('list') ?? {};
  closeAddSheet();
  openAddToPlaylist({ Id: 'film' });
  beginAdd('list');
  expect(endAdd(token, true)).toBe(false);
  expect(phase()).toBe('submitting');
});
