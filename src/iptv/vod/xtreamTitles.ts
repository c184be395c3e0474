import { isObject } from '@/basics/guards';
import { entriesOf, num, str } from '../xtream';
import { episodeTitle, seasonsFromEpisodes } from './episodes';
import {
  cleanExt,
  given,
  readDuration,
  readRating,
  readYear,
  record,
  splitTitleYear,
  textOf,
  timeAdded,
  tmdbId,
  webAddress,
} from './fields';
import type { VodCategory, VodEpisode, VodInfo, VodTitle } from './records';

// The player API's answers about films and series.

type Fields = Record<string, unknown>;

export function parseVodCategories(answer: unknown): VodCategory[] {
  const found = new Map<string, VodCategory>();
  for (const entry of entriesOf(answer)) {
    const id = str(entry.category_id);
    if (id && !found.has(id)) found.set(id, { id, name: str(entry.category_name) || 'Other' });
  }
  return [...found.values()];
}

/** The entries that have an id, the first of each. */
function numbered(answer: unknown, field: string, known: Set<number>): { entry: Fields; id: number }[] {
  return entriesOf(answer).flatMap((entry) => {
    const id = num(entry[field]);
    if (id === null || known.has(id)) return [];
    known.add(id);
    return [{ entry, id }];
  });
}

/** Lists that come in pieces are read with one set of the ids that were there before. */
export const parseVodStreams = (answer: unknown, known = new Set<number>()): VodTitle[] =>
  numbered(answer, 'stream_id', known).map(({ entry, id }) => {
    const { name, year } = splitTitleYear(str(entry.name) || str(entry.title) || `Film ${id}`);
    return given({
      id: String(id),
      name,
      categoryId: str(entry.category_id),
      streamId: id,
      poster: webAddress(entry.stream_icon, entry.cover),
      year: readYear(entry.year, entry.releaseDate, entry.release_date, year),
      rating: readRating(entry),
      added: timeAdded(entry.added),
      ext: cleanExt(entry.container_extension),
      tmdb: tmdbId(entry),
    });
  });

export const parseSeriesList = (answer: unknown, known = new Set<number>()): VodTitle[] =>
  numbered(answer, 'series_id', known).map(({ entry, id }) => {
    const { name, year } = splitTitleYear(str(entry.name) || str(entry.title) || `Series ${id}`);
    return given({
      id: String(id),
      name,
      categoryId: str(entry.category_id),
      seriesId: id,
      poster: webAddress(entry.cover, entry.stream_icon),
      year: readYear(entry.year, entry.releaseDate, entry.release_date, year),
      rating: readRating(entry),
      added: timeAdded(entry.last_modified ?? entry.added),
      plot: textOf(entry.plot, 600),
      genre: textOf(entry.genre, 120),
      tmdb: tmdbId(entry),
    });
  });

const people = (info: Fields) => ({
  plot: textOf(info.plot ?? info.description),
  director: textOf(info.director, 200),
  genre: textOf(info.genre, 120),
  rating: readRating(info),
});

const nameOf = (...names: unknown[]) => splitTitleYear(names.map(str).find(Boolean) ?? '').name || undefined;

/** Null when the answer tells nothing. */
export function parseVodInfo(answer: unknown): VodInfo | null {
  const { info: infoField, movie_data } = record(answer);
  const info = record(infoField);
  const movie = record(movie_data);
  if (!Object.keys(info).length && !Object.keys(movie).length) return null;
  const released = str(info.releasedate ?? info.release_date ?? info.releaseDate);
  return given({
    name: nameOf(movie.name, info.name),
    ...people(info),
    cast: textOf(info.cast ?? info.actors, 400),
    duration: readDuration(info.duration_secs, info.duration ?? info.episode_run_time),
    backdrop: webAddress(info.backdrop_path, info.backdrop),
    poster: webAddress(info.movie_image, info.cover_big),
    year: readYear(info.year, info.releasedate, info.release_date, info.releaseDate),
    ext: cleanExt(movie.container_extension),
    releaseDate: /^\d{4}-\d\d-\d\d/.exec(released)?.[0],
  });
}

function episodeOf(entry: unknown, season: number, series: string | undefined): VodEpisode[] {
  if (!isObject(entry)) return [];
  const id = str(entry.id ?? entry.stream_id);
  if (!id) return [];
  const info = record(entry.info);
  const number = num(entry.episode_num) ?? num(entry.episode) ?? 0;
  const name = str(info.name);
  const raw = name && !/^S\d+\s*E\d+$/i.test(name) ? name : str(entry.title);
  return [
    given({
      id,
      season: num(entry.season) ?? season,
      number,
      title: episodeTitle(raw.replace(/\s+/g, ' ').trim(), series, number),
      ext: cleanExt(entry.container_extension),
      plot: textOf(info.plot ?? info.overview, 600),
      duration: readDuration(info.duration_secs, info.duration),
      still: webAddress(info.movie_image, info.cover_big),
    }),
  ];
}

/** Seasons come as a record of lists, as a list of lists, or as one list. */
function episodesOf(answer: unknown, series: string | undefined): VodEpisode[] {
  const seasons: [number, unknown][] = Array.isArray(answer)
    ? answer.map((season) => [0, season])
    : Object.entries(record(answer)).flatMap(([key, list]) =>
        Array.isArray(list) ? [[num(key) ?? 0, list]] : [],
      );
  const known = new Set<string>();
  return seasons
    .flatMap(([number, list]) =>
      (Array.isArray(list) ? list : [list]).flatMap((entry) => episodeOf(entry, number, series)),
    )
    .filter(({ id }) => !known.has(id) && known.add(id))
    .sort((a, b) => a.number - b.number);
}

/** Null when the answer tells nothing. */
export function parseSeriesInfo(answer: unknown, series?: string): VodInfo | null {
  const { info: infoField, episodes: list, seasons } = record(answer);
  const info = record(infoField);
  const episodes = episodesOf(list, series);
  if (!episodes.length && !Object.keys(info).length) return null;
  const facts = new Map(
    entriesOf(seasons).flatMap((season) => {
      const number = num(season.season_number);
      const name = textOf(season.name, 80) ?? `Season ${number}`;
      return number === null ? [] : [[number, { name, poster: webAddress(season.cover_big, season.cover) }]];
    }),
  );
  return given({
    seasons: seasonsFromEpisodes(episodes, facts),
    name: nameOf(info.name),
    ...people(info),
    cast: textOf(info.cast, 400),
    backdrop: webAddress(info.backdrop_path),
    poster: webAddress(info.cover),
    year: readYear(info.year, info.releaseDate, info.release_date),
  });
}
