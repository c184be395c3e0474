import { expect, test } from 'vitest';
import {
  countdownClock,
  countdownLeft,
  endPlaysNext,
  nextUpPhase,
  nextUpStartsAt,
  setCountdownRunning,
} from './nextUp';
import {
  type AutoSkipEvent,
  type AutoSkipState,
  autoRanges,
  buttonShows,
  externalSegments,
  initialAutoSkip,
  normalizeSegments,
  rangeKey,
  type SkipSegment,
  skipPromptAt,
  skippedNow,
  transitionAutoSkip,
  undoneRange,
} from './skipRules';

const intro: SkipSegment = { label: 'intro', title: 'Intro', start: 0, end: 60 };
const credits: SkipSegment = { label: 'outro', title: 'Credits', start: 1300, end: 1398 };
const auto = { choices: { 'jellyfin:intro': { mode: 'auto' as const, at: 0 } }, scope: 'jellyfin' };
const ranges = autoRanges([intro, credits], auto);
const time = (position: number, now: number, allowed = true): AutoSkipEvent => ({
  type: 'time',
  now,
  position,
  ranges,
  allowed,
});
const after = (...events: AutoSkipEvent[]) =>
  events.reduce<AutoSkipState>(transitionAutoSkip, initialAutoSkip);

test('server segments: known kinds, long enough, in order', () => {
  const segment = (Type: 'Intro' | 'Outro' | 'Unknown', from: number, to: number) => ({
    Type,
    StartTicks: from * 1e7,
    EndTicks: to * 1e7,
  });
  expect(
    normalizeSegments([
      segment('Outro', 1300, 1398),
      segment('Unknown', 1, 90),
      segment('Intro', 100, 101.5),
      segment('Intro', 0, 60),
    ]),
  ).toEqual([intro, credits]);
  expect(normalizeSegments(null)).toEqual([]);
});

test("an extension's segments: any label, any length, but never backwards", () => {
  const given = { label: 'sponsor', start: 30, end: 30.5 };
  const wrong = [
    { ...given, label: '' },
    { ...given, start: -1 },
    { ...given, end: 30 },
    { ...given, end: Number.POSITIVE_INFINITY },
  ];
  expect(externalSegments([given, ...wrong, { ...given, start: 5, title: 'Ad' }])).toEqual([
    { label: 'sponsor', title: 'Ad', start: 5, end: 30.5 },
    { label: 'sponsor', title: 'sponsor', start: 30, end: 30.5 },
  ]);
});

test('skips a range once, and never in its last second', () => {
  const skipped = after(time(0.2, 1000));
  expect(skippedNow(initialAutoSkip, skipped)?.end).toBe(60);
  expect(after(time(59.2, 1000))).toBe(initialAutoSkip);
  expect(after(time(0.2, 1000, false))).toBe(initialAutoSkip);
  const later = transitionAutoSkip(skipped, time(3, 2000));
  expect(later).toBe(skipped);
  expect(transitionAutoSkip(skipped, time(61, 11_000, false)).phase).toBe('idle');
});

test('an undone skip stays undone, and its button shows', () => {
  const skipped = after(time(0.2, 1000));
  expect(buttonShows(intro, auto, skipped, true)).toBe(false);
  const undone = transitionAutoSkip(skipped, { type: 'undo' });
  expect(undoneRange(skipped, undone)?.start).toBe(0);
  expect(undone).toMatchObject({ phase: 'idle', done: [rangeKey(intro)], blocked: [rangeKey(intro)] });
  expect(transitionAutoSkip(undone, time(5, 20_000))).toBe(undone);
  expect(buttonShows(intro, auto, undone, true)).toBe(true);
});

test('who moves into a range wants to see it', () => {
  const there = after({ type: 'userSeek', target: 20, ranges }, time(20, 1000));
  expect(there).toMatchObject({ phase: 'idle', done: [rangeKey(intro)] });
  expect(buttonShows(intro, auto, there, true)).toBe(true);
  expect(after({ type: 'userSeek', target: 700, ranges })).toBe(initialAutoSkip);
});

test('the credits belong to the next-up card when something follows', () => {
  expect(skipPromptAt([intro, credits], 1310, 1400, true)).toBeNull();
  expect(skipPromptAt([intro, credits], 1310, 1400, false)).toMatchObject({
    label: 'Skip Credits',
    target: 1398,
  });
  expect(skipPromptAt([intro, credits], 10, 1400, true)).toMatchObject({ label: 'Skip Intro', target: 60 });
});

test.each([
  [[credits], 1400, 'credits', 1300],
  [[], 1400, 'credits', 1370],
  [[], 100, 'credits', null],
  [[], 40, 'end', 30],
  [[], 25, 'end', null],
  [[credits], 1400, 'film', null],
  [[credits], 0, 'credits', null],
] as const)('the next-up card: %o in %i s, mode %s → %s', (segments, duration, mode, start) =>
  expect(nextUpStartsAt([...segments], duration, mode)).toBe(start),
);

test('a card dismissed before it showed still shows', () => {
  const at = { position: 1310, startsAt: 1300, hasNext: true };
  expect([null, 1290, 1305].map((dismissedAt) => nextUpPhase({ ...at, dismissedAt }))).toEqual([
    'counting',
    'counting',
    'dismissed',
  ]);
});

test('what the end of a title starts', () => {
  const end = { mode: 'end' as const, autoplay: true, hasNext: true, startsAt: 30, dismissedAt: 35 };
  expect(endPlaysNext(end)).toBe(false);
  expect(endPlaysNext({ ...end, dismissedAt: 20 })).toBe(true);
  expect(endPlaysNext({ ...end, mode: 'credits' })).toBe(true);
  expect(endPlaysNext({ ...end, mode: 'credits', autoplay: false })).toBe(false);
  expect(endPlaysNext({ ...end, mode: 'film', autoplay: false })).toBe(true);
});

test('the countdown stands while paused', () => {
  let clock = countdownClock(0, true);
  clock = setCountdownRunning(clock, false, 4000);
  expect(countdownLeft(clock, 8000)).toBe(6);
  clock = setCountdownRunning(clock, true, 9000);
  expect(setCountdownRunning(clock, true, 9500)).toBe(clock);
  expect(countdownLeft(clock, 12_000)).toBe(3);
});
