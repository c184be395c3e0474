import { expect, test } from 'vitest';
import { initials } from './channelLogo';
import { clock, timeLeft, timeRange } from './clockTexts';
import { describeProvider } from './providerTexts';
import { libraryTileSubtitle } from './toldTile';

const MINUTE = 60_000;

test('times are those of the device, with two digits', () => {
  const at = (hours: number, minutes: number) => new Date(2026, 5, 1, hours, minutes).getTime();
  expect([at(9, 5), at(0, 0), at(23, 59)].map(clock)).toEqual(['09:05', '00:00', '23:59']);
  expect(timeRange(at(23, 30), at(24, 15))).toBe('23:30–00:15');
});

test.each([
  [-2, 'Ending'],
  [1, 'Ending'],
  [61 / 60, '2 min left'],
  [59, '59 min left'],
  [59.1, '1 h left'],
  [60.1, '1 h 1 min left'],
  [125.5, '2 h 6 min left'],
])('%d minutes before the end: %s', (minutes, text) => {
  expect(timeLeft(minutes * MINUTE, 0)).toBe(text);
});

test('two letters stand for a channel without a logo', () => {
  const letters = [
    'BBC One',
    'ESPN',
    'A&E',
    'N-TV',
    '3sat',
    '(UK) BBC Two',
    'Канал 1',
    '!!!',
    '  ',
    '🎬🍿 Films',
  ]
    .map(initials)
    .join(' ');
  expect(letters).toBe('BO ES AE NT 3S UB К1 # # 🎬F');
});

test('a provider is described in one line', () => {
  const now = 1e12;
  const after = (minutes: number) =>
    describeProvider({ kind: 'm3u', channelCount: 1, refreshedAt: now - minutes * MINUTE }, now).split(
      'loaded ',
    )[1];
  expect([0.4, 0.5, 59.4, 59.5, 47 * 60, 48 * 60].map(after)).toEqual([
    'just now',
    '1 min ago',
    '59 min ago',
    '1 h ago',
    '47 h ago',
    '2 days ago',
  ]);
  const sharedBy = { userId: 'a', name: 'Ada' };
  expect(describeProvider({ kind: 'xtream', channelCount: 0, refreshedAt: null, sharedBy }, now)).toBe(
    'Shared by Ada · 0 channels · not loaded yet',
  );
});

test.each([
  [[], 0, 'Add an IPTV provider'],
  [['Home'], 0, 'Home'],
  [['Home', 'Away'], 0, '2 providers'],
  [['Home', 'Away'], 1, '1 favourite'],
  [['Home'], 12, '12 favourites'],
])('with the providers %j and %i favourites the library says %s', (names, favourites, text) => {
  expect(libraryTileSubtitle(names, favourites)).toBe(text);
});
