import { expect, test } from 'vitest';
import { readJson, storage } from '@/accounts/stores';
import { holdDistance, holdPaceLabel, holdSpeed, holdTarget } from './hold';
import { liteActive, liteLabel } from './lite';
import {
  bitrateFor,
  DEFAULT_PLAYBACK_SETTINGS,
  qualityLabel,
  readPlaybackSettings,
  usePlaybackSettings,
} from './playback';

test('a damaged setting takes its default, the others stay', () => {
  const stored = {
    wifiBitrate: 'fast',
    liteMode: 'max',
    fadeSeconds: 5,
    holdSeekTop: 100,
    skipBackSeconds: 7,
  };
  expect(readPlaybackSettings(stored)).toEqual({ ...DEFAULT_PLAYBACK_SETTINGS, skipBackSeconds: 7 });
  expect(readPlaybackSettings(null)).toEqual(DEFAULT_PLAYBACK_SETTINGS);
});

test("loading the whole video is off only by the user's own choice", () => {
  expect(readPlaybackSettings({ loadWholeVideo: false }).loadWholeVideo).toBe(true);
  usePlaybackSettings.getState().update({ loadWholeVideo: false });
  const saved = readJson<object>('settings.playback.v1', {});
  expect(Object.keys(saved)).toEqual(Object.keys(DEFAULT_PLAYBACK_SETTINGS));
  expect(readPlaybackSettings(saved).loadWholeVideo).toBe(false);
  storage.remove('settings.playback.v1');
});

test('quality', () => {
  const settings = { ...DEFAULT_PLAYBACK_SETTINGS, cellularBitrate: 0, wifiBitrate: 4_000_000 };
  expect([bitrateFor(settings, true), bitrateFor(settings, false)]).toEqual([200_000_000, 4_000_000]);
  expect([0, 8_000_000, 3_000_000].map(qualityLabel)).toEqual(['Maximum', '8 Mbps (720p)', '3 Mbps']);
});

test('lite mode spares small Android devices', () => {
  const GiB = 1024 ** 3;
  const auto = [0, null, GiB, 1.5 * GiB].map((memory) => liteActive('auto', 'android', memory));
  expect(auto).toEqual([false, false, true, false]);
  expect([liteActive('auto', 'ios', GiB), liteActive('on', 'ios', null)]).toEqual([false, true]);
  expect([liteLabel('auto', true), liteLabel('off', true)]).toEqual(['Auto (on)', 'Off']);
});

test('a held key seeks ever faster up to the chosen speed', () => {
  expect([-5, 0, 1000, 3500, 90_000].map((held) => holdSpeed(held, 240))).toEqual([10, 10, 30, 120, 240]);
  expect(holdDistance(3500, 240)).toBe(160);
  expect(holdDistance(3500, 30)).toBe(85);
  const hold = { from: 20, dir: -1, start: 1000 } as const;
  expect(holdTarget(hold, 4000, 240, 100)).toBe(0);
  expect(holdTarget({ ...hold, dir: 1 }, 4000, 240, 100)).toBe(100);
  expect(holdTarget({ ...hold, dir: 1 }, 4000, 240, 0)).toBe(120);
  expect([240, 30].map(holdPaceLabel)).toEqual(['4 min a second', '30 s a second']);
});
