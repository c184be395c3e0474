// Seeking with a held key of the TV remote: the longer the hold, the faster.

/** Seconds of the video for each second of holding. */
const HOLD_SPEEDS = [10, 30, 60, 120, 240, 480];
export const HOLD_TOP_CHOICES = [30, 60, 120, 240, 480];
export const DEFAULT_HOLD_TOP = 240;
/** Spent at each speed before the next one. */
const HOLD_STEP_MS = 1000;
/** A longer hold ends. */
export const HOLD_MAX_MS = 120_000;

const speedsFor = (top: number) => {
  const speeds = HOLD_SPEEDS.filter((speed) => speed <= top);
  return speeds.length ? speeds : [10];
};

export function holdSpeed(heldMs: number, top: number): number {
  const speeds = speedsFor(top);
  const step = Math.floor(Math.max(0, heldMs) / HOLD_STEP_MS);
  return speeds[Math.min(step, speeds.length - 1)] ?? 10;
}

/** Seconds of the video that the hold has covered. */
export function holdDistance(heldMs: number, top: number): number {
  const speeds = speedsFor(top);
  return speeds.reduce((distance, speed, i) => {
    const left = Math.max(0, heldMs - i * HOLD_STEP_MS);
    const spent = i < speeds.length - 1 ? Math.min(left, HOLD_STEP_MS) : left;
    return distance + (spent * speed) / 1000;
  }, 0);
}

export type Hold = { from: number; dir: -1 | 1; start: number };

export function holdTarget({ from, dir, start }: Hold, now: number, top: number, duration: number): number {
  const target = Math.max(0, from + dir * holdDistance(now - start, top));
  return duration > 0 ? Math.min(target, duration) : target;
}

export const holdPaceLabel = (speed: number): string =>
  speed < 60 ? `${speed} s a second` : `${speed / 60} min a second`;

export function holdDirection(key: string): -1 | 1 | null {
  if (key === 'left' || key === 'rewind') return -1;
  return key === 'right' || key === 'fastForward' ? 1 : null;
}

export const validHoldTop = (value: unknown): number =>
  HOLD_TOP_CHOICES.find((top) => top === value) ?? DEFAULT_HOLD_TOP;
