/*
 * Plays two cues against a fake clock and notes when `followCues` reports a change, through late
 * positions, a pause, double speed and a jump back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initialPlayerState, setPlayerState } from '@/playback/store';
import { followCues } from './cueClock';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  setPlayerState(initialPlayerState);
});

test('subtitles come and go on time between two reports of the position', () => {
  // The fake timers move `Date` as well, so these times are exact.
  const from = Date.now();
  const seen: [number, string][] = [];
  const cues = [
    { start: 1.1, end: 1.4, text: 'short' },
    { start: 2, end: 9, text: 'long' },
  ];
  setPlayerState({ cues, playing: true, status: 'ready', rate: 1, position: 0 });
  const end = followCues((lines) => seen.push([Date.now() - from, lines.join()]));
  // Odd ticks report 0.06 s too little, such as 0.44 at half a second, which must not shift a cue.
  for (let tick = 1; tick <= 5; tick++) {
    vi.advanceTimersByTime(500);
    // What it tells is never quite now.
    setPlayerState({ position: tick * 0.5 - (tick % 2) * 0.06 });
  }
  expect(seen).toEqual([
    [1100, 'short'],
    [1400, ''],
    [2000, 'long'],
  ]);
  setPlayerState({ playing: false });
  vi.advanceTimersByTime(60_000);
  expect(seen).toHaveLength(3);
  // The clock stands at 62,500 ms. From 5 to the end at 9 takes 2 s at double speed: 64,500.
  setPlayerState({ playing: true, rate: 2, position: 5 });
  vi.advanceTimersByTime(2000);
  expect(seen.at(-1)).toEqual([64_500, '']);
  // Too far back for jitter, so it shows without waiting.
  setPlayerState({ position: 1.2 });
  expect(seen.at(-1)?.[1]).toBe('short');
  end();
  setPlayerState({ position: 0 });
  expect(vi.getTimerCount()).toBe(0);
});
