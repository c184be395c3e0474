import { expect, test } from 'vitest';
import { type BeatPlan, type MixPlan, type MixPoints, planMix } from './mixPlan';
import type { AutomixPiece } from './pieces';

const piece = (from: number, bpm: number, change: Partial<AutomixPiece> = {}): AutomixPiece => ({
  from,
  to: from + 45,
  bpm,
  period: 60 / bpm,
  beat: from + 0.2,
  confidence: 0.9,
  soundStart: from,
  soundEnd: from + 45,
  fadeStart: from + 45,
  quietStart: from + 45,
  fullStart: from,
  ...change,
});
/** The end of a song of 200 s, and the beginning of the next. */
const end = (bpm: number, change?: Partial<AutomixPiece>) => piece(155, bpm, change);
const begin = (bpm: number, change?: Partial<AutomixPiece>) => piece(0, bpm, change);
const unsure = { confidence: 0.69 };
const usual = { seconds: 12, durationA: 200, speed: 1 };

const shown = (plan: MixPlan) =>
  plan.kind === 'plain' ? `plain ${plan.reason}` : `${plan.kind} ${plan.beats}`;

test.each<[string, AutomixPiece | null, AutomixPiece | null, Partial<typeof usual>, string]>([
  ['at another speed nothing is mixed', end(128), begin(128), { speed: 1.25 }, 'plain speed'],
  ['nothing known', null, null, {}, 'plain no-beats'],
  ['near tempos lie on one grid', end(128), begin(120), {}, 'beat 16'],
  ['a short fade takes fewer beats', end(128), begin(128), { seconds: 2 }, 'beat 4'],
  ['half the tempo is the same tempo', end(128), begin(64), {}, 'beat 16'],
  ['far tempos meet on a beat', end(128), begin(140), {}, 'phase 4'],
  ['no beats in the second song', end(128), begin(128, unsure), {}, 'phase 4'],
  ['no beats in the first song', end(128, unsure), begin(128), {}, 'plain confidence'],
  ['a slow song in a short fade', end(100), begin(100), { seconds: 2 }, 'phase 3'],
  ['no beat has room', end(50), begin(50), { seconds: 2 }, 'plain too-short'],
  ['too little of the second song was heard', end(128), begin(128, { to: 5 }), {}, 'phase 4'],
])('%s', (_, a, b, options, expected) => {
  expect(shown(planMix(a, b, { ...usual, ...options }))).toBe(expected);
});

test('both songs’ beats fall together, and the mix ends where the first song still plays', () => {
  const a = end(128, { quietStart: 190 });
  const plan = planMix(a, begin(120, { soundStart: 2.1, fullStart: 2.1 }), usual) as BeatPlan;
  const beatsOff = (at: number, beat: number, period: number) => {
    const beats = (at - beat) / period;
    return Math.abs(beats - Math.round(beats));
  };
  expect(plan.rate).toBeCloseTo(128 / 120);
  expect(plan.seconds).toBeCloseTo((16 * 60) / 128);
  expect(beatsOff(plan.startA, plan.beatA, plan.periodA)).toBeCloseTo(0);
  expect(beatsOff(plan.startB, plan.beatB, plan.periodB)).toBeCloseTo(0);
  expect(plan.startB).toBeGreaterThanOrEqual(2.08);
  expect(plan.startA + plan.seconds).toBeLessThanOrEqual(190);
  expect(plan.startA + plan.seconds).toBeGreaterThan(190 - plan.periodA);
});

test('a plain change still skips the silence between the songs', () => {
  const options = { seconds: 8, durationA: 200, speed: 1 };
  const points = (a: AutomixPiece | null, b: AutomixPiece | null) =>
    (planMix(a, b, options) as { points: MixPoints }).points;
  const late = begin(120, { ...unsure, soundStart: 4, fullStart: 30 });
  expect(points(null, late)).toEqual({ startA: 191.75, startB: 15, seconds: 8 });
  const early = end(120, { ...unsure, soundEnd: 170, quietStart: 168 });
  expect(points(early, null)).toEqual({ startA: 162, startB: 0, seconds: 8 });
});
