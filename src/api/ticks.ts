/** The server's unit of time. */
const TICKS_PER_SECOND = 10_000_000;

export const secondsToTicks = (seconds: number): number =>
  Math.max(0, Math.round(seconds * TICKS_PER_SECOND));

export const ticksToSeconds = (ticks: number | null | undefined): number => (ticks || 0) / TICKS_PER_SECOND;
