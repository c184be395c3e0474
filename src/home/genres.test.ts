import { expect, test } from 'vitest';
import { browseGenres, genreCount } from './genres';
import { recommendationRows } from './recommendations';

test('the largest genres come first, those without titles not at all', () => {
  const genres = [
    { Id: '1', Name: 'Western', MovieCount: 2, SeriesCount: 1 },
    { Id: '2', Name: 'Drama', ChildCount: 3 },
    { Id: '3', Name: 'Crime', MovieCount: 0, SeriesCount: 0, ChildCount: 50 },
    { Id: '4', Name: ' ', MovieCount: 9 },
    { Id: '5', Name: 'Comedy', MovieCount: 8 },
  ];
  expect(browseGenres(genres).map(({ Name }) => Name)).toEqual(['Comedy', 'Drama', 'Western']);
  expect(genres.map(genreCount)).toEqual(['2 movies · 1 show', undefined, undefined, '9 movies', '8 movies']);
});

test('a row of recommendations needs a name, another title than the others, and something new', () => {
  const film = { Id: 'film' };
  const begun = { Id: 'begun', UserData: { PlaybackPositionTicks: 1 } as never };
  const category = (BaselineItemName: string, Items: (typeof film)[], RecommendationType = 'x') =>
    ({ BaselineItemName, Items, RecommendationType }) as never;
  const rows = recommendationRows([
    category('  ', [film]),
    category('Alien', [begun]),
    category('Heat', [begun, film], 'SimilarToRecentlyPlayed'),
    category('Heat', [film], 'SimilarToRecentlyPlayed'),
    category('Mann', [film], 'HasLikedDirector'),
    category('Jaws', [film]),
    category('Up', [film]),
  ]);
  expect(rows.map(({ title, items }) => [title, items.length])).toEqual([
    ['Because you watched Heat', 1],
    ['Directed by Mann', 1],
    ['More like Jaws', 1],
  ]);
});
