import {
  combScore,
  contrastOf,
  fitGrid,
  type Grid,
  hitShare,
  metreScore,
  steadiness,
  tempoLags,
} from './beatGrid';
import { type LoudnessPoints, loudnessPoints, type SoundSpan, soundSpan } from './loudness';
import { hopOf, type Onsets, onsetEnvelopes } from './onsets';
import { type SliceOptions, Slicer } from './slicer';

/** All times in seconds from the start of the samples. */
export type BeatAnalysis = SoundSpan &
  LoudnessPoints & {
    bpm: number;
    /** Seconds for each beat. */
    period: number;
    firstBeat: number;
    /** 0 to 1. */
    confidence: number;
    length: number;
  };

const SHORTEST_S = 8;
const USUAL_BPM = 120;
const FASTEST_BPM = 180;
/** Beats this much stronger than what lies between them are clear. */
const CLEAR_RATIO = 1.15;

const bpmOf = (frames: number, hopSeconds: number) => 60 / (frames * hopSeconds);
const limit = (value: number) => Math.min(1, Math.max(0, value));
const tempoPreference = (bpm: number) => Math.exp(-0.5 * Math.log2(bpm / USUAL_BPM) ** 2);

/** How strong the beats are beside the places half a beat on, and whether those are the true beats. */
function beatRatios({ full, low }: Onsets, period: number, phase: number) {
  const between = phase + period / 2;
  const [lowOn, lowOff] = [combScore(low, period, phase), combScore(low, period, between)];
  const offFirst = lowOff > CLEAR_RATIO * lowOn;
  const [on, off] = offFirst ? [between, phase] : [phase, between];
  const lowRatio = Math.max(lowOn, lowOff) / Math.max(1e-9, Math.min(lowOn, lowOff));
  const fullRatio = combScore(full, period, on) / Math.max(1e-9, combScore(full, period, off));
  return { offFirst, best: Math.max(lowRatio, fullRatio) };
}

/** A grid may count half beats or every second one: this brings it to the beat that one would tap. */
export function settleOctave(onsets: Onsets, { period, phase }: Grid, hopSeconds: number) {
  if (bpmOf(period, hopSeconds) > FASTEST_BPM) {
    const double = 2 * period;
    const weigh = (at: number) =>
      combScore(onsets.low, double, at) + 0.25 * combScore(onsets.full, double, at);
    if (weigh(phase + period) > weigh(phase)) phase += period;
    period = double;
  }
  let ratios = beatRatios(onsets, period, phase);
  if (ratios.best < CLEAR_RATIO && 2 * bpmOf(period, hopSeconds) <= FASTEST_BPM) {
    period /= 2;
    ratios = beatRatios(onsets, period, phase);
  }
  if (ratios.offFirst) phase += period / 2;
  return { period, phase, best: ratios.best };
}

type Rated = { grid: Grid; quality: number; confidence: number };

async function rate(
  full: Float64Array,
  lag: number,
  span: { from: number; to: number; hopSeconds: number },
  slicer: Slicer,
): Promise<Rated | null> {
  const grid = await fitGrid(full, lag, slicer);
  const steady = grid && (await steadiness(full, grid, span, slicer));
  if (!grid || steady === null) return null;
  const strength = hitShare(full, grid, span.from, span.to) * steady;
  return {
    grid,
    quality: metreScore(full, grid) * strength * tempoPreference(bpmOf(grid.period, span.hopSeconds)),
    confidence: contrastOf(full, grid.score) * strength,
  };
}

/** Tempo, beats and loudness of a piece of a song; null when it is too short or the work was stopped. */
export async function analyseBeats(
  samples: Float32Array,
  rateHz: number,
  options: SliceOptions,
): Promise<BeatAnalysis | null> {
  const length = samples.length / rateHz;
  if (length < SHORTEST_S) return null;
  const slicer = new Slicer(options);
  const hopSeconds = hopOf(rateHz) / rateHz;
  const sound = await soundSpan(samples, rateHz, slicer);
  const loudness = await loudnessPoints(samples, rateHz, slicer);
  if (!sound || !loudness) return null;
  const plain: BeatAnalysis = {
    bpm: USUAL_BPM,
    period: 60 / USUAL_BPM,
    firstBeat: 0,
    confidence: 0,
    length,
    ...sound,
    ...loudness,
  };
  const onsets = await onsetEnvelopes(samples, rateHz, slicer);
  const lags = onsets && (await tempoLags(onsets.full, hopSeconds, slicer));
  if (!onsets || !lags) return null;

  const span = { from: sound.soundStart / hopSeconds, to: sound.soundEnd / hopSeconds, hopSeconds };
  let chosen: Rated | null = null;
  for (const lag of lags) {
    const rated = await rate(onsets.full, lag, span, slicer);
    if (!rated) return null;
    if (!chosen || rated.quality > chosen.quality) chosen = rated;
  }
  if (!chosen) return plain;

  const settled = settleOctave(onsets, chosen.grid, hopSeconds);
  const period = settled.period * hopSeconds;
  const beat = (settled.phase + 1) * hopSeconds;
  const clarity = limit((settled.best - 1.05) / 0.25);
  return {
    ...plain,
    bpm: 60 / period,
    period,
    firstBeat: beat - Math.floor(beat / period) * period,
    confidence: limit(chosen.confidence * (0.5 + 0.5 * clarity)),
  };
}
