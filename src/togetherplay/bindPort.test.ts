import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { initialPlayerState, setPlayerState } from '@/playback/store';
import { bindVideoPort } from './bindPort';
import type { PlayerPort } from './playerPort';
import { whenPlayerReady } from './playerReady';

const film = { kind: 'video', item: { Id: 'a' } } as never;
const direct = {
  play: () => setPlayerState({ playing: true }),
  pause: () => setPlayerState({ playing: false }),
  seek() {},
  rate() {},
  position: () => 0,
};
let heard: string[];
let port: PlayerPort;
const bind = (options = {}) => {
  port = bindVideoPort({ direct }, ({ action }) => heard.push(action), options);
  port.onBuffering((buffering) => heard.push(buffering ? 'loads' : 'loaded'));
};

beforeEach(() => {
  vi.useFakeTimers();
  heard = [];
  setPlayerState({ ...initialPlayerState, owner: 'video', now: film, status: 'ready', playing: true });
});
afterEach(() => {
  port.dispose();
  vi.useRealTimers();
});

const after = (ms: number) => {
  vi.advanceTimersByTime(ms);
  return heard.splice(0).join(' ');
};

test('a hiccup makes nobody wait', () => {
  bind();
  setPlayerState({ status: 'buffering' });
  after(300);
  setPlayerState({ status: 'ready' });
  expect(after(1000)).toBe('');
  setPlayerState({ status: 'buffering' });
  expect(after(500)).toBe('loads');
  setPlayerState({ status: 'ready' });
  expect(after(0)).toBe('loaded');
});

test('a pause on the lock screen is heard when it lasts; the own one, that of a load and that of the end are not', () => {
  bind();
  setPlayerState({ playing: false });
  after(200);
  setPlayerState({ playing: true });
  expect(after(300)).toBe('');
  setPlayerState({ playing: false });
  expect(after(250)).toBe('pause');
  port.play();
  port.pause();
  expect(after(1000)).toBe('');
  port.play();
  setPlayerState({ status: 'buffering', playing: false });
  expect(after(300)).toBe('');
  setPlayerState({ status: 'ready', playing: true });
  setPlayerState({ status: 'ended', playing: false });
  expect([after(1000), port.isPlaying()]).toEqual(['', false]);
  port.dispose();
  setPlayerState({ status: 'ready', playing: true });
  expect(after(1000)).toBe('');
});

test('what somebody else starts is heard also when it has to load for a while', () => {
  bind();
  port.pause();
  setPlayerState({ status: 'buffering', playing: true });
  after(1000);
  setPlayerState({ status: 'ready' });
  expect(after(250)).toBe('loaded play');
});

test('a host hears of the end as a pause, and a load decides by itself whether the player plays', () => {
  bind({ endPauses: true });
  setPlayerState({ status: 'ended', playing: false });
  expect(after(0)).toBe('pause');
  setPlayerState({ status: 'loading' });
  setPlayerState({ status: 'ready', playing: true });
  expect([after(1000), port.isPlaying()]).toEqual(['', true]);
});

test('a load counts as ready only when it is the new one', async () => {
  const ready = whenPlayerReady(1000, { after: film });
  const late = whenPlayerReady(1000, { after: film });
  setPlayerState({ status: 'loading', now: null });
  setPlayerState({ status: 'ready', now: { ...(film as object) } as never });
  expect(await ready).toBe(true);
  expect(await late).toBe(true);
  const never = whenPlayerReady(1000, { after: film });
  vi.advanceTimersByTime(1000);
  expect(await never).toBe(false);
  setPlayerState({ status: 'error' });
  expect(await whenPlayerReady()).toBe(false);
});
