import { expect, test, vi } from 'vitest';
import { GOES_ON_WITHIN_MS, keepGoing } from './keepGoing';
import { type PlayerState, setPlayerState } from './store';

const keepRunning = vi.hoisted(() => vi.fn());
vi.mock('@/platform/notInFront', () => ({ keepRunning }));
const leaveSilentAddress = vi.hoisted(() => vi.fn());
vi.mock('@/net/connection', () => ({ leaveSilentAddress }));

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

test('what stands still for longer than a jump takes may come from an address that fell silent', () => {
  vi.useFakeTimers();
  keepGoing('video');
  const isDoubted = (status: PlayerState['status'], ms: number) => {
    leaveSilentAddress.mockClear();
    setPlayerState({ owner: 'video', status });
    vi.advanceTimersByTime(ms);
    return leaveSilentAddress.mock.calls.length > 0;
  };
  expect(isDoubted('buffering', 900)).toBe(false);
  expect(isDoubted('ready', 60_000)).toBe(false);
  expect(isDoubted('buffering', 1100)).toBe(true);
});
