import { expect, test, vi } from 'vitest';
import { storage } from '@/accounts/stores';
import {
  clampVolume,
  readVolume,
  reportedVolume,
  setVolumeLevel,
  stepVolume,
  toggleMute,
  volumeIcon,
  volumeProduct,
  volumeText,
} from './volume';

test('steps and mutes', () => {
  expect(stepVolume({ level: 0.98, muted: false }, 1).level).toBe(1);
  expect(stepVolume({ level: 0.03, muted: false }, -1)).toEqual({ level: 0, muted: false });
  expect(stepVolume({ level: 0, muted: true }, 1)).toEqual({ level: 0.05, muted: false });
  expect([0, 0.3].map((level) => toggleMute({ level, muted: level > 0 }))).toEqual([
    { level: 0.5, muted: false },
    { level: 0.3, muted: false },
  ]);
  expect([Number.NaN, 0.456, 1.7, -0.2, 'x'].map(clampVolume)).toEqual([1, 0.46, 1, 0, 1]);
  expect(volumeProduct(0.5, 3, Number.NaN, 0.5)).toBe(0.25);
});

test('how it reads', () => {
  const volume = { level: 0.34, muted: false };
  expect([volumeIcon(volume), volumeText(volume), volumeText({ ...volume, muted: true })]).toEqual([
    'speaker.wave.2.fill',
    '34 percent',
    'Muted',
  ]);
  expect(reportedVolume({ level: 0.5, muted: true }, false)).toEqual({ isMuted: true, volumeLevel: 50 });
  expect(reportedVolume(null, true)).toEqual({ isMuted: true, volumeLevel: null });
  expect(readVolume({ version: 2, level: 0.2 })).toEqual({ level: 1, muted: false });
});

test('a burst of changes is written once, with the last of them', () => {
  vi.useFakeTimers();
  for (const level of [0.2, 0.3, 0.4]) setVolumeLevel(level);
  expect(storage.getString('settings.volume')).toBeUndefined();
  vi.advanceTimersByTime(250);
  expect(JSON.parse(storage.getString('settings.volume') ?? '')).toEqual({
    version: 1,
    level: 0.4,
    muted: false,
  });
  vi.useRealTimers();
});
