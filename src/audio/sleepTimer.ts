/** When playback is to pause by itself. */
export type SleepTimer =
  | { kind: 'off' }
  /** `endsAt` in milliseconds since 1970. */
  | { kind: 'minutes'; minutes: number; endsAt: number }
  /** At the end of a queue entry; `chapterEnd`: where in it its chapter ends, in seconds. */
  | { kind: 'end'; itemKey: string; chapterEnd: number | null };

/** The lengths to choose from. */
export const SLEEP_MINUTES = [5, 15, 30, 45, 60] as const;
const FADE_MS = 10_000;
/** A chapter is over this long before the next one: nothing of that one is to be heard. */
const CHAPTER_EARLY_S = 0.25;

export const sleepOff: SleepTimer = { kind: 'off' };
export const sleepFor = (minutes: number, now: number): SleepTimer => ({
  kind: 'minutes',
  minutes,
  endsAt: now + minutes * 60_000,
});
export const sleepAtEnd = (itemKey: string, chapterEnd: number | null): SleepTimer => ({
  kind: 'end',
  itemKey,
  chapterEnd,
});

/** In milliseconds; null for a timer that doesn't count time. */
export const sleepRemaining = (timer: SleepTimer, now: number): number | null =>
  timer.kind === 'minutes' ? Math.max(0, timer.endsAt - now) : null;

export type SleepFacts = {
  now: number;
  /** Of the entry that plays. */
  itemKey: string | null;
  position: number;
  trackEnded: boolean;
};

export function sleepDue(timer: SleepTimer, { now, itemKey, position, trackEnded }: SleepFacts): boolean {
  if (timer.kind === 'off') return false;
  if (timer.kind === 'minutes') return now >= timer.endsAt;
  if (timer.chapterEnd !== null && itemKey === timer.itemKey)
    return position >= timer.chapterEnd - CHAPTER_EARLY_S;
  return trackEnded || (itemKey !== null && itemKey !== timer.itemKey);
}

/** The music grows silent over its last seconds. */
export function sleepFadeVolume(timer: SleepTimer, now: number, window = FADE_MS): number {
  const left = sleepRemaining(timer, now);
  return left === null || left >= window ? 1 : left / window;
}
