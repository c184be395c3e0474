import type { Slicer } from './slicer';

// Where a piece of a song sounds, fades and is at its usual loudness. Levels are in decibels.

const SILENCE = 1e-12;
const BLOCK_S = 0.0464;
/** Below the loud parts by this much, a block counts as silent. */
const SPAN_DB = 40;
const SPAN_FLOOR_DB = -70;
const FADE_DB = 6;

const FRAME_S = 0.1;
const QUIET_DB = 14;
const HEARD_DB = -90;

const decibels = (power: number) => 10 * Math.log10(power + SILENCE);
const sorted = (levels: Float64Array) => levels.slice().sort();

type Envelope = { levels: Float64Array; frameSeconds: number };

/** Null when the work was stopped. */
async function levelsOf(
  samples: Float32Array,
  rate: number,
  frame: number,
  slicer: Slicer,
): Promise<Envelope | null> {
  const levels = new Float64Array(Math.floor(samples.length / frame));
  for (let i = 0; i < levels.length; i++) {
    if (await slicer.step()) return null;
    let sum = 0;
    for (let at = i * frame; at < (i + 1) * frame; at++) sum += (samples[at] as number) ** 2;
    levels[i] = decibels(sum / frame);
  }
  return { levels, frameSeconds: frame / rate };
}

/** Each level becomes the mean power of those up to half the width around it. */
function smooth(levels: Float64Array, width: number): Float64Array {
  const reach = Math.floor(width / 2);
  return levels.map((_, i) => {
    const [from, to] = [Math.max(0, i - reach), Math.min(levels.length - 1, i + reach)];
    let sum = 0;
    for (let at = from; at <= to; at++) sum += 10 ** ((levels[at] as number) / 10);
    return decibels(sum / (to - from + 1));
  });
}

export type SoundSpan = { soundStart: number; soundEnd: number; fadeStart: number };

/** In seconds: the first and last sound, and where the final fall of the level begins. Null when stopped. */
export async function soundSpan(
  samples: Float32Array,
  rate: number,
  slicer: Slicer,
): Promise<SoundSpan | null> {
  const length = samples.length / rate;
  const envelope = await levelsOf(samples, rate, Math.max(64, Math.round(rate * BLOCK_S)), slicer);
  return envelope && soundSpanOf(envelope, length);
}

function soundSpanOf({ levels, frameSeconds }: Envelope, length: number): SoundSpan {
  if (levels.length < 4) return { soundStart: 0, soundEnd: length, fadeStart: length };
  const loud = sorted(levels)[Math.floor(0.9 * levels.length)] as number;
  const threshold = Math.max(loud - SPAN_DB, SPAN_FLOOR_DB);
  const first = levels.findIndex((level) => level > threshold);
  if (first < 0) return { soundStart: length, soundEnd: length, fadeStart: length };
  const last = levels.findLastIndex((level) => level > threshold);
  const soundEnd = (last + 1) * frameSeconds;

  const smoothed = smooth(levels, Math.max(1, Math.round(1 / frameSeconds)));
  const sounding = sorted(smoothed.slice(first, last + 1));
  const usual = sounding[Math.floor(sounding.length / 2)] as number;
  let end = last;
  while (end >= first && (smoothed[end] as number) < usual - FADE_DB) end--;
  return {
    soundStart: first * frameSeconds,
    soundEnd,
    fadeStart: Math.min(soundEnd, (end + 1) * frameSeconds),
  };
}

export type LoudnessPoints = { quietStart: number; fullStart: number };

/** The usual level of the loud parts; null when nothing is heard. */
function referenceLevel(levels: Float64Array): number | null {
  const heard = sorted(levels.filter((level) => level > HEARD_DB));
  if (!heard.length) return null;
  const peak = heard[Math.min(heard.length - 1, Math.floor(0.95 * heard.length))] as number;
  const loud = heard.filter((level) => level >= peak - 20);
  return loud[Math.floor(loud.length / 2)] as number;
}

function loudnessPointsOf({ levels, frameSeconds }: Envelope): LoudnessPoints {
  const reference = referenceLevel(levels);
  if (reference === null) return { quietStart: levels.length * frameSeconds, fullStart: 0 };
  const loudEnough = (level: number) => level >= reference - QUIET_DB;
  const last = smooth(levels, Math.round(1 / frameSeconds)).findLastIndex(loudEnough);
  const first = smooth(levels, Math.round(0.5 / frameSeconds)).findIndex(loudEnough);
  return { quietStart: (last + 1) * frameSeconds, fullStart: Math.max(0, first) * frameSeconds };
}

/** In seconds: where the music goes quiet for good, and where it first reaches its usual loudness. Null when stopped. */
export async function loudnessPoints(
  samples: Float32Array,
  rate: number,
  slicer: Slicer,
): Promise<LoudnessPoints | null> {
  const envelope = await levelsOf(samples, rate, Math.max(1, Math.floor(rate * FRAME_S)), slicer);
  return envelope && loudnessPointsOf(envelope);
}
