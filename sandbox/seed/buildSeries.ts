import { type Item, MINUTE, TICKS } from '../jellyfin/model';
import { numberedSortName } from '../jellyfin/names';
import { TRACKS } from './music';
import { chance } from './random';
import { DAILY_EPISODES, SERIES, type SeriesSeed } from './series';
import { DAY, SEED_DAY, type Shelves } from './shelves';
import { chaptersFor, segmentsFor } from './timeline';
import { videoFiles } from './videoFiles';

export const buildSeries = (shelves: Shelves, view: Item, all: SeriesSeed[]): Item[] =>
  all.map((seed, n) => {
    const known = SERIES.indexOf(seed);
    const at = known < 0 ? SERIES.length + n : known;
    const path = `series ${seed.name}`;
    const luck = chance(path);
    const [from, to] = seed.years;
    const series = shelves.add(path, {
      type: 'Series',
      name: seed.name,
      mediaType: 'Unknown',
      folder: true,
      added: SEED_DAY - (20 + at * 31) * DAY,
      parentId: view.id,
      libraryId: view.id,
      art: {
        style: 'series',
        look: seed.look,
        seed: path,
        title: seed.name,
        has: at % 4 === 3 ? ['Primary', 'Backdrop'] : ['Primary', 'Backdrop', 'Logo', 'Thumb'],
      },
      overview: seed.plot,
      genres: shelves.genres(seed.genres, 'Genre', seed.look),
      credits: shelves.credits(luck, 9),
      ...shelves.extras(luck),
      providers: { Tvdb: String(880000 + at), Tmdb: String(770000 + at) },
      rated: seed.rated,
      score: seed.score,
      year: from,
      premiere: Date.UTC(from, 8, 12),
      ended: to ? Date.UTC(to, 10, 30) : undefined,
      status: to ? 'Ended' : 'Continuing',
      airDays: ['Thursday'],
      runTicks: seed.minutes * MINUTE,
    });
    const seasons = seed.seasons.length ? seed.seasons : [dailyTitles().join(';')];
    if (seed.specials) addSeason(shelves, series, seed, 0, seed.specials.split(';'));
    seasons.forEach((titles, n) => {
      addSeason(shelves, series, seed, n + 1, titles.split(';'));
    });
    return series;
  });

const dailyTitles = () =>
  Array.from(
    { length: DAILY_EPISODES },
    (_, n) =>
      `${TRACKS[(n * 7) % TRACKS.length]}${n >= TRACKS.length ? `, Part ${1 + Math.floor(n / TRACKS.length)}` : ''}`,
  );

const addSeason = (shelves: Shelves, series: Item, seed: SeriesSeed, number: number, titles: string[]) => {
  const path = `${series.id} season ${number}`;
  const year = seed.years[0] + Math.max(0, number - 1);
  const season = shelves.add(path, {
    type: 'Season',
    ratedAs: series.rated,
    name: number ? `Season ${number}` : 'Specials',
    sortName: String(number).padStart(10, '0'),
    mediaType: 'Unknown',
    folder: true,
    added: series.added,
    parentId: series.id,
    libraryId: series.libraryId,
    seriesId: series.id,
    index: number,
    year,
    premiere: Date.UTC(year, 8, 12),
    // The specials have no poster of their own.
    art:
      number && series.art
        ? { ...series.art, seed: `${series.art.seed} ${number}`, line: `Season ${number}`, has: ['Primary'] }
        : undefined,
  });
  titles.forEach((name, n) => {
    addEpisode(shelves, series, season, seed, name, n + 1);
  });
};

const addEpisode = (
  shelves: Shelves,
  series: Item,
  season: Item,
  seed: SeriesSeed,
  name: string,
  number: number,
) => {
  const path = `${season.id} episode ${number}`;
  const luck = chance(path);
  const daily = seed.seasons.length === 0;
  const missing = seed.missing?.includes(`${season.index}x${number}`);
  const runTicks = Math.round(seed.minutes * luck.between(0.92, 1.08)) * MINUTE + luck.whole(0, 59) * TICKS;
  const aired = (season.premiere ?? 0) + (number - 1) * (daily ? 1 : 7) * DAY;
  shelves.add(path, {
    type: 'Episode',
    name,
    sortName: numberedSortName(season.index, number, name),
    mediaType: 'Video',
    folder: false,
    // New episodes come in long after the series itself.
    added: Math.min(SEED_DAY - 2 * DAY + number * 60_000, Math.max(series.added, aired)),
    parentId: season.id,
    libraryId: series.libraryId,
    seriesId: series.id,
    seasonId: season.id,
    parentIndex: season.index,
    index: number,
    year: new Date(aired).getUTCFullYear(),
    premiere: aired,
    overview: `${seed.plot.split('. ')[0]?.replace(/\.$/, '')}. In “${name}”, ${luck.pick(ENDINGS)}`,
    genres: series.genres,
    credits: series.credits?.slice(0, 3),
    rated: series.rated,
    score: Math.round((seed.score + luck.between(-0.8, 0.7)) * 10) / 10,
    art:
      missing || !series.art || (daily && number % 9 === 4)
        ? undefined
        : {
            ...series.art,
            style: 'episode',
            seed: `${series.art.seed} ${season.index}x${number}`,
            title: name,
            has: ['Primary'],
          },
    missing,
    ...(missing
      ? {}
      : {
          runTicks,
          files: videoFiles(
            shelves.id(path),
            `${seed.name} S${season.index}E${number}`,
            runTicks,
            languageOf(seed),
          ),
          chapters: daily ? [] : chaptersFor(luck, runTicks),
          segments: segmentsFor(luck, runTicks, true),
          trickplay: !daily,
        }),
  });
};

const languageOf = (seed: SeriesSeed) => (seed.name === 'The Tidewardens' ? 'two-languages' : undefined);

const ENDINGS = [
  'an old promise comes due.',
  'nobody can agree on what happened the night before.',
  'a stranger asks the right question in the wrong room.',
  'the weather turns, and so does someone’s luck.',
  'a letter arrives that should not exist.',
  'everything depends on a borrowed key.',
  'two rivals share one umbrella.',
  'the last person to leave forgets something important.',
];
