import { expect, test } from 'vitest';
import {
  TAP_IDLE,
  type TapSeekEvent,
  type TapSeekState,
  TOUCH_TIMING,
  tapSeekTransition,
  tapZone,
  type Zone,
} from './tapZones';

const step = { left: 10, right: 30 };
const tap = (zone: Zone, now: number, live = false): TapSeekEvent => ({
  type: 'tap',
  zone,
  live,
  now,
  step,
  timing: TOUCH_TIMING,
});
const seek = (side: 'left' | 'right', now: number): TapSeekEvent => ({
  type: 'seek',
  side,
  now,
  step,
  timing: TOUCH_TIMING,
});
const tick = (now: number): TapSeekEvent => ({ type: 'tick', now });

/** What each event does: "toggle", the seconds of a seek, or null. */
function effects(...events: TapSeekEvent[]) {
  let state: TapSeekState = TAP_IDLE;
  return events.map((event) => {
    const result = tapSeekTransition(state, event);
    state = result.state;
    return result.effect?.type === 'seek' ? result.effect.seconds : (result.effect?.type ?? null);
  });
}

test.each([
  [
    'a lone tap toggles once its window is over',
    [tap('left', 0), tick(299), tick(300)],
    [null, null, 'toggle'],
  ],
  [
    'a double tap seeks, then each tap of either side does, until it is quiet',
    [tap('left', 0), tap('left', 200), tap('left', 600), tap('right', 900), tick(1700), tap('left', 1800)],
    [null, -10, -10, 30, null, null],
  ],
  ['a double tap in the middle toggles at once', [tap('middle', 0), tap('middle', 200)], [null, 'toggle']],
  [
    'a tap elsewhere replaces the first',
    [tap('left', 0), tap('right', 200), tick(500)],
    [null, null, 'toggle'],
  ],
  ['a late second tap is a first one', [tap('left', 0), tap('left', 300)], [null, 'toggle']],
  [
    'a middle tap ends the seeking',
    [tap('left', 0), tap('left', 100), tap('middle', 300), tick(900)],
    [null, -10, null, null],
  ],
  ['live titles only toggle', [tap('left', 0, true), tap('left', 100, true)], [null, 'toggle']],
  ['a seek drops a waiting tap', [tap('left', 0), seek('right', 100), tick(900)], [null, 30, null]],
])('%s', (_, events, expected) => {
  expect(effects(...events)).toEqual(expected);
});

test('a streak adds up on its side, and an unchanged state is the same object', () => {
  const first = tapSeekTransition(TAP_IDLE, seek('left', 0)).state;
  const second = tapSeekTransition(first, seek('left', 400)).state;
  expect(second).toMatchObject({ side: 'left', seconds: 20 });
  expect(tapSeekTransition(second, seek('right', 500)).state).toMatchObject({ seconds: 30 });
  expect(tapSeekTransition(second, tick(600)).state).toBe(second);
});

test.each([
  [300, 'left'],
  [301, 'middle'],
  [600, 'right'],
])('a tap at %i of 900 is %s', (x, zone) => expect(tapZone(x, 900)).toBe(zone));
