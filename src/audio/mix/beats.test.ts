import { expect, test } from 'vitest';
import { RATE, song } from '../../../tests/unit/testSongs';
import { analyseBeats, type BeatAnalysis, settleOctave } from './beats';
import { createRealFft } from './fft';

const options = { pause: async () => {} };
const analyse = async (samples: Float32Array) => (await analyseBeats(samples, RATE, options)) as BeatAnalysis;

/** How far the given moment lies from the grid, in seconds. */
const offGrid = ({ firstBeat, period }: BeatAnalysis, at: number) => {
  const beats = (at - firstBeat) / period;
  return Math.abs(beats - Math.round(beats)) * period;
};

test.each([
  ['a dance song', { bpm: 128, first: 0.3 }],
  ['a slower one', { bpm: 120, first: 0.11 }],
  ['one that no beat of the table hits exactly', { bpm: 97.3, first: 0.4 }],
])('%s: tempo and beats are found to a few hundredths of a second', async (_, { bpm, first }) => {
  const found = await analyse(song({ bpm, first, seconds: 45 }));
  expect(found.bpm).toBeCloseTo(bpm, 0);
  expect(found.confidence).toBeGreaterThan(0.7);
  for (const beat of [0, 40, 60]) expect(offGrid(found, first + (beat * 60) / bpm)).toBeLessThan(0.03);
  expect(found.firstBeat).toBeGreaterThanOrEqual(0);
  expect(found.firstBeat).toBeLessThan(found.period);
});

/** Frames of a hundredth of a second, with strokes of the given strengths by turns. */
const strokes = (period: number, strengths: number[]) =>
  Float64Array.from({ length: 4000 }, (_, i) =>
    i % period ? 0 : (strengths[(i / period) % strengths.length] ?? 0),
  );

test.each([
  ['too fast to tap: every second one is a beat', 30, [1, 0.5], 30, { period: 60, phase: 0 }],
  ['and it is the stronger one', 30, [0.5, 1], 30, { period: 60, phase: 30 }],
  [
    'strokes between the beats as strong as they are: all are beats',
    40,
    [1, 1],
    80,
    { period: 40, phase: 0 },
  ],
  ['but not where that would be too fast', 32, [1, 1], 64, { period: 64, phase: 0 }],
  ['the bass tells where the beat is', 35, [0.5, 1], 70, { period: 70, phase: 35 }],
])('%s', (_, stroke, strengths, period, expected) => {
  const envelope = strokes(stroke, strengths);
  const settled = settleOctave({ full: envelope, low: envelope }, { period, phase: 0, score: 1 }, 0.01);
  expect(settled).toMatchObject(expected);
});

test('where a song sounds, fades and goes quiet', async () => {
  const found = await analyse(song({ bpm: 120, first: 5, seconds: 45, from: 5, fadeFrom: 30, to: 40 }));
  expect(found.soundStart).toBeCloseTo(5, 0);
  expect(found.fullStart).toBeCloseTo(5, 0);
  expect(found.soundEnd).toBeGreaterThan(38);
  expect(found.soundEnd).toBeLessThan(40.1);
  expect(found.fadeStart).toBeGreaterThan(30);
  expect(found.fadeStart).toBeLessThan(found.quietStart + 0.1);
  expect(found.quietStart).toBeLessThan(found.soundEnd);
});

test('silence has no beats, seven seconds are too few, and unwanted work ends', async () => {
  const silence = new Float32Array(8 * RATE);
  expect(await analyse(silence)).toMatchObject({ bpm: 120, confidence: 0, soundStart: 8, fullStart: 0 });
  expect(await analyse(silence.subarray(0, 7 * RATE))).toBeNull();
  const stopped = { ...options, stopped: () => true, sliceMs: 0 };
  expect(await analyseBeats(song({ bpm: 120, first: 0, seconds: 10 }), RATE, stopped)).toBeNull();
});

test('the fast transform gives what the plain one gives', () => {
  const frame = Float32Array.from({ length: 16 }, (_, i) => Math.sin(i * 1.7) + (i % 3));
  const found = new Float32Array(9);
  createRealFft(16).magnitudes(frame, found);
  const plain = Array.from(found, (_, k) => {
    let [re, im] = [0, 0];
    frame.forEach((value, i) => {
      re += value * Math.cos((2 * Math.PI * k * i) / 16);
      im -= value * Math.sin((2 * Math.PI * k * i) / 16);
    });
    return Math.hypot(re, im);
  });
  plain.forEach((value, k) => void expect(found[k]).toBeCloseTo(value, 4));
  expect(() => createRealFft(6)).toThrow('FFT size must be a power of two');
});
