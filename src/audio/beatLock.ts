// Holds the beats of a song that comes in on those of the song that goes, by its speed alone. All lengths in seconds,
// moments in milliseconds.

export type BeatGrid = {
  /** Any beat of the first song, and of the second one. */
  beatA: number;
  periodA: number;
  beatB: number;
  /** By the second song's own clock. */
  periodB: number;
  /** The speed at which the second song's beats come as fast as the first one's. */
  rate: number;
};

const MAX_NUDGE = 0.03;
/** A difference is made up for in this time. */
const CORRECT_S = 1.5;
const LOCK_TOLERANCE_S = 0.012;
const RELOCK_S = 0.03;
const MAX_SEEK_MS = 8000;
const RAMP_MS = 4000;
const MAX_RELOCKS = 2;

export type BeatLock =
  /** `good`: measurements in a row that were near enough. */
  | { kind: 'seeking'; since: number; nudge: number; good: number; relocks: number }
  | { kind: 'locked'; since: number; error: number; relocks: number }
  /** It couldn't be held: both songs go on as they are. */
  | { kind: 'free'; since: number }
  /** The second song is alone, and comes back to its own speed. */
  | { kind: 'ramp'; since: number; from: number }
  | { kind: 'done' };
const DONE: BeatLock = { kind: 'done' };

/** `error`: how far the second song is ahead; null when that isn't known yet. */
export type LockEvent =
  | { type: 'cancel' }
  | { type: 'overlap-end'; at: number }
  | { type: 'tick'; at: number }
  | { type: 'measure'; at: number; error: number | null };

export const startLock = (now: number): BeatLock => ({
  kind: 'seeking',
  since: now,
  nudge: 0,
  good: 0,
  relocks: 0,
});

const nudgeFor = (error: number) => Math.min(MAX_NUDGE, Math.max(-MAX_NUDGE, -error / CORRECT_S));

export function lockTransition(lock: BeatLock, event: LockEvent): BeatLock {
  if (lock.kind === 'done' || event.type === 'cancel') return DONE;
  const { at } = event;
  if (event.type === 'overlap-end')
    return lock.kind === 'ramp'
      ? lock
      : { kind: 'ramp', since: at, from: lock.kind === 'seeking' ? 1 + lock.nudge : 1 };
  if (event.type === 'tick') return lock.kind === 'ramp' && at - lock.since >= RAMP_MS ? DONE : lock;
  return measured(lock, at, event.error);
}

function measured(lock: BeatLock, at: number, error: number | null): BeatLock {
  if (lock.kind === 'locked') {
    if (error === null || Math.abs(error) <= RELOCK_S) return lock;
    if (lock.relocks >= MAX_RELOCKS) return { kind: 'free', since: at };
    return { kind: 'seeking', since: at, nudge: nudgeFor(error), good: 0, relocks: lock.relocks + 1 };
  }
  if (lock.kind !== 'seeking') return lock;
  if (at - lock.since > MAX_SEEK_MS) return { kind: 'free', since: at };
  if (error === null) return lock;
  if (Math.abs(error) > LOCK_TOLERANCE_S) return { ...lock, nudge: nudgeFor(error), good: 0 };
  return lock.good
    ? { kind: 'locked', since: at, error, relocks: lock.relocks }
    : { ...lock, nudge: 0, good: 1 };
}

/** The speed of the second song. After the mix it changes in steps, one each `tick` milliseconds. */
export function lockRate(lock: BeatLock, rate: number, now: number, tick: number): number {
  switch (lock.kind) {
    case 'seeking':
      return rate * (1 + lock.nudge);
    case 'ramp': {
      const steps = Math.ceil(RAMP_MS / tick);
      const taken = Math.min(steps, Math.floor((now - lock.since) / tick));
      const from = rate * lock.from;
      return from + ((1 - from) * taken) / steps;
    }
    case 'done':
      return 1;
    default:
      return rate;
  }
}

/** How far the second song is ahead of the nearest beat of the first one. */
export function phaseError({ beatA, periodA, beatB, periodB }: BeatGrid, a: number, b: number): number {
  const beats = (b - beatB) / periodB - (a - beatA) / periodA;
  return (beats - Math.round(beats)) * periodA;
}
