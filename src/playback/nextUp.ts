import { isLastFile } from '@/api/filmPlaces';
import { isCredits, type SkipSegment } from './skipRules';
import type { NowPlaying } from './store';

/**
 * "credits": the next title is offered while the credits run; "end": in the last seconds; "film": it is the next file of the
 * same film, which follows without a word.
 */
export type NextUpMode = 'credits' | 'end' | 'film';
export type NextUpPhase = 'hidden' | 'counting' | 'dismissed';

/** A countdown that can pause. `since` is when it last started, null while it stands. Milliseconds. */
export type CountdownClock = { spentMs: number; since: number | null };

const NEXT_UP_FALLBACK_SECONDS = 30;
export const NEXT_UP_COUNTDOWN_SECONDS = 10;
const SHORTEST_WITH_FALLBACK_S = 120;
const SHORTEST_IN_END_MODE_S = 30;

/** What comes next is the rest of the same film. */
export const continuesFilm = (now: NowPlaying | null): boolean => !!now?.film && !isLastFile(now.film);

export function nextUpModeOf(now: NowPlaying | null): NextUpMode {
  if (continuesFilm(now)) return 'film';
  return now?.external?.source.nextAtEnd ? 'end' : 'credits';
}

/** The position in seconds at which the next-up card shows. */
export function nextUpStartsAt(
  segments: SkipSegment[],
  duration: number,
  mode: NextUpMode = 'credits',
): number | null {
  if (mode === 'film' || !(duration > 0)) return null;
  if (mode === 'end') return duration < SHORTEST_IN_END_MODE_S ? null : duration - NEXT_UP_COUNTDOWN_SECONDS;
  const credits = segments.find((segment) => isCredits(segment, duration));
  if (credits) return credits.start;
  return duration < SHORTEST_WITH_FALLBACK_S ? null : duration - NEXT_UP_FALLBACK_SECONDS;
}

export function nextUpPhase(at: {
  position: number;
  startsAt: number | null;
  hasNext: boolean;
  dismissedAt: number | null;
}): NextUpPhase {
  const { position, startsAt, hasNext, dismissedAt } = at;
  if (!hasNext || startsAt === null || position < startsAt) return 'hidden';
  return dismissedAt === null || dismissedAt < startsAt ? 'counting' : 'dismissed';
}

/** Whether reaching the end of a title starts the next one. */
export function endPlaysNext(end: {
  mode: NextUpMode;
  autoplay: boolean;
  hasNext: boolean;
  startsAt: number | null;
  dismissedAt: number | null;
}): boolean {
  const { mode, autoplay, hasNext, startsAt, dismissedAt } = end;
  if (!hasNext) return false;
  if (mode === 'film') return true;
  if (!autoplay) return false;
  return mode === 'credits' || startsAt === null || dismissedAt === null || dismissedAt < startsAt;
}

export const countdownClock = (now: number, running: boolean): CountdownClock => ({
  spentMs: 0,
  since: running ? now : null,
});

const spent = ({ spentMs, since }: CountdownClock, now: number) =>
  spentMs + (since === null ? 0 : Math.max(0, now - since));

export function setCountdownRunning(clock: CountdownClock, running: boolean, now: number): CountdownClock {
  if (running === (clock.since !== null)) return clock;
  return { spentMs: spent(clock, now), since: running ? now : null };
}

/** Seconds left. */
export const countdownLeft = (
  clock: CountdownClock,
  now: number,
  total = NEXT_UP_COUNTDOWN_SECONDS,
): number => Math.max(0, total - spent(clock, now) / 1000);

/** Seconds left in "end" mode, where the title itself is the clock. */
export const endCountdownLeft = (
  position: number,
  duration: number,
  total = NEXT_UP_COUNTDOWN_SECONDS,
): number => (duration > 0 ? Math.min(total, Math.max(0, duration - position)) : total);
