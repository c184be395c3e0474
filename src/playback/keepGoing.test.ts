import { expect, test, vi } from 'vitest';
import { GOES_ON_WITHIN_MS, keepGoing } from './keepGoing';
import { type PlayerState, setPlayerState } from './store';

const keepRunning = vi.hoisted(() => vi.fn());
vi.mock('@/platform/notInFront', () => ({ keepRunning }));

test.each([
  ['video', 'video', 'audio'],
  ['audio', 'music', 'video'],
] as const)(
  'behind other apps %s plays, loads and may still recover; nothing else of it goes on',
  (kind, reason, other) => {
    vi.useFakeTimers();
    keepGoing(kind);
    const goesOn = (state: Partial<PlayerState>) => {
      setPlayerState(state);
      return keepRunning.mock.calls.findLast(([named]) => named === reason)?.[1];
    };
    expect(goesOn({ owner: kind, status: 'loading' })).toBe(true);
    expect(goesOn({ status: 'ready', playing: true })).toBe(true);
    expect(goesOn({ status: 'error', playing: false })).toBe(true);
    vi.advanceTimersByTime(GOES_ON_WITHIN_MS);
    expect(goesOn({})).toBe(false);
    expect(goesOn({ status: 'loading' })).toBe(true);
    expect(goesOn({ status: 'ready' })).toBe(false);
    expect(goesOn({ owner: other, playing: true })).toBe(false);
  },
);
