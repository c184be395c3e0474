import { expect, test } from 'vitest';
import { episodeTitle, parseEpisodeName } from './episodes';
import { readDuration, readRating, readYear, splitTitleYear } from './fields';
import { M3uSplitter } from './m3uTitles';
import { parseSeriesInfo, parseVodInfo, parseVodStreams } from './xtreamTitles';

test('facts are read as providers write them', () => {
  expect(
    [
      { rating: '7,5' },
      { rating: 0, rating_5based: 4.2 },
      { rating: 12 },
      { rating: 7.25 },
      { rating: -1 },
    ].map(readRating),
  ).toEqual([7.5, 8.4, 10, 7.3, undefined]);
  expect(['01:30', '1:30:15', '95', '95 min', '0', 'long'].map((text) => readDuration(0, text))).toEqual([
    5400,
    5415,
    5700,
    5700,
    undefined,
    undefined,
  ]);
  expect(readYear(1850, 'soon', '2019-05-01')).toBe(2019);
  expect(
    ['Heat (1995)', 'Some  Film - 2021', 'Blade Runner 2049', 'Old Film (1850)', '(1995)'].map(
      splitTitleYear,
    ),
  ).toEqual([
    { name: 'Heat', year: 1995 },
    { name: 'Some Film', year: 2021 },
    { name: 'Blade Runner 2049' },
    { name: 'Old Film (1850)' },
    { name: '(1995)' },
  ]);
});

test.each([
  ['Some Show S02E05 - The Trip', { series: 'Some Show', season: 2, number: 5, title: 'The Trip' }],
  ['Some.Show.1x03', { series: 'Some Show', season: 1, number: 3, title: 'Episode 3' }],
  ['The_Show - s1 e2', { series: 'The Show', season: 1, number: 2, title: 'Episode 2' }],
  ['Some Show', null],
  ['S01E01', null],
  ['Film in 1920x1080', null],
])('the name %s', (name, read) => {
  expect(parseEpisodeName(name)).toEqual(read);
});

test('a playlist is parted into channels, films and series', () => {
  const entry = (id: string, name: string, url: string, group = 'G', logo?: string) => ({
    id,
    name,
    url,
    group,
    logo,
  });
  const splitter = new M3uSplitter();
  splitter.add([
    entry('1', 'News', 'http://a/live/1.ts'),
    entry('2', 'Heat (1995)', 'http://a/x.MKV?token=1', ''),
    entry('3', 'Show S01E02', 'http://a/series/3.mp4', 'G', 'p'),
    entry('4', 'show S01E01 - Start', 'http://a/series/4.mp4', 'G', 's'),
    entry('5', 'Show S01E01', 'http://a/series/5.mp4', 'Other'),
    entry('6', 'No episode', 'http://a/series/6.mp4'),
    entry('7', 'Plain', 'http://a/stream'),
  ]);
  const vod = splitter.vod();
  expect(splitter.live.map(({ id }) => id)).toEqual(['1', '7']);
  expect(vod?.films.map(({ name, year, ext }) => [name, year, ext])).toEqual([
    ['Heat', 1995, 'mkv'],
    ['No episode', undefined, 'mp4'],
  ]);
  expect(vod?.filmCategories.map(({ name }) => name)).toEqual(['Other', 'G']);
  expect(vod?.series).toMatchObject([
    {
      name: 'Show',
      poster: 'p',
      episodes: [
        { id: '4', title: 'Start', still: 's' },
        { id: '3', title: 'Episode 2' },
      ],
    },
    { name: 'Show', episodes: [{ id: '5' }] },
  ]);
  expect(new M3uSplitter().vod()).toBeNull();
});

test('answers about films and series are read in all their shapes', () => {
  const films = [
    { stream_id: '7', name: ' ', title: 'A', stream_icon: 'poster.jpg', cover: 'http://a/c' },
    { stream_id: 7 },
    'x',
  ];
  expect(parseVodStreams(films)).toEqual([
    { id: '7', name: 'A', categoryId: '', streamId: 7, poster: 'http://a/c' },
  ]);
  expect(parseVodInfo({ info: [], movie_data: [] })).toBeNull();
  expect(
    parseVodInfo({ info: { description: 'x'.repeat(2500), backdrop_path: ['', 'http://a/b'], cast: 'N/A' } }),
  ).toEqual({
    plot: `${'x'.repeat(1999)}…`,
    backdrop: 'http://a/b',
  });
  const episode = (id: number, title: string, more = {}) => ({ id, episode_num: id, title, ...more });
  const episodes = {
    2: [episode(3, 'My Show: Pilot')],
    0: [episode(9, '')],
    1: [episode(2, 'B'), episode(1, 'My Show - S01E01 - A'), episode(3, 'Twice')],
  };
  const seasons = parseSeriesInfo({ episodes, seasons: [{ season_number: 0 }] }, 'My Show')?.seasons;
  expect(seasons?.map(({ name, episodes: list }) => [name, ...list.map(({ title }) => title)])).toEqual([
    ['Season 1', 'A', 'B', 'Twice'],
    ['Season 0', 'Episode 9'],
  ]);
  expect(parseSeriesInfo({ episodes: [[episode(1, 'A')], episode(2, 'B')] })?.seasons?.[0]?.name).toBe(
    'Specials',
  );
  expect(episodeTitle('S01E02', undefined, 2)).toBe('Episode 2');
});
