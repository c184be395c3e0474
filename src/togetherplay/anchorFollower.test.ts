/*
 * Lets an `AnchorFollower` steer a simulated player under fake timers and checks what the player
 * was told. The player works out its position from the clock, so advancing the timers moves both
 * it and the group. Each call of `told` empties the log, so an expectation covers only what came
 * since the one before. The group's clock differs from the device's by an hour, which makes any
 * mix-up of the two show as a huge error.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { realTimers } from '@/together/timers';
import { AnchorFollower } from './anchorFollower';
import type { PlayerPort } from './playerPort';
import { PlayIntent } from './playIntent';

/** The group's clock is an hour ahead of this device's. */
const AHEAD = 3_600_000;
const groupNow = () => Date.now() + AHEAD;

/** A player that starts 0.2 s late, and tells what it was told. */
function player(track?: string) {
  const told: string[] = [];
  let position = 0;
  let rate = 1;
  let since: number | null = null;
  // `since` may lie ahead, as a start takes 0.2 s, and until then the position stands still. After
  // a play, 1200 ms add 1.0 s at normal speed.
  const at = () => position + (since === null ? 0 : (Math.max(0, Date.now() - since) / 1000) * rate);
  // Settles the way covered so far into `position` and counts on from now, or from a start that is
  // still to come.
  const stand = (playing: boolean) => {
    position = at();
    since = playing ? Math.max(since ?? 0, Date.now()) : null;
  };
  const state = { buffering: false };
  const port: PlayerPort = {
    position: at,
    isPlaying: () => since !== null,
    isBuffering: () => state.buffering,
    track: () => track ?? null,
    // `isPlaying` is true from here on, though the position moves only 200 ms later.
    play() {
      told.push('play');
      since = Date.now() + 200;
    },
    pause() {
      told.push('pause');
      stand(false);
    },
    seek(to) {
      told.push(`seek ${to.toFixed(1)}`);
      position = to;
      if (since !== null) since = Date.now();
    },
    // The time already played has to be settled at the old speed first, or the new one would apply
    // to it as well.
    setRate(next, shown) {
      told.push(`rate ${next} shows ${shown}`);
      if (since !== null) stand(true);
      rate = next;
    },
    onBuffering: () => () => {},
    dispose() {},
  };
  return { port, state, told: () => told.splice(0).join(', ') };
}

let remoteNow: () => number | null;
let intent: PlayIntent;
let mismatches: string[];
const follower = () => {
  mismatches = [];
  intent = new PlayIntent(Date.now);
  const made = new AnchorFollower({
    now: Date.now,
    // Wrapped, so that a test can replace `remoteNow` after the follower is made.
    remoteNow: () => remoteNow(),
    timers: realTimers,
    held: () => intent.holdsPause(),
    onTrackMismatch: (track) => mismatches.push(track),
  });
  // Looks at the player twice a second, as `follow` expects. The fake timers have to be on by now,
  // or the interval would run in real time.
  setInterval(() => made.follow(), 500);
  return made;
};
/**
 * `inMs` moves the anchor's moment on the group's clock: with 30 and -10 000 the group has reached
 * 40 s by now.
 */
const anchor = (playing: boolean, position: number, inMs = 0) => ({
  playing,
  rate: 1,
  hostTime: groupNow() + inMs,
  position,
});

beforeEach(() => {
  vi.useFakeTimers();
  remoteNow = groupNow;
});
afterEach(() => vi.useRealTimers());

test('a start in the future happens then, and what it was late by is gone after a while', () => {
  const group = follower();
  const { port, told } = player();
  group.attach(port);
  group.setAnchor(anchor(true, 60, 300));
  expect(told()).toBe('seek 60.0');
  // The same timeline, told again, changes nothing.
  group.setAnchor({ ...anchor(true, 60.1, 400) });
  vi.advanceTimersByTime(299);
  expect(told()).toBe('');
  // The start comes at 300 ms and the sound 200 ms later. At 1.03 the player gains 0.03 s each
  // second, so the 0.2 s are made up in less than 7 s, and 10 s after the start it is at 70.
  vi.advanceTimersByTime(10_001);
  expect(told()).toBe('play, rate 1.03 shows 1, rate 1 shows 1');
  expect(port.position()).toBeCloseTo(70, 1);
  // The jump to 60 before the start is not counted as a correction.
  expect(group.corrections.seek).toBe(0);
  // Puts the player behind, so that it is being sped up when it is detached and has to get its
  // normal speed back.
  port.seek(69.7);
  vi.advanceTimersByTime(500);
  told();
  group.detach();
  expect(told()).toBe('rate 1 shows 1');
});

test('a player that does not hear of its speed jumps instead', () => {
  const group = follower();
  const { port, told } = player();
  const { setRate } = port;
  // Logs a speed but keeps playing at 1, like a player that ignores it.
  port.setRate = (rate, shown) => setRate(1, shown ?? rate);
  group.attach(port);
  group.setAnchor(anchor(true, 60, 300));
  vi.advanceTimersByTime(7000);
  // The group is at 66.7 by now: the speeding has gained nothing, and no jump has been made yet.
  expect(port.position()).toBeCloseTo(66.5, 1);
  vi.advanceTimersByTime(8000);
  // The second jump makes up for what the first one missed.
  expect([told().match(/seek 6[^0]|seek 7/g)?.length, group.corrections.seek]).toEqual([2, 2]);
  expect(port.position()).toBeCloseTo(74.7, 1);
});

test('who comes late is taken to where the group is; who paused elsewhere stays unless that is far', () => {
  const group = follower();
  const { port, told } = player();
  group.attach(port);
  group.setAnchor(anchor(true, 30, -10_000));
  // The group is at 40, and the extra 0.1 is the lead that a seek is given for the time it takes.
  expect(told()).toBe('seek 40.1, play');
  group.setAnchor(anchor(false, 40));
  // The player stands at 40.1, within the 0.25 s that a paused one may be off, so it is not moved.
  // At 41 it is too far away.
  expect(told()).toBe('pause');
  group.setAnchor(anchor(false, 41));
  expect(told()).toBe('seek 41.0');
});

test('a pause that was asked for holds at once, and no longer than the group takes to refuse it', () => {
  const group = follower();
  const { port, told } = player();
  group.attach(port);
  group.setAnchor(anchor(true, 0));
  told();
  intent.sent(false);
  group.follow();
  vi.advanceTimersByTime(1500);
  expect(told()).toBe('pause');
  // The hold still stood at the look after 1500 ms and is over at the one after 2000 ms. The group
  // never paused, so the player is taken to where it is by then.
  vi.advanceTimersByTime(600);
  expect(told()).toMatch(/^seek 2\.\d, play$/);
});

test('a player is left alone while nobody knows the time, while it loads, and at another song', () => {
  const group = follower();
  const { port, state, told } = player('b');
  group.attach(port);
  remoteNow = () => null;
  group.setAnchor(anchor(true, 10), 'b');
  vi.advanceTimersByTime(2000);
  expect(told()).toBe('');
  remoteNow = groupNow;
  vi.advanceTimersByTime(2500);
  told();
  state.buffering = true;
  // Far from the group's place, which would call for a correction if the player were not loading.
  port.seek(3);
  told();
  vi.advanceTimersByTime(5000);
  expect(told()).toBe('');
  group.setAnchor(anchor(true, 0), 'c');
  // From here only the other song keeps the follower away.
  state.buffering = false;
  vi.advanceTimersByTime(1000);
  // One report comes at once with the new anchor and two from the looks in the following second.
  expect([told(), mismatches]).toEqual(['', ['c', 'c', 'c']]);
});
