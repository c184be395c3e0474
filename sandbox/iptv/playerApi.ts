/*
 * Shapes the answers of the player API from the lineup, the catalogue and the programme tables.
 * The functions keep no state: the current time, the address and the account come in as arguments.
 * Long lists of channels and films are generators, while the short ones are plain arrays. Category
 * ids must agree between a category list and its entries, so both sides derive them in the same
 * way.
 */
import type { Account } from './accounts';
import type { Lineup } from './channels';
import type { Catalogue, Film, Series } from './films';
import { type Door, logoUrl, posterUrl } from './listings';
import { programmesFrom } from './programmes';

// Answers of the player API. Numbers are texts here and there, as with real providers.

const base64 = (text: string) => Buffer.from(text).toString('base64');
/**
 * UTC without a zone, as in "2026-01-01 10:30:00".
 */
const dateText = (time: number) => new Date(time).toISOString().replace('T', ' ').slice(0, 19);
/**
 * In seconds, while `now` arrives in milliseconds. Months count from 0 here, so 8 is September.
 * The dates of all titles and channels are set back from this point.
 */
const ADDED = Date.UTC(2026, 8, 1) / 1000;

/**
 * Repeats the account's name and password along with its limits. The expiry moves with `now` and
 * is always 365 days ahead. `port` is an empty text when the address uses the default port of its
 * protocol.
 */
export const signIn = (
  { username, password, status, connections }: Account,
  { url }: Door,
  active: number,
  now: number,
) => ({
  user_info: {
    username,
    password,
    message: 'Welcome to Aerial',
    auth: 1,
    status,
    exp_date: String(Math.floor(now / 1000) + 31_536_000),
    is_trial: '0',
    active_cons: String(active),
    created_at: '1735689600',
    max_connections: String(connections),
    allowed_output_formats: ['m3u8', 'ts'],
  },
  server_info: {
    url: new URL(url).hostname,
    port: new URL(url).port,
    server_protocol: 'http',
    timezone: 'UTC',
    timestamp_now: Math.floor(now / 1000),
    time_now: dateText(now),
  },
});

/**
 * Ids are positions in `groups()` counted from 1. `liveStreams` repeats this rule, so the two have
 * to change together.
 */
export const liveCategories = (lineup: Lineup) =>
  lineup.groups().map((name, at) => ({ category_id: String(at + 1), category_name: name, parent_id: 0 }));

export function* liveStreams(lineup: Lineup, door: Door): Generator<object> {
  // Built once, so that each channel needs a lookup and not a search through the groups.
  const places = new Map(lineup.groups().map((name, at) => [name, String(at + 1)]));
  for (const { id, name, group, guideId, hasGuideId, logoSeed, archiveDays } of lineup.all())
    yield {
      num: id,
      name,
      stream_type: 'live',
      stream_id: id,
      stream_icon: logoUrl(door, logoSeed),
      epg_channel_id: hasGuideId ? guideId : null,
      added: String(ADDED - id),
      category_id: places.get(group),
      custom_sid: '',
      tv_archive: archiveDays ? 1 : 0,
      direct_source: '',
      tv_archive_duration: String(archiveDays),
    };
}

/**
 * The programme running at `now` and those after it, up to `limit`. An unknown channel, or one
 * beyond the guided ones, gets an empty list and no error. Listing ids come from the place in this
 * answer: stream 7 gives "700", "701" and so on, so they stay distinct up to 100 entries, and a
 * programme's id changes as earlier ones end.
 */
export const shortGuide = (lineup: Lineup, streamId: number, limit: number, now: number) => {
  const channel = lineup.channel(streamId);
  const programmes = channel && streamId <= lineup.guided ? programmesFrom(channel, now, limit) : [];
  return {
    epg_listings: programmes.map(({ title, about, start, stop }, at) => ({
      id: String(streamId * 100 + at),
      epg_id: String(streamId),
      title: base64(title),
      lang: 'en',
      start: dateText(start),
      end: dateText(stop),
      description: base64(about),
      channel_id: channel?.guideId,
      start_timestamp: String(start / 1000),
      stop_timestamp: String(stop / 1000),
    })),
  };
};

// Films and series

export const categories = (catalogue: Catalogue, titles: readonly { category: string }[]) =>
  catalogue.categories
    .filter((name) => titles.some(({ category }) => category === name))
    .map((name) => ({ category_id: catalogue.categoryId(name), category_name: name, parent_id: 0 }));

