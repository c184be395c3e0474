import { expect, test } from 'vitest';
import {
  continuousAlbum,
  fadeBetween,
  fadeGain,
  fadeLength,
  inFadeWindow,
  overlapDue,
  overlapGains,
} from './fade';
import { sleepAtEnd, sleepDue, sleepFadeVolume, sleepFor, sleepRemaining } from './sleepTimer';
import { startCheckIn, startVerdict, transition } from './startWatch';

test('the sleep timer', () => {
  const timer = sleepFor(15, 0);
  const facts = { now: 0, itemKey: 'a', position: 0, trackEnded: false };
  expect([0, 890_000, 895_000, 900_000].map((now) => sleepFadeVolume(timer, now))).toEqual([1, 1, 0.5, 0]);
  expect([899_999, 900_000].map((now) => sleepDue(timer, { ...facts, now }))).toEqual([false, true]);
  expect([sleepRemaining(timer, 905_000), sleepRemaining(sleepAtEnd('a', null), 0)]).toEqual([0, null]);
  const chapter = sleepAtEnd('a', 1800);
  expect([1799.7, 1799.75].map((position) => sleepDue(chapter, { ...facts, position }))).toEqual([
    false,
    true,
  ]);
  const song = sleepAtEnd('a', null);
  expect(sleepDue(song, { ...facts, position: 9999 })).toBe(false);
  expect(sleepDue(song, { ...facts, itemKey: 'b' })).toBe(true);
  expect(sleepDue(song, { ...facts, trackEnded: true })).toBe(true);
});

test('songs are faded into each other, but not where an album goes on', () => {
  const song = (disc: number, track: number) => ({
    AlbumId: 'a',
    ParentIndexNumber: disc,
    IndexNumber: track,
  });
  const rules = { seconds: 6, longForm: false, repeatOne: false, together: false };
  expect([song(1, 6), song(1, 7), song(2, 1)].map((next) => fadeBetween(song(1, 5), next, rules))).toEqual([
    false,
    true,
    false,
  ]);
  expect(continuousAlbum({ AlbumId: 'a', IndexNumber: 1 }, { ...song(1, 2), AlbumId: 'b' })).toBe(false);
  expect(fadeBetween(song(1, 5), song(1, 7), { ...rules, longForm: true })).toBe(false);
  expect([fadeLength(12, 20), fadeLength(12, 0), fadeLength(0, 100)]).toEqual([5, 12, 0]);
  expect([191, 192].map((at) => overlapDue(at, 200, 8))).toEqual([false, true]);
  const { out, into } = overlapGains(0.5);
  expect(out ** 2 + into ** 2).toBeCloseTo(1);
  const point = { position: 196, duration: 200, seconds: 8, fadeIn: false, fadeOut: true };
  expect(fadeGain(point)).toBeCloseTo(Math.SQRT1_2, 4);
  expect([fadeGain({ ...point, position: 190 }), inFadeWindow({ ...point, position: 191 })]).toEqual([
    1,
    true,
  ]);
});

test('a silent player is told to play again, three times at most', () => {
  const silent = { playing: false, buffering: false, loaded: true, finished: false };
  const stuck = { ...silent, buffering: true };
  const watch = { token: 1, kicks: 0, since: 0, readyAt: 1000 };
  const verdict = (change: object, status = silent, now = 2000) =>
    startVerdict({ ...watch, ...change }, status, now);
  expect([verdict({}), verdict({ kicks: 3 }), verdict({}, silent, 180_001)]).toEqual([
    'kick',
    'give-up',
    'give-up',
  ]);
  expect([verdict({}, stuck, 3999), verdict({}, stuck, 4000)]).toEqual(['wait', 'kick']);
  expect(verdict({ kicks: 3 }, { ...silent, playing: true })).toBe('started');
  expect([startCheckIn(watch, silent, 'kick', 0), startCheckIn(watch, stuck, 'wait', 1500)]).toEqual([
    800, 2500,
  ]);
  expect(startCheckIn(watch, { ...stuck, loaded: false }, 'wait', 1500)).toBeNull();
  expect([transition('playing', silent), transition('playing', { ...silent, finished: true })]).toEqual([
    'lost',
    'idle',
  ]);
});
