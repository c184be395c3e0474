import { expect, test } from 'vitest';
import { openTogetherSheet, pastLobby, releaseTogetherSheet, setTogether, togetherState } from './store';

test('a screen that goes closes only its own sheet, and each opening is a new one', () => {
  openTogetherSheet('item', { Id: 'film' });
  openTogetherSheet('item');
  releaseTogetherSheet('hub');
  expect(togetherState().sheet).toEqual({ open: true, where: 'item', item: null, seq: 2 });
  releaseTogetherSheet('item');
  expect(togetherState().sheet).toEqual({ open: false, where: 'item', item: null, seq: 2 });
});

test('who is asking to join has left the lobby', () => {
  setTogether({ mode: 'nearby', phase: { name: 'browsing' } });
  expect(pastLobby(togetherState())).toBe(false);
  setTogether({ phase: { name: 'requesting', hostPeerId: 'p', hostName: 'Ana' } });
  expect(pastLobby(togetherState())).toBe(true);
});
