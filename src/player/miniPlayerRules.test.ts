import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { initialPlayerState, type NowPlaying, type PlayerState } from '@/playback/store';
import { dismisses, miniLine, pullsOpen, swipedTo } from './miniPlayerRules';

test('the line under the title', () => {
  const line = (item: BaseItemDto, more: Partial<PlayerState> = {}) =>
    miniLine({ ...initialPlayerState, picked: item, ...more }, 'Long Drive');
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

  const song = (item: BaseItemDto) => line(item, { owner: 'audio' });
  expect(song({ Artists: ['Ada', 'Tomas'], Album: 'Hedgerow' })).toBe('Ada, Tomas');
  expect(song({ Album: 'Hedgerow' })).toBe('Hedgerow');
  expect(song({})).toBe('Long Drive');
});

test.each([
  [-31, 0, 'opens'],
  [-30, 0, null],
  [-10, -501, 'opens'],
  [56, 600, null],
  [57, 0, 'dismisses'],
  [10, 601, 'dismisses'],
])('a pull of %i points at %i a second: %s', (distance, velocity, expected) => {
  const opens = pullsOpen(distance, velocity) && 'opens';
  expect(opens || (dismisses(distance, velocity) ? 'dismisses' : null)).toBe(expected);
});

test.each([
  [-61, 0, 'next'],
  [61, 0, 'previous'],
  [60, 700, null],
  [-5, -701, 'next'],
])('a swipe of %i points at %i a second: %s', (distance, velocity, expected) => {
  expect(swipedTo(distance, velocity)).toBe(expected);
});