/**
 * One line in the film list. For ids that divide by five the rating is a text with a comma: film
 * 5005 has "6,9", film 5006 the number 7.6. `added` goes back one day per id and starts over at
 * each full thousand.
 */
const filmEntry = (catalogue: Catalogue, door: Door, film: Film) => ({
  num: film.id - 5000,
  name: `${film.name} (${film.year})`,
  stream_type: 'movie',
  stream_id: film.id,
  stream_icon: posterUrl(door, 'film', film.id),
  rating: film.id % 5 ? film.rating : String(film.rating).replace('.', ','),
  rating_5based: film.rating / 2,
  added: String(ADDED - (film.id % 1000) * 86_400),
  category_id: catalogue.categoryId(film.category),
  container_extension: film.ext,
  custom_sid: null,
  direct_source: '',
});

/**
 * `category` is an id as text, not a name. Null or an empty text lets all films through, and an
 * unknown id gives none.
 */
export function* filmEntries(catalogue: Catalogue, door: Door, category: string | null): Generator<object> {
  for (const film of catalogue.films())
    if (!category || catalogue.categoryId(film.category) === category) yield filmEntry(catalogue, door, film);
}

/**
 * Expects whole minutes: 121 becomes "02:01:00".
 */
const clockText = (minutes: number) =>
  `${String(Math.floor(minutes / 60)).padStart(2, '0')}:${String(minutes % 60).padStart(2, '0')}:00`;

/**
 * Unlike the list entry, this gives the name without the year and the rating always as a number.
 * The running time appears both in seconds and as clock text.
 */
export const filmDetails = (catalogue: Catalogue, door: Door, film: Film) => ({
  info: {
    movie_image: posterUrl(door, 'film', film.id),
    backdrop_path: [posterUrl(door, 'film', film.id, 'Backdrop')],
    plot: film.plot,
    cast: 'Ines Halloran, Tobias Wren, Amara Quist',
    director: 'Lena Okafor',
    genre: film.category,
    releasedate: `${film.year}-03-14`,
    duration_secs: film.minutes * 60,
    duration: clockText(film.minutes),
    rating: film.rating,
  },
  movie_data: {
    stream_id: film.id,
    name: film.name,
    added: String(ADDED),
    category_id: catalogue.categoryId(film.category),
    container_extension: film.ext,
  },
});

/**
 * Serves the list and also the `info` part of the details, so a change here shows in both.
 * `last_modified` goes back one hour per id.
 */
const seriesEntry = (catalogue: Catalogue, door: Door, series: Series) => ({
  num: series.id - 700,
  name: series.name,
  series_id: series.id,
  cover: posterUrl(door, 'series', series.id),
  plot: series.plot,
  cast: 'Marguerite Sloan, Idris Vale',
  director: '',
  genre: series.category,
  releaseDate: `${series.year}-09-02`,
  last_modified: String(ADDED - series.id * 3600),
  rating: String(series.rating),
  rating_5based: series.rating / 2,
  backdrop_path: [posterUrl(door, 'series', series.id, 'Backdrop')],
  episode_run_time: '45',
  category_id: catalogue.categoryId(series.category),
});

export const seriesEntries = (catalogue: Catalogue, door: Door, category: string | null) =>
  catalogue.series
    .filter(({ category: name }) => !category || catalogue.categoryId(name) === category)
    .map((series) => seriesEntry(catalogue, door, series));

export const seriesDetails = (catalogue: Catalogue, door: Door, series: Series) => {
  // Seasons in the order of their first episode, which puts the specials at the end.
  const seasons = [...new Set(series.episodes.map(({ season }) => season))];
  // `seasons` is an array and keeps that order. `episodes` is an object keyed by season number,
  // and JavaScript lists such keys in ascending order, so there the specials under "0" come first.
  return {
    seasons: seasons.map((season) => ({
      season_number: season,
      name: season ? `Season ${season}` : 'Specials',
      cover: posterUrl(door, 'series', series.id),
      air_date: `${series.year + season}-09-02`,
    })),
    info: seriesEntry(catalogue, door, series),
    episodes: Object.fromEntries(
      seasons.map((season) => [
        season,
        series.episodes
          .filter((episode) => episode.season === season)
          .map(({ id, number, title, minutes }) => ({
            id: String(id),
            episode_num: number,
            title: `${series.name} - S${season}E${number} - ${title}`,
            container_extension: 'mp4',
            season,
            info: {
              duration_secs: minutes * 60,
              duration: clockText(minutes),
              movie_image: posterUrl(door, 'series', series.id, `Chapter-${number}`),
            },
          })),
      ]),
    ),
  };
};
