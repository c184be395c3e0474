import type { Slicer } from './slicer';

// Beat grids over an onset envelope. Periods, phases and ranges are in frames, and may be fractions.

export type Grid = { period: number; phase: number; score: number };

const CANDIDATES = 4;
const STEADY_S = 0.025;

/** The mean of the envelope on the grid. Half a million of them make one analysis. */
export function combScore(
  envelope: Float64Array,
  period: number,
  phase: number,
  from = 0,
  to = envelope.length - 1,
): number {
  const start = phase < from ? phase + Math.ceil((from - phase) / period) * period : phase;
  const last = envelope.length - 1;
  const end = Math.min(to, last);
  let sum = 0;
  let count = 0;
  for (let position = start; position <= end; position += period) {
    const whole = Math.floor(position);
    const value = envelope[whole] as number;
    const next = whole < last ? (envelope[whole + 1] as number) : value;
    sum += value + (next - value) * (position - whole);
    count++;
  }
  return count ? sum / count : 0;
}

function mean(values: ArrayLike<number>): number {
  let sum = 0;
  for (let i = 0; i < values.length; i++) sum += values[i] as number;
  return values.length ? sum / values.length : 0;
}

/** The likeliest lengths of a beat, best first; null when the work was stopped. */
export async function tempoLags(
  envelope: Float64Array,
  hopSeconds: number,
  slicer: Slicer,
): Promise<number[] | null> {
  const lo = Math.max(2, Math.floor(0.3 / hopSeconds));
  const hi = Math.ceil(1 / hopSeconds);
  if (envelope.length < 4 * hi) return [];
  const middle = mean(envelope);
  const centred = envelope.map((value) => value - middle);
  const likeness = new Float64Array(hi + 2);
  for (let lag = lo - 1; lag <= hi + 1; lag++) {
    if (await slicer.step()) return null;
    let sum = 0;
    for (let i = 0; i + lag < centred.length; i++)
      sum += (centred[i] as number) * (centred[i + lag] as number);
    likeness[lag] = sum / (centred.length - lag);
  }
  const peaks: { lag: number; value: number }[] = [];
  for (let lag = lo; lag <= hi; lag++) {
    const [left, value, right] = [likeness[lag - 1], likeness[lag], likeness[lag + 1]] as [
      number,
      number,
      number,
    ];
    if (value <= 0 || value < left || value < right) continue;
    const bend = left - 2 * value + right;
    const shift = bend < 0 ? Math.max(-0.5, Math.min(0.5, (0.5 * (left - right)) / bend)) : 0;
    peaks.push({ lag: lag + shift, value });
  }
  return peaks
    .sort((a, b) => b.value - a.value)
    .slice(0, CANDIDATES)
    .map(({ lag }) => lag);
}

/** The grid that fits best near a beat's length; null when the work was stopped. */
export async function fitGrid(envelope: Float64Array, lag: number, slicer: Slicer): Promise<Grid | null> {
  let coarse: Grid = { period: lag, phase: 0, score: -1 };
  for (let step = -20; step <= 20; step++) {
    if (await slicer.step()) return null;
    const period = lag * (1 + step * 0.002);
    for (let phase = 0; phase < period; phase++) {
      const score = combScore(envelope, period, phase);
      if (score > coarse.score) coarse = { period, phase, score };
    }
  }
  let best = coarse;
  for (let step = -30; step <= 30; step++) {
    if (await slicer.step()) return null;
    const period = coarse.period * (1 + step * 0.0001);
    for (let shift = -25; shift <= 25; shift++) {
      const phase = coarse.phase + shift * 0.05;
      const score = combScore(envelope, period, phase);
      if (score > best.score) best = { period, phase, score };
    }
  }
  return best;
}

/** How many of the grid's beats have an onset of their own. */
export function hitShare(envelope: Float64Array, { period, phase }: Grid, from: number, to: number): number {
  const reach = Math.max(1, 0.06 * period);
  let [hits, beats] = [0, 0];
  for (let position = phase; position <= envelope.length - 1; position += period) {
    if (position < from || position > to) continue;
    beats++;
    let peak = 0;
    for (let i = Math.ceil(position - reach); i <= Math.floor(position + reach); i++)
      peak = Math.max(peak, envelope[i] ?? 0);
    let [sum, count] = [0, 0];
    for (let i = Math.ceil(position - period / 2); i < position + period / 2; i++) {
      const value = envelope[i];
      if (value === undefined) continue;
      sum += value;
      count++;
    }
    if (count && peak > (2 * sum) / count) hits++;
  }
  return beats ? hits / beats : 0;
}

/** 1 when the beats stay on the grid all along; null when the work was stopped. */
export async function steadiness(
  envelope: Float64Array,
  { period, phase }: Grid,
  { from, to, hopSeconds }: { from: number; to: number; hopSeconds: number },
  slicer: Slicer,
): Promise<number | null> {
  const block = 8 * period;
  const end = Math.min(envelope.length - 1, to);
  const offsets: number[] = [];
  for (let start = Math.max(0, from); start + block <= end; start += block) {
    if (await slicer.step()) return null;
    let best = { offset: 0, score: 0 };
    for (let offset = -period / 4; offset <= period / 4; offset += 0.25) {
      const score = combScore(envelope, period, phase + offset, start, start + block);
      if (score > best.score) best = { offset, score };
    }
    if (best.score > 0) offsets.push(best.offset * hopSeconds);
  }
  if (offsets.length < 2) return 0.5;
  const middle = mean(offsets);
  const spread = Math.sqrt(mean(offsets.map((offset) => (offset - middle) ** 2)));
  return Math.exp(-0.5 * (spread / STEADY_S) ** 2);
}

export function contrastOf(envelope: Float64Array, score: number): number {
  return score > 0 ? Math.max(0, (score - mean(envelope)) / score) : 0;
}

/** Prefers grids whose half beats are strong and whose thirds are weak. */
export function metreScore(envelope: Float64Array, { period, phase, score }: Grid): number {
  const middle = mean(envelope);
  if (middle <= 0) return 0;
  const at = (part: number) => combScore(envelope, period, phase + period * part);
  return Math.max(0, (score + 0.5 * at(1 / 2) - (at(1 / 3) + at(2 / 3)) / 2) / middle);
}
