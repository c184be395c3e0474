import { type Item, MINUTE, TICKS } from '../jellyfin/model';
import { FILMS, type FilmSeed } from './films';
import { type Chance, chance } from './random';
import { DAY, SEED_DAY, type Shelves } from './shelves';
import { chaptersFor, segmentsFor } from './timeline';
import { videoFiles } from './videoFiles';

const filmPath = (film: Pick<FilmSeed, 'name' | 'year'>) => `film ${film.name} ${film.year}`;

export const buildFilms = (shelves: Shelves, view: Item, films: FilmSeed[]) =>
  films.map((film, n) => {
    const at = FILMS.indexOf(film);
    return buildFilm(shelves, view, film, at < 0 ? 1000 + n : at);
  });

const buildFilm = (shelves: Shelves, view: Item, film: FilmSeed, at: number): Item => {
  const path = filmPath(film);
  const luck = chance(path);
  const id = shelves.id(path);
  const runTicks = film.minutes * MINUTE + luck.whole(0, 59) * TICKS;
  const art = {
    style: 'film' as const,
    look: film.look,
    seed: film.artSeed ?? path,
    title: film.artSeed ? '' : film.name,
    line: film.line,
    has:
      film.oddity === 'no-picture'
        ? []
        : film.oddity === 'no-backdrop'
          ? (['Primary'] as const)
          : // Pictures that many titles share bear none of their names.
            luck.next() < 0.6 && !film.artSeed
            ? (['Primary', 'Backdrop', 'Logo', 'Thumb'] as const)
            : (['Primary', 'Backdrop'] as const),
  };
  const short = film.minutes < 5 || film.artSeed !== undefined;
  const item = shelves.add(path, {
    id,
    type: 'Movie',
    name: film.name,
    originalTitle: film.original,
    mediaType: 'Video',
    folder: false,
    // The newest films came last, with some old ones in between.
    added: SEED_DAY - (at % 5 === 0 ? 0 : (2026 - film.year) * 40 + 3) * DAY - at * 5 * 3600_000,
    parentId: view.id,
    libraryId: view.id,
    art,
    overview: film.plot,
    taglines: film.line ? [film.line] : [],
    genres: shelves.genres(film.genres, 'Genre', film.look),
    ...peopleAndTags(shelves, luck, film.artSeed),
    providers: { Tmdb: String(990000 + at), Imdb: `tt99${String(at).padStart(5, '0')}` },
    rated: film.rated,
    score: film.score,
    criticScore: Math.round(film.score * 10 + luck.between(-15, 12)),
    year: film.year,
    premiere: Date.UTC(film.year, luck.whole(0, 11), luck.whole(1, 28)),
    runTicks,
    files: videoFiles(id, `${film.name} (${film.year})`, runTicks, film.oddity),
    chapters: short ? [] : chaptersFor(luck, runTicks),
    segments: short ? [] : segmentsFor(luck, runTicks, false),
    trickplay: !short && at % 11 !== 10,
  });
  // Another version has skip marks of its own, under the id of its source.
  for (const version of item.files?.slice(1) ?? [])
    shelves.library.add({
      ...item,
      id: version.id,
      parentId: undefined,
      ownerId: id,
      files: [version],
      segments: item.segments?.map((segment) => ({ ...segment, start: segment.start - 20 * TICKS })),
    });
  if (film.artSeed) return item;
  if (film.oddity === 'two-parts') item.partIds = [addPart(shelves, item).id];
  if (at % 3 === 0)
    item.trailerIds = [addExtra(shelves, item, 'Trailer', `${film.name} Trailer`, luck.whole(80, 150)).id];
  if (at % 4 === 1)
    item.remoteTrailers = [
      {
        name: 'Official Trailer',
        url: `https://www.youtube.com/watch?v=sandbox${String(at).padStart(4, '0')}`,
      },
      { url: `https://trailers.example/${at}` },
    ];
  if (at % 6 === 0)
    item.featureIds = [
      addExtra(shelves, item, 'BehindTheScenes', 'On the Set', 610).id,
      addExtra(shelves, item, 'DeletedScene', 'The Other Ending', 194).id,
    ];
  return item;
};

