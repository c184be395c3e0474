import { diag } from '@/basics/diag';
import {
  type BeatGrid,
  type BeatLock,
  type LockEvent,
  lockRate,
  lockTransition,
  phaseError,
  startLock,
} from './beatLock';
import type { Deck } from './deck';

export type MixerClock = {
  now(): number;
  /** Both give what stops them. */
  every(ms: number, step: () => void): () => void;
  after(ms: number, act: () => void): () => void;
};

/** At `startA` of the song that plays the next one is to be heard from its `startB` on; both for `seconds`. */
export type MixTiming = { startA: number; startB: number; seconds: number } & (
  | { kind: 'beat'; grid: BeatGrid }
  | { kind: 'phase'; periodA: number }
  | { kind: 'point' }
);

/** How much too late a mix may still begin. */
const latest = (timing: MixTiming) =>
  timing.kind === 'beat' ? timing.grid.periodA / 4 : timing.kind === 'phase' ? 0.03 : 1;
const MOST_LAG_S = 0.3;
const MEASURE_MS = 250;
/** The place of a song that has hardly begun says nothing. */
const BEGUN_S = 0.05;
const SAME_RATE = 0.0001;

type Host = {
  /** The song that plays, and the next one, which stands ready at `at`; null when none does. */
  decks(): { active: Deck; spare: Deck; at: number } | null;
  /** Lets the next song come in, and from then on be the one that plays. */
  overlap(seconds: number): void;
  /** Gives the song that plays a speed; none: the one that the user chose. */
  setRate(rate?: number): void;
};
type Running = {
  timing: MixTiming;
  lock: BeatLock | null;
  cuedAt: number;
  measuredAt: number;
  /** Of the song that came in. */
  rate: number;
  learned: boolean;
};

const ms = (seconds: number) => Math.round(seconds * 10_000) / 10;
const digits = (value: number, count: number) => Number(value.toFixed(count));

/** Begins a mix at its moment, and keeps the beats of both songs together while it lasts. */
export class TimedMix {
  private disarm: (() => void) | null = null;
  private running: Running | null = null;
  private stopRamp = () => {};
  /** How long a player takes to be heard: learned from each mix for the next one. */
  private lag = 0;

  constructor(
    private readonly time: MixerClock,
    private readonly host: Host,
  ) {}

  get armed(): boolean {
    return this.disarm !== null;
  }

  arm(timing: MixTiming): boolean {
    const decks = this.host.decks();
    if (!decks || this.disarm || this.running) return false;
    const { kind, startA, startB } = timing;
    const rate = kind === 'beat' ? timing.grid.rate : 1;
    const leadIn = Math.max(0, startB - decks.at) / rate;
    const lead = startA - leadIn - decks.active.precisePosition - this.lag;
    if (lead < -latest(timing)) {
      diag('mix', 'mix-late', { kind, leadMs: ms(lead) });
      return false;
    }
    this.disarm = this.time.after(Math.max(0, lead) * 1000, () => {
      this.disarm = null;
      this.start(timing, lead >= 0);
    });
    return true;
  }
  drop(): void {
    this.disarm?.();
    this.disarm = null;
  }

  private start(timing: MixTiming, onTime: boolean): void {
    const decks = this.host.decks();
    if (!decks) return;
    const { seconds, kind } = timing;
    const grid = kind === 'beat' ? timing.grid : null;
    const rate = grid?.rate ?? 1;
    if (grid) decks.spare.setRate(rate);
    const now = this.time.now();
    this.running = {
      timing,
      lock: grid && startLock(now),
      cuedAt: decks.at,
      measuredAt: now,
      rate,
      learned: !grid && !onTime,
    };
    const period = grid?.periodA ?? (kind === 'phase' ? timing.periodA : null);
    diag('mix', 'mix-start', {
      kind,
      rate: digits(rate, 4),
      lagMs: ms(this.lag),
      beats: period && Math.round(seconds / period),
      seconds: digits(seconds, 2),
    });
    this.host.overlap(seconds);
  }

  /** To be asked at every step of the overlap. */
  measure(coming: Deck, going: Deck): void {
    const { running } = this;
    const now = this.time.now();
    if (!running || (running.learned && !running.lock) || now - running.measuredAt < MEASURE_MS) return;
    running.measuredAt = now;
    // The first song's place is read on both sides of the second one's: reading takes time.
    const before = going.precisePosition;
    const b = coming.precisePosition;
    const a = (before + going.precisePosition) / 2;
    const { timing, cuedAt, rate } = running;
    const planned = () => b - timing.startB - (a - timing.startA) * rate;
    const error =
      b <= cuedAt + BEGUN_S ? null : timing.kind === 'beat' ? phaseError(timing.grid, a, b) : planned();
    if (error !== null && !running.learned) {
      running.learned = true;
      this.lag = Math.min(MOST_LAG_S, Math.max(0, this.lag - error));
      diag('mix', 'mix-first', { kind: timing.kind, errorMs: ms(error), lagMs: ms(this.lag) });
    }
    this.move({ type: 'measure', at: now, error });
  }

  /** The song that came in is alone now: it goes back to its own speed. */
  finish(): void {
    if (!this.running?.lock) {
      this.end();
      return;
    }
    this.move({ type: 'overlap-end', at: this.time.now() });
    this.stopRamp = this.time.every(MEASURE_MS, () => this.move({ type: 'tick', at: this.time.now() }));
  }

  private move(event: LockEvent): void {
    const { running } = this;
    if (!running?.lock || running.timing.kind !== 'beat') return;
    const { lock: before, timing } = running;
    const lock = lockTransition(before, event);
    running.lock = lock;
    const rate = lockRate(lock, timing.grid.rate, this.time.now(), MEASURE_MS);
    if (Math.abs(rate - running.rate) > SAME_RATE) {
      running.rate = rate;
      this.host.setRate(rate);
    }
    if (lock.kind !== before.kind) {
      const error = event.type === 'measure' ? event.error : null;
      diag('mix', 'mix-lock', { state: lock.kind, errorMs: error && ms(error), rate: digits(rate, 4) });
    }
    if (lock.kind === 'done') this.end();
  }

  /** Neither what was to begin nor what goes on holds any more. */
  cancel(): void {
    this.drop();
    const { running } = this;
    if (!running) return;
    diag('mix', 'mix-cancel', { kind: running.timing.kind, state: running.lock?.kind ?? null });
    this.end();
  }
  private end(): void {
    this.stopRamp();
    if (!this.running) return;
    this.running = null;
    this.host.setRate();
  }
}
