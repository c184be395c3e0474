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

test('a session in which nothing plays lets a phone in a pocket sleep after half an hour', () => {
  vi.useFakeTimers();
  const goTo = (state: string) => {
    device.state = state;
    device.tell();
  };
  stayAwake(true);
  setPlayerState({ playing: true });
  goTo('background');
  vi.advanceTimersByTime(5 * RESTS_FOR_MS);
  expect(device.awake).toBe(true);
  setPlayerState({ playing: false });
  vi.advanceTimersByTime(RESTS_FOR_MS - 1);
  expect(device.awake).toBe(true);
  vi.advanceTimersByTime(1);
  expect(device.awake).toBe(false);
  goTo('active');
  expect(device.awake).toBe(true);
  stayAwake(false);
  expect(device.awake).toBe(false);
});