const shared = new WeakMap<Shelves, Map<string, ReturnType<typeof choose>>>();
const choose = (shelves: Shelves, luck: Chance) => ({
  credits: shelves.credits(luck, luck.whole(5, 11)),
  ...shelves.extras(luck),
});
/** Films that share their pictures share their people, too: there can be twenty thousand. */
const peopleAndTags = (shelves: Shelves, luck: Chance, artSeed: string | undefined) => {
  if (!artSeed) return choose(shelves, luck);
  const known = shared.get(shelves) ?? new Map<string, ReturnType<typeof choose>>();
  shared.set(shelves, known);
  const found = known.get(artSeed) ?? choose(shelves, luck);
  known.set(artSeed, found);
  return found;
};

/** Extras lie beside their film and in no list of the library. */
const addExtra = (
  shelves: Shelves,
  owner: Item,
  extra: NonNullable<Item['extra']>,
  name: string,
  seconds: number,
) => {
  const path = `${extra} ${owner.id} ${name}`;
  return shelves.add(path, {
    type: extra === 'Trailer' ? 'Trailer' : 'Video',
    name,
    mediaType: 'Video',
    folder: false,
    added: owner.added,
    extra,
    ownerId: owner.id,
    libraryId: owner.libraryId,
    art: owner.art && {
      ...owner.art,
      style: 'episode',
      seed: `${owner.art.seed} ${name}`,
      title: name,
      has: ['Primary'],
    },
    runTicks: seconds * TICKS,
    files: videoFiles(shelves.id(path), name, seconds * TICKS),
  });
};

const addPart = (shelves: Shelves, first: Item) => {
  const path = `part 2 ${first.id}`;
  const runTicks = 48 * MINUTE;
  return shelves.add(path, {
    type: 'Video',
    name: `${first.name}-part2`,
    mediaType: 'Video',
    folder: false,
    added: first.added,
    ownerId: first.id,
    libraryId: first.libraryId,
    art: first.art,
    runTicks,
    files: videoFiles(shelves.id(path), `${first.name} part 2`, runTicks),
  });
};

const COLLECTIONS: { name: string; films: string[] }[] = [
  { name: 'The Snow Cycle', films: ['Half Past Winter', 'Thaw', 'Snowblind Sonata', 'Grandmother Tundra'] },
  {
    name: 'Salt & Water',
    films: [
      'The Salt Orchard',
      'Saltwater Cathedral',
      'Arcadia Drowned',
      '88 Steps to the Sea',
      'Low Tide Choir',
    ],
  },
  {
    name: 'Nights in the City',
    films: ['Ostrava, 4 a.m.', 'Copper Line', 'Halcyon Street', 'Fever Static City', 'Blue Hour Burglars'],
  },
  {
    name: 'Above the Air',
    films: ['Meridian Nine', 'Vanta', 'Zero Gravity Waltz', 'Orbital Gardeners', 'Deep Field'],
  },
];

export const addCollection = (shelves: Shelves, view: Item, name: string, entries: readonly Item[]) => {
  const first = entries[0];
  if (!first) return;
  shelves.add(`collection ${name}`, {
    type: 'BoxSet',
    name,
    mediaType: 'Unknown',
    folder: true,
    added: SEED_DAY - 100 * DAY,
    parentId: view.id,
    libraryId: view.id,
    art: {
      style: 'film',
      look: first.art?.look ?? 'sky dusk',
      seed: name,
      title: name,
      has: ['Primary', 'Backdrop'],
    },
    overview: `${entries.length} titles that belong on the same evening.`,
    genres: first.genres,
    year: Math.min(...entries.map((entry) => entry.year ?? 9999)),
    entries: entries.map((entry) => entry.id),
  });
};

export const buildCollections = (shelves: Shelves, view: Item, films: Item[], series: Item[]) => {
  for (const { name, films: titles } of COLLECTIONS)
    addCollection(
      shelves,
      view,
      name,
      films.filter((film) => titles.includes(film.name)),
    );
  // A collection whose first entry can only be played through its episodes.
  addCollection(
    shelves,
    view,
    'Islands and Forests',
    series.filter((show) => ['The Tidewardens', 'Black Spruce'].includes(show.name)),
  );
};
