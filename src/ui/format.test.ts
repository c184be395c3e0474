import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { describe, expect, it } from 'vitest';
import {
  episodeLabel,
  formatBytes,
  formatClock,
  formatClockSeconds,
  formatDuration,
  formatEta,
  formatSpeed,
  formatTime,
  lengthLabel,
  playedFraction,
  remainingLabel,
  spokenTime,
  subtitleFor,
} from './format';

const seconds = (s: number) => s * 10_000_000;
const at = (position: number, length: number, percentage?: number): BaseItemDto => ({
  RunTimeTicks: seconds(length),
  UserData: { Key: '', ItemId: '', PlaybackPositionTicks: seconds(position), PlayedPercentage: percentage },
});

describe('lengths and times', () => {
  it.each([
    [0.4, null, null],
    [-3, null, null],
    [45, '45 s', '0:45'],
    [59.5, '1 min', '1:00'],
    [90, '1 min', '1:30'],
    [3599.6, '1 h', '1:00:00'],
    [3725, '1 h 2 min', '1:02:05'],
    [86_399, '23 h 59 min', '23:59:59'],
  ])('%s s', (length, duration, clock) => {
    expect(formatDuration(seconds(length))).toBe(duration);
    expect(formatClock(seconds(length))).toBe(clock);
    expect(formatClockSeconds(length)).toBe(clock);
    expect(lengthLabel(length)).toBe(duration && `${duration} long`);
  });

  it('shows nothing for what is no number', () => {
    for (const none of [null, undefined, Number.NaN, Number.POSITIVE_INFINITY]) {
      expect([formatClockSeconds(none), lengthLabel(none), formatEta(none)]).toEqual([null, null, null]);
    }
  });

  it.each([
    [44.9, 'a few seconds left'],
    [45, '1 min left'],
    [90, '2 min left'],
    [3570, '1 h left'],
    [5400, '1 h 30 min left'],
  ])('estimates %s s', (left, text) => expect(formatEta(left)).toBe(text));
});

describe('progress', () => {
  it('tells what is left only between the ends', () => {
    expect(remainingLabel(at(1800, 7200))).toBe('1 h 30 min left');
    for (const position of [0, 7200, 9000]) expect(remainingLabel(at(position, 7200))).toBeNull();
  });

  it('takes the server percentage, else the position', () => {
    expect(playedFraction(at(0, 0, 37.5))).toBe(0.375);
    expect(playedFraction(at(1800, 7200))).toBe(0.25);
    expect(playedFraction(at(7200, 7200, 100))).toBeNull();
  });
});

describe('items', () => {
  it.each<[BaseItemDto, string | null]>([
    [{ ParentIndexNumber: 0, IndexNumber: 3 }, 'S0 · E3'],
    [{ IndexNumber: 5 }, 'E5'],
    [{ ParentIndexNumber: 1, IndexNumber: 1, IndexNumberEnd: 2 }, 'S1 · E1–2'],
    [{ ParentIndexNumber: 2 }, 'S2'],
    [{}, null],
  ])('numbers the episode %o', (item, label) => expect(episodeLabel(item)).toBe(label));

  it.each<[BaseItemDto, string | null]>([
    [{ Type: 'Series', ProductionYear: 2010, Status: 'Continuing' }, '2010 –'],
    [{ Type: 'Series', ProductionYear: 2010, EndDate: '2015-06-01T00:00:00Z' }, '2010 – 2015'],
    [{ Type: 'Series', ProductionYear: 2010, EndDate: '2010-06-01T00:00:00Z' }, '2010'],
    [{ Type: 'Series', EndDate: '2010-06-01T00:00:00Z' }, null],
    [{ Type: 'Episode', SeriesName: 'Tides', IndexNumber: 2 }, 'Tides · E2'],
    [{ Type: 'Episode', SeriesName: '', IndexNumber: 2 }, 'E2'],
    [{ Type: 'Audio', Artists: ['Ada', 'Bo'] }, 'Ada'],
    [{ Type: 'AudioBook', Name: 'Part 3', Album: 'Brine', AlbumArtist: 'Mara' }, 'Brine'],
    [{ Type: 'AudioBook', Name: 'Brine', Album: 'Brine', AlbumArtist: 'Mara' }, 'Mara'],
    [{ Type: 'Movie', ProductionYear: 1999 }, '1999'],
    [{ Type: 'Movie' }, null],
  ])('second line of %o', (item, line) => expect(subtitleFor(item)).toBe(line));
});

it.each([
  [-5, '0 B'],
  [999, '999 B'],
  [1500, '2 KB'],
  [999_500, '1000 KB'],
  [1_000_000, '1.0 MB'],
  [12_600_000, '13 MB'],
  [1_500_000_000, '1.5 GB'],
  [123_400_000_000, '123 GB'],
])('%s bytes', (bytes, text) => {
  expect(formatBytes(bytes)).toBe(text);
  expect(formatSpeed(bytes)).toBe(`${text}/s`);
});

it('times as players show and say them', () => {
  expect([3599.9, 3600, 7, -30.4, -0.5].map(formatTime)).toEqual([
    '59:59',
    '1:00:00',
    '0:07',
    '−0:30',
    '−0:00',
  ]);
  expect([3665, 120, -3].map(spokenTime)).toEqual([
    '1 hour 1 minute 5 seconds',
    '2 minutes 0 seconds',
    '0 seconds',
  ]);
});
