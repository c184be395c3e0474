import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { expect, test } from 'vitest';
import { mixSeeds, rediscoverAlbumIds, topMusicGenres } from './homePicks';

const NOW = Date.UTC(2026, 5, 1);
const DAY = 86_400_000;

type Played = { plays?: number; ago?: number; artists?: string[]; genres?: string[]; album?: string };
const song = ({ plays, ago, artists = [], genres = [], album }: Played): BaseItemDto => ({
  AlbumId: album,
  ArtistItems: artists.map((Name) => ({ Id: Name.trim(), Name })),
  GenreItems: genres.map((Name) => ({ Id: Name.trim(), Name })),
  UserData: {
    Key: '',
    ItemId: '',
    PlayCount: plays,
    LastPlayedDate: ago === undefined ? undefined : new Date(NOW - ago).toISOString(),
  },
});

test('mixes take turns between the artists and the genres that are played most', () => {
  const pool = [
    song({ plays: 9, artists: ['Bo'], genres: ['Folk'] }),
    song({ plays: 4, artists: ['Zoe', ' '], genres: ['Folk'] }),
    song({ artists: ['Ada', 'Cy'], genres: [] }),
    song({ plays: 3, artists: ['Ada'] }),
  ];
  const names = (max?: number) => mixSeeds(pool, max).map(({ kind, name }) => `${kind} ${name}`);
  expect(names()).toEqual(['artist Bo', 'genre Folk', 'artist Ada', 'artist Zoe', 'artist Cy']);
  expect(names(2)).toEqual(['artist Bo', 'genre Folk']);
  expect(mixSeeds(undefined)).toEqual([]);
});

test('an album comes back once none of its songs was heard for sixty days, the most played first', () => {
  const pool = [
    song({ album: 'just', ago: 60 * DAY, plays: 50 }),
    song({ album: 'old', ago: 60 * DAY + 1, plays: 2 }),
    song({ album: 'older', ago: 90 * DAY, plays: 1 }),
    song({ album: 'older', ago: 400 * DAY }),
    song({ album: 'again', ago: 300 * DAY, plays: 9 }),
    song({ album: 'again', ago: 2 * DAY }),
    song({ album: 'undated', plays: 9 }),
    song({ album: 'loved', ago: 70 * DAY, plays: 3 }),
  ];
  expect(rediscoverAlbumIds(pool, NOW)).toEqual(['loved', 'older', 'old']);
});

test('genres stand by size, where the server tells it', () => {
  const genres = [
    { Id: '1', Name: 'Zydeco', ChildCount: 5 },
    { Id: '2', Name: 'Jazz', SongCount: 0, ChildCount: 30 },
    { Id: '3', Name: 'Folk' },
    { Id: '4', Name: ' ' },
  ];
  expect(topMusicGenres(genres).map(({ Name }) => Name)).toEqual(['Zydeco', 'Folk', 'Jazz']);
});
