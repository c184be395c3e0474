import { expect, test, vi } from 'vitest';
import { type PlayerState, setPlayerState } from '@/playback/store';
import { keepGoing } from './keepGoing';

const keepRunning = vi.hoisted(() => vi.fn());
vi.mock('@/platform/notInFront', () => ({ keepRunning }));

test('behind other apps a title plays, loads and may still recover; nothing else of it goes on', () => {
  vi.useFakeTimers();
  keepGoing(1000);
  const goesOn = (state: Partial<PlayerState>) => {
    setPlayerState(state);
    return keepRunning.mock.lastCall?.[1];
  };
  expect(goesOn({ owner: 'video', status: 'loading' })).toBe(true);
  expect(goesOn({ status: 'ready', playing: true })).toBe(true);
  expect(goesOn({ status: 'error', playing: false })).toBe(true);
  vi.advanceTimersByTime(1000);
  expect(goesOn({})).toBe(false);
  expect(goesOn({ status: 'loading' })).toBe(true);
  expect(goesOn({ status: 'ready' })).toBe(false);
  expect(goesOn({ owner: 'audio', playing: true })).toBe(false);
});
