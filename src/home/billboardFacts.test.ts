import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { billboardEyebrow, billboardFacts, classicFacts } from './billboardFacts';
import { modernArtRequest } from './modernBillboard';

const bare = ({ rating, facts }: ReturnType<typeof classicFacts>) => [rating, ...facts].join('|');

const film: BaseItemDto = {
  Type: 'Movie',
  ProductionYear: 1979,
  OfficialRating: 'R',
  Genres: ['Horror', 'Mystery', 'Drama', 'War'],
  RunTimeTicks: 7200e7,
  CommunityRating: 8,
};

test('a film that was begun tells what is left of it in the modern look', () => {
  expect(bare(classicFacts(film))).toBe('R|1979|2 h|★ 8.0|Horror, Mystery, Drama');
  expect(bare(billboardFacts(film))).toBe('R|1979|Horror, Mystery|2 h|★ 8.0');
  expect(bare(billboardFacts({ ...film, CumulativeRunTimeTicks: 9000e7 }))).toContain('2 h 30 min');
  const begun = { ...film, UserData: { PlaybackPositionTicks: 3600e7 } as never };
  expect(bare(billboardFacts(begun))).toBe('R|1979|Horror, Mystery|1 h left|★ 8.0');
});

test('an episode tells its place and name', () => {
  const episode: BaseItemDto = { Type: 'Episode', Name: 'Bark', ParentIndexNumber: 2, IndexNumber: 5 };
  expect(bare(classicFacts({ ...episode, OfficialRating: 'R' }))).toBe('|S2 · E5 · Bark');
  expect(billboardEyebrow(episode)).toBe('S2 · E5 · BARK');
});

test('no picture is asked for that is larger than full HD', () => {
  const size = (width: number, height: number, density: number, lite = false) =>
    Object.values(modernArtRequest({ width, height }, density, lite));
  expect(size(1920, 810, 1)).toEqual([1920, 810]);
  expect(size(1920, 810, 2)).toEqual([1920, 810]);
  expect(size(960, 405, 2)).toEqual([1920, 810]);
  expect(size(1920, 810, 1, true)).toEqual([1280, 540]);
});
