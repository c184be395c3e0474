import type { Light, Scene } from '../art/look';
import type { Item } from '../jellyfin/model';
import { buildFilms } from './buildFilms';
import { buildMusic } from './buildMusic';
import { buildSeries } from './buildSeries';
import type { FilmSeed } from './films';
import { TRACKS } from './music';
import { chance } from './random';
import type { SeriesSeed } from './series';
import type { Shelves } from './shelves';

const FIRST =
  'Silver;Crimson;Silent;Broken;Hidden;Distant;Hollow;Golden;Burning;Frozen;Paper;Wandering;Midnight;Electric;Forgotten;Second;Northern;Velvet;Iron;Salted'.split(
    ';',
  );
const LAST =
  'Harbour;Orchard;Signal;Witness;Garden;Empire;Letters;Machine;Winter;Horizon;Tenant;Carousel;Verdict;Lighthouse;Inheritance;Parade;Compass;Arrangement;Frontier;Silence'.split(
    ';',
  );
const WHERE = ';of Vell;in June;at Dawn;and the Sea;for Two;II;Underground;of the North;Revisited'.split(';');
const GENRES = [
  'Drama',
  'Comedy, Romance',
  'Action, Thriller',
  'Science Fiction',
  'Documentary',
  'Horror, Mystery',
  'Family, Adventure',
  'Crime, Drama',
];
const SCENES: Scene[] = [
  'coast',
  'sea',
  'city',
  'mountain',
  'forest',
  'desert',
  'meadow',
  'snow',
  'space',
  'house',
  'road',
  'sky',
];
const LIGHTS: Light[] = ['dawn', 'day', 'gold', 'dusk', 'night', 'violet', 'red', 'blue'];

/** So many different pictures are shared by all. */
const POOL = 192;

const look = (n: number) =>
  `${SCENES[n % SCENES.length]} ${LIGHTS[(n * 5) % LIGHTS.length]}` as FilmSeed['look'];

/** A few hundred shows, begun in any year, of one to six seasons. */
export const addManySeries = (shelves: Shelves, series: Item) =>
  buildSeries(
    shelves,
    series,
    Array.from({ length: 400 }, (_, n): SeriesSeed => {
      const luck = chance(`large series ${n}`);
      const from = luck.whole(1975, 2024);
      const seasons = luck.whole(1, 6);
      return {
        name: `The ${FIRST[n % 20]} ${LAST[Math.floor(n / 20)]}`,
        years: [from, from + seasons > 2024 ? null : from + seasons],
        minutes: luck.pick([24, 42, 55]),
        genres: luck.pick(GENRES),
        rated: luck.pick(['TV-G', 'TV-PG', 'TV-14', 'TV-MA']),
        score: luck.whole(45, 92) / 10,
        look: look(n),
        plot: 'One of many shows that stand here to be counted.',
        seasons: Array.from({ length: seasons }, () => luck.some(TRACKS, luck.whole(6, 13)).join(';')),
      };
    }),
  );

/** Brings a library to 20,000 films and 100,000 songs, for measuring. */
export const addLarge = (shelves: Shelves, films: Item, music: Item) => {
  const { library } = shelves;
  const missing = 20_000 - library.ofKind('Movie').length;
  const added = buildFilms(
    shelves,
    films,
    Array.from({ length: missing }, (_, n): FilmSeed => {
      const luck = chance(`large ${n}`);
      const where = WHERE[Math.floor(n / 400) % WHERE.length];
      const volume = Math.floor(n / 4000);
      return {
        name: `${FIRST[n % 20]} ${LAST[Math.floor(n / 20) % 20]}${where ? ` ${where}` : ''}${volume ? ` ${volume + 1}` : ''}`,
        year: luck.whole(1950, 2025),
        minutes: luck.whole(78, 168),
        genres: luck.pick(GENRES),
        rated: luck.pick(['G', 'PG', 'PG-13', 'R']),
        score: luck.whole(31, 89) / 10,
        look: look(n % POOL),
        artSeed: `large ${n % POOL}`,
        plot: 'One of many films that stand here to be counted.',
      };
    }),
  );
  const albums = Math.ceil((100_000 - library.ofKind('Audio').length) / 10);
  buildMusic(
    shelves,
    music,
    Array.from({ length: Math.ceil(albums / 5) }, (_, n) => ({
      name: `${FIRST[n % 20]} ${TRACKS[Math.floor(n / 20) % TRACKS.length]}${n >= 1600 ? ` ${Math.floor(n / 1600) + 1}` : ''}`,
      genres: ['Rock', 'Pop', 'Jazz', 'Electronic', 'Folk'][n % 5] ?? 'Rock',
      about: 'One of many.',
      albums: Array.from({ length: 5 }, (_, a) => ({
        name: `${LAST[(n + a * 3) % 20]} ${a + 1}`,
        year: 1980 + ((n + a * 7) % 45),
        look: look((n * 5 + a) % POOL),
        artSeed: `large album ${(n * 5 + a) % POOL}`,
        tracks: 10,
      })),
    })),
  );
  return added;
};
