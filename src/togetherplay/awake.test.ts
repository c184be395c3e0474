import { expect, test, vi } from 'vitest';
import { setPlayerState } from '@/playback/store';
import { RESTS_FOR_MS, stayAwake } from './awake';

const device = vi.hoisted(() => ({ awake: false, state: 'active', tell: () => {} }));
vi.mock('@/platform/notInFront', () => ({ keepRunning: (_: string, on: boolean) => (device.awake = on) }));
vi.mock('@/platform/appState', () => ({
  currentAppState: () => device.state,
  onAppState(listener: () => void) {
    device.tell = listener;
    return () => {};
  },
}));

test('a session in which nothing plays lets a phone in a pocket sleep after half an hour, with a word to the others', async () => {
  vi.useFakeTimers();
  const goTo = (state: string) => {
    device.state = state;
    device.tell();
  };
  const goodNight = vi.fn(async () => {});
  stayAwake(true, goodNight);
  setPlayerState({ playing: true });
  goTo('background');
  vi.advanceTimersByTime(5 * RESTS_FOR_MS);
  expect(device.awake).toBe(true);
  setPlayerState({ playing: false });
  vi.advanceTimersByTime(RESTS_FOR_MS - 1);
  expect(device.awake).toBe(true);
  expect(goodNight).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect([goodNight.mock.calls.length, device.awake]).toEqual([1, false]);
  goTo('active');
  expect(device.awake).toBe(true);
  stayAwake(false);
  expect(device.awake).toBe(false);
});
