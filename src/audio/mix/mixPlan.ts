import { fadeLength } from '@/audio/fade';
import type { AutomixPiece } from './pieces';

// How one song passes into the next. Positions are in seconds of their own song, lengths in seconds of the first one.

const MIN_CONFIDENCE = 0.7;
const MAX_TEMPO_DIFF = 0.08;
const PHASE_DRIFT_S = 0.3;
const BEAT_LENGTHS = [32, 16, 8, 4];
const PHASE_LENGTHS = [4, 3, 2];
/** A mix doesn't begin within the first second of what was heard of a song. */
const LEAD_S = 1;
const END_MARGIN_S = 0.25;
const MAX_TAIL_SKIP_S = 20;
const MAX_LEAD_SKIP_S = 15;
const BACK_OFF_S = 0.02;
const TOLERANCE = 1e-6;
const BEAT_TOLERANCE = 1e-9;

export type MixPoints = { startA: number; startB: number; seconds: number };
export type PlainReason = 'speed' | 'no-beats' | 'confidence' | 'too-short' | 'no-room' | 'late';
export type PlainPlan = { kind: 'plain'; reason: PlainReason; points?: MixPoints };
type PhasePlan = MixPoints & {
  kind: 'phase';
  beats: number;
  periodA: number;
  /** "a": only the first song's beats are trusted. */
  align: 'both' | 'a';
  bpmA: number;
  bpmB: number | null;
};
export type BeatPlan = MixPoints & {
  kind: 'beat';
  beats: number;
  /** The speed at which the second song comes in. */
  rate: number;
  beatA: number;
  periodA: number;
  beatB: number;
  periodB: number;
  bpmA: number;
  bpmB: number;
};
export type MixPlan = PlainPlan | PhasePlan | BeatPlan;

export type MixOptions = {
  /** The length that the user chose. */
  seconds: number;
  durationA: number;
  speed: number;
};

const trusted = (piece: AutomixPiece) => piece.confidence >= MIN_CONFIDENCE;
const firstBeatFrom = (at: number, beat: number, period: number) =>
  beat + Math.ceil((at - beat) / period - BEAT_TOLERANCE) * period;

const startBase = ({ from, soundStart, fullStart }: AutomixPiece) =>
  Math.max(from, Math.min(Math.max(soundStart, fullStart), from + MAX_LEAD_SKIP_S));

/** Where the second song begins. */
function startPoint(b: AutomixPiece | null): number {
  if (!b) return 0;
  const base = startBase(b);
  if (!trusted(b)) return base;
  const beat = firstBeatFrom(Math.max(b.from, base - BACK_OFF_S), b.beat, b.period);
  return beat < b.to ? beat : base;
}

/** Where the first song's part ends: before it goes quiet, or has faded for as long as both play. */
function endTarget(a: AutomixPiece | null, seconds: number, durationA: number): number {
  const end = durationA - END_MARGIN_S;
  if (!a) return end;
  const faded = Math.max(Math.min(a.quietStart, a.fadeStart + seconds), durationA - MAX_TAIL_SKIP_S);
  return Math.min(a.soundEnd, a.to, end, faded);
}

/** So that the mix ends on a beat; null when the song's known end has no room for it. */
function startOnBeat(a: AutomixPiece, seconds: number, durationA: number): number | null {
  const beats = Math.floor((endTarget(a, seconds, durationA) - a.beat) / a.period + BEAT_TOLERANCE);
  const start = a.beat + beats * a.period - seconds;
  return start < a.from + LEAD_S || start < a.soundStart ? null : start;
}

/** 2 or 0.5 where one song counts two beats for one of the other. */
function tempoFactor(a: AutomixPiece, b: AutomixPiece): number {
  const distance = (factor: number) => Math.abs(Math.log((b.bpm * factor) / a.bpm));
  return [1, 2, 0.5].reduce((best, factor) => (distance(factor) < distance(best) ? factor : best));
}

function phasePlan(
  a: AutomixPiece,
  b: AutomixPiece,
  fade: number,
  durationA: number,
): PhasePlan | PlainReason {
  const onBeat = trusted(b);
  const drift = onBeat ? Math.abs(1 - a.period / (b.period / tempoFactor(a, b))) : 0;
  const lengths = PHASE_LENGTHS.filter((count) => count * a.period <= fade + TOLERANCE);
  const beats = lengths.find((count) => count * a.period * drift <= PHASE_DRIFT_S) ?? lengths.at(-1);
  if (!beats) return 'too-short';
  const seconds = beats * a.period;
  const startA = startOnBeat(a, seconds, durationA);
  const startB = startPoint(b);
  if (startA === null || startB >= b.to) return 'no-room';
  return {
    kind: 'phase',
    startA,
    startB,
    beats,
    seconds,
    periodA: a.period,
    align: onBeat ? 'both' : 'a',
    bpmA: a.bpm,
    bpmB: onBeat ? b.bpm : null,
  };
}

function beatPlan(a: AutomixPiece, b: AutomixPiece, fade: number, durationA: number): BeatPlan | PlainReason {
  const factor = tempoFactor(a, b);
  const rate = a.bpm / (b.bpm * factor);
  const periodB = b.period / factor;
  const beats = BEAT_LENGTHS.find((count) => count * a.period <= fade + TOLERANCE);
  if (!beats) return 'too-short';
  const seconds = beats * a.period;
  const startA = startOnBeat(a, seconds, durationA);
  const startB = firstBeatFrom(Math.max(b.from, startBase(b) - BACK_OFF_S), b.beat, periodB);
  if (startA === null || startB + seconds * rate > b.to) return 'no-room';
  return {
    kind: 'beat',
    startA,
    startB,
    beats,
    seconds,
    rate,
    beatA: a.beat,
    periodA: a.period,
    beatB: b.beat,
    periodB,
    bpmA: a.bpm,
    bpmB: b.bpm,
  };
}

export function planMix(
  a: AutomixPiece | null,
  b: AutomixPiece | null,
  { seconds, durationA, speed }: MixOptions,
): MixPlan {
  if (Math.abs(speed - 1) > TOLERANCE) return { kind: 'plain', reason: 'speed' };
  const fade = fadeLength(seconds, durationA);
  const plain = (reason: PlainReason): PlainPlan => {
    if ((!a && !b) || fade <= 0) return { kind: 'plain', reason };
    const startA = Math.max(0, endTarget(a, fade, durationA) - fade);
    return { kind: 'plain', reason, points: { startA, startB: startPoint(b), seconds: fade } };
  };
  if (!a || !b) return plain('no-beats');
  if (!trusted(a)) return plain('confidence');
  const close = trusted(b) && Math.abs(a.bpm / (b.bpm * tempoFactor(a, b)) - 1) <= MAX_TEMPO_DIFF;
  const beat = close ? beatPlan(a, b, fade, durationA) : null;
  if (beat && typeof beat !== 'string') return beat;
  const phase = phasePlan(a, b, fade, durationA);
  return typeof phase === 'string' ? plain(beat ?? phase) : phase;
}
