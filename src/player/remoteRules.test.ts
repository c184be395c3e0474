import { expect, test } from 'vitest';
import { liveKeyAction, NO_RUN, nextRun, playerFocusOwner, scrubTarget, stackFeedback } from './remoteRules';

test('a run of presses takes larger steps the longer it lasts, and drops those that come too fast', () => {
  let run = NO_RUN;
  let target = 100;
  const press = (now: number, dir: 1 | -1 = 1) => {
    const next = nextRun(run, dir, now);
    run = next.run;
    if (next.apply) target = scrubTarget(target, run, 1000);
    return target;
  };
  expect([0, 139, 140, 700, 1250, 1700, 2300].map((now) => press(now))).toEqual([
    110, 110, 120, 130, 140, 170, 200,
  ]);
  // A pause or a turn begins a new run.
  expect(press(2901)).toBe(210);
  expect(press(3000, -1)).toBe(200);
});

test.each([
  [5, -1, 100, 0],
  [5, -1, 0, 0],
  [95, 1, 100, 100],
  [95, 1, 0, 105],
] as const)('a step from %i by %i in a title of %i s ends at %i', (from, dir, duration, expected) => {
  expect(scrubTarget(from, { dir, start: 0, at: 0, applied: 0 }, duration)).toBe(expected);
});

test('seeks to one side add up', () => {
  const first = stackFeedback(null, 'left', -10);
  expect(stackFeedback(first, 'left', -10)).toEqual({ side: 'left', seconds: 20, key: 2 });
  expect(stackFeedback(first, 'right', 10)).toEqual({ side: 'right', seconds: 10, key: 2 });
});

test.each([
  [{ error: true, promptShown: true, promptFocused: true, controlsVisible: false }, 'controls'],
  [{ error: false, promptShown: true, promptFocused: false, controlsVisible: false }, 'prompt'],
  [{ error: false, promptShown: false, promptFocused: false, controlsVisible: false }, 'layer'],
  [{ error: false, promptShown: true, promptFocused: false, controlsVisible: true }, 'controls'],
  [{ error: false, promptShown: true, promptFocused: true, controlsVisible: true }, 'prompt'],
])('the focus of %o belongs to the %s', (shown, owner) => {
  expect(playerFocusOwner(shown)).toBe(owner);
});

test.each([
  ['up', 'hidden', 'zap 1'],
  ['up', 'card', 'zap 1'],
  ['down', 'video', 'zap -1'],
  ['up', 'buttons', null],
  ['channelDown', 'buttons', 'zap -1'],
  ['right', 'card', 'toButtons'],
  ['left', 'hidden', 'wake'],
  ['rewind', 'card', 'wake'],
  ['select', 'video', null],
] as const)('among channels %s with the focus in "%s" means %s', (key, area, meaning) => {
  const action = liveKeyAction(key, area);
  expect(action && Object.values(action).join(' ')).toBe(meaning);
});
