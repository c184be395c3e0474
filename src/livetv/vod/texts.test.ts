import { expect, test } from 'vitest';
import type { VodPosition, VodTitle } from '@/iptv/vod/records';
import { episodeLine, factsOf, ratingText, runtimeText } from './texts';
import { tileOfFavourite, tileOfItem, tileOfPosition } from './tiles';

test('running times are whole minutes, ratings have one decimal at most', () => {
  expect([undefined, 59, 60, 90, 3600, 3629, 3630, 6720].map(runtimeText)).toEqual([
    null,
    null,
    '1 min',
    '2 min',
    '1 h',
    '1 h',
    '1 h 1 min',
    '1 h 52 min',
  ]);
  expect([undefined, 0, 8, 7.25].map(ratingText)).toEqual([null, null, '★ 8', '★ 7.3']);
  const episode = { id: 'e', season: 1, number: 3, title: 'Ice' };
  expect([episodeLine(episode), episodeLine({ ...episode, duration: 2520 })]).toEqual([
    'S1 E3',
    'S1 E3 · 42 min',
  ]);
});

test('the facts of a title: its details go before its entry, and specials are no season', () => {
  const title: VodTitle = { id: '1', name: 'Hands', categoryId: '', year: 2020, rating: 6 };
  const season = (number: number) => ({ number, name: '', episodes: [] });
  expect(factsOf('film', title, { year: 2019, genre: 'Drama', duration: 6720, rating: 7.4 })).toEqual([
    '2019',
    'Drama',
    '1 h 52 min',
    '★ 7.4',
  ]);
  expect(factsOf('series', title, { seasons: [1, 2, 0].map(season) })).toEqual(['2020', '2 seasons', '★ 6']);
  expect(factsOf('series', title, { seasons: [season(0)] })).toEqual(['2020', '★ 6']);
  expect(factsOf('series', null, null)).toEqual([]);
});

test('an episode that was begun goes by its show', () => {
  const saved: VodPosition = {
    kind: 'episode',
    id: '9',
    title: 'Ice',
    seriesName: 'Locks',
    season: 1,
    episode: 2,
    position: 600,
    duration: 2400,
    finished: false,
    at: 0,
  };
  const told = (change: Partial<VodPosition>) => {
    const { key, title, subtitle, progress } = tileOfPosition({ ...saved, ...change });
    return [key, title, subtitle, progress];
  };
  expect(told({})).toEqual(['pos:episode:9', 'Locks', 'S1 E2 · 30 min left', 0.25]);
  expect(told({ season: undefined })).toEqual(['pos:episode:9', 'Locks', '30 min left', 0.25]);
  expect(told({ position: 2380 })[2]).toBe('S1 E2');
  expect(told({ kind: 'film', duration: 0 })).toEqual(['pos:film:9', 'Ice', null, null]);
  expect(tileOfItem('film', { id: '1', name: 'Ice', categoryId: '' }).subtitle).toBeNull();
  expect(tileOfFavourite({ kind: 'series', id: '1', name: 'Locks', at: 0 }).key).toBe('fav:series:1');
});
