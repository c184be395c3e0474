import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { initialPlayerState, type NowPlaying, type PlayerState } from '@/playback/store';
import { miniLine, pullsOpen } from './miniPlayerRules';

test('the line under the title', () => {
  const line = (item: BaseItemDto, more: Partial<PlayerState> = {}) =>
    miniLine({ ...initialPlayerState, picked: item, ...more });
  const episode = { Type: 'Episode', SeriesName: 'Tides', ParentIndexNumber: 1, IndexNumber: 2 } as const;
  expect(line(episode)).toBe('Tides · S1 · E2');
  expect(line({ Type: 'Episode' })).toBe('');
  expect(line({ Type: 'Movie', ProductionYear: 1999 })).toBe('1999');
  expect(line({ Type: 'Movie' })).toBe('Video');
  expect(line(episode, { status: 'error', error: 'Cannot reach the server' })).toBe(
    'Cannot reach the server',
  );
  const live = { channels: [{ group: '' }], index: 0 };
  expect(line({}, { now: { item: {}, live } as unknown as NowPlaying })).toBe('Live TV');
});

test.each([
  [-31, 0, true],
  [-30, 0, false],
  [-10, -501, true],
  [40, 0, false],
])('a pull of %i points at %i a second opens the player: %s', (distance, velocity, opens) => {
  expect(pullsOpen(distance, velocity)).toBe(opens);
});
