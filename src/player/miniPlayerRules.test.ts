import { expect, test } from 'vitest';
import type { LivePlayRequest } from '@/iptv/playRequests';
import { miniSubtitle, pullsOpen } from './miniPlayerRules';

test('the line under the title', () => {
  const episode = { Type: 'Episode', SeriesName: 'Tides', ParentIndexNumber: 1, IndexNumber: 2 } as const;
  expect(miniSubtitle({ item: episode })).toBe('Tides · S1 · E2');
  expect(miniSubtitle({ item: { Type: 'Episode' } })).toBe('');
  expect(miniSubtitle({ item: { Type: 'Movie', ProductionYear: 1999 } })).toBe('1999');
  expect(miniSubtitle({ item: { Type: 'Movie' } })).toBe('Video');
  const live = { channels: [{ group: '' }], index: 0 } as unknown as LivePlayRequest;
  expect(miniSubtitle({ item: {}, live })).toBe('Live TV');
});

test.each([
  [-31, 0, true],
  [-30, 0, false],
  [-10, -501, true],
  [40, 0, false],
])('a pull of %i points at %i a second opens the player: %s', (distance, velocity, opens) => {
  expect(pullsOpen(distance, velocity)).toBe(opens);
});
