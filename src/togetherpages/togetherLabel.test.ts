/*
 * Checks the label for the players and its one-word form together, a state in each row.
 */
import { expect, test } from 'vitest';
import { initialTogether, type TogetherState } from '@/together/store';
import { samples } from './samples';
import { togetherLabel, togetherWord } from './togetherLabel';

// A row with a null label leaves out the word, which then is undefined.
test.each<[Partial<TogetherState> | undefined, string | null, string?]>([
  [samples.group?.st, 'Together · 2 people', 'Together'],
  [{ ...samples.group?.st, waiting: true }, 'Together · Waiting for everyone', 'Waiting'],
  [samples['host-apple']?.st, 'Together · 1 want to join', 'Together'],
  [samples['host-android']?.st, 'Together · Reconnecting…', 'Reconnecting…'],
  [samples['waiting-host']?.st, 'Together · Waiting for the host', 'Waiting'],
  // Nobody has let this device in yet.
  [samples['joining-ble']?.st, null],
  [samples.friends?.st, null],
])('case %#', (state, label, word) => {
  // 'nearby' is only the default: a state that names its own mode overrides it.
  const shown = togetherLabel({ ...initialTogether, mode: 'nearby', ...state });
  expect([shown, shown ? togetherWord(shown) : undefined]).toEqual([label, word]);
});
