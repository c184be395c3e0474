/*
 * Holds a small table of made-up films and series, turns it into numbered records, and lets
 * `Catalogue` hand them out by id or in sequence. Both tables are flattened once, when the module
 * loads, and all catalogues share the resulting records. A title's id comes from its position in
 * the table, so a row put in the middle renumbers the ones after it. A large catalogue stores
 * nothing more: it works out each further film from the id when asked, and its series stay the
 * same.
 */
import type { Look } from '../art/look';
import type { Size } from '../seed/build';
import { chance } from '../seed/random';

/**
 * `rating` is out of ten, since the player API halves it for its five-point value. `ext` is a file
 * ending without the dot, ready to be put into an address.
 */
export type Film = {
  id: number;
  name: string;
  year: number;
  minutes: number;
  category: string;
  rating: number;
  look: Look;
  plot: string;
  ext: string;
};
/**
 * `number` starts again at 1 in each season, and season 0 holds the specials. Only `id` identifies
 * an episode on its own.
 */
export type Episode = { id: number; season: number; number: number; title: string; minutes: number };
/**
 * Running time belongs to the single episodes here, so the series itself carries none.
 */
export type Series = Omit<Film, 'minutes' | 'ext'> & { episodes: Episode[] };

/** Category, then films as: name, year, minutes, rating, look, plot. */
const FILMS: [string, [string, number, number, number, Look, string][]][] = [
  [
    'Drama',
    [
      [
        'The Ferryman’s Accounts',
        2024,
        121,
        8.2,
        'sea fog',
        'He has noted every passenger for forty years. One name appears twice.',
      ],
      [
        'Wintering',
        2021,
        104,
        7.8,
        'snow dusk',
        'A beekeeper and a violin maker share a stove until the road opens.',
      ],
      [
        'What the Walls Heard',
        2019,
        98,
        7.1,
        'house night',
        'Three generations move out of the same flat on the same day.',
      ],
      ['Salt and Thread', 2023, 116, 7.9, 'coast gold', 'A net mender learns to sew sails, and to leave.'],
      [
        'The Understudy’s Summer',
        2018,
        92,
        6.9,
        'theatre gold',
        'The star has lost her voice. Her understudy has waited for this, and now doesn’t want it.',
      ],
    ],
  ],
  [
    'Thriller',
    [
      ['Platform Zero', 2025, 109, 7.6, 'city neon', 'The last train stops at a station that is on no map.'],
      [
        'Cold Ink',
        2022,
        113,
        7.4,
        'room night',
        'A forger is hired to find out which of the letters is real. It is the one she wrote.',
      ],
      [
        'The Quiet Floor',
        2020,
        101,
        6.8,
        'city rain',
        'Nobody has ever seen the tenant on seven. Somebody pays his rent.',
      ],
      [
        'Border Weather',
        2023,
        124,
        7.7,
        'mountain storm',
        'Two customs officers, one pass, and a truck that came through twice.',
      ],
      [
        'Eleven Minutes of Dark',
        2021,
        95,
        7.2,
        'city moon',
        'The power fails for eleven minutes. In the morning one house is missing.',
      ],
    ],
  ],
  [
    'Comedy',
    [
      [
        'The Goose Committee',
        2024,
        97,
        7.5,
        'meadow day',
        'A village must decide who owns the goose that won the lottery.',
      ],
      ['Best Man, Second Choice', 2019, 102, 6.7, 'coast day', 'He has one speech and two weddings.'],
      [
        'Grand Hotel Modest',
        2022,
        108,
        7.3,
        'snow dawn',
        'Four rooms, one star, and an inspector who never leaves.',
      ],
      ['My Robot Is Unwell', 2025, 94, 7.0, 'house day', 'It cooks, cleans and has started to write poems.'],
    ],
  ],
  [
    'Science Fiction',
    [
      [
        'A Garden on Ceres',
        2023,
        131,
        8.0,
        'space gold',
        'The first tomato ripens the day the supply ship doesn’t come.',
      ],
      [
        'The Slow Light',
        2020,
        118,
        7.7,
        'space blue',
        'A message crosses forty years. Its sender has changed her mind.',
      ],
      ['Tin Moon', 2018, 99, 6.6, 'desert moon', 'The colony’s moon is not where it was yesterday.'],
      [
        'Hours of Glass',
        2024,
        127,
        8.1,
        'city violet',
        'Time can be bought by the hour. She has sold next Tuesday.',
      ],
    ],
  ],
  [
    'Family',
    [
      [
        'The Lighthouse That Sneezed',
        2022,
        84,
        7.4,
        'coast dawn',
        'Pip and her grandfather must cure it before the ships come home.',
      ],
      [
        'Otto Counts to Infinity',
        2021,
        79,
        7.1,
        'forest day',
        'He is at nine thousand and needs the toilet.',
      ],
      ['The Night Zoo', 2023, 91, 7.6, 'jungle moon', 'When the gates close, the animals open theirs.'],
      ['Snowploughs Don’t Cry', 2019, 86, 6.9, 'snow day', 'A small plough, a big winter.'],
    ],
  ],
  [
    'Documentary',
    [
      ['The Bell Founders', 2020, 88, 8.0, 'house gold', 'One family, one pit, one chance to pour.'],
      [
        'Nine Thousand Steps',
        2024,
        93,
        7.9,
        'mountain gold',
        'The postman of the steepest village in the world retires.',
      ],
      [
        'Where Rivers Are Made',
        2022,
        102,
        8.3,
        'mountain dawn',
        'A year on a glacier that will not see another ten.',
      ],
    ],
  ],
  [
    'Classics',
    [
      [
        'The Woman in the Grey Tram',
        1948,
        89,
        8.4,
        'city fog',
        'She rides to the end of the line each night and never gets off.',
      ],
      [
        'Harbour of No Return',
        1951,
        96,
        8.0,
        'sea night',
        'A captain without a ship meets a ship without a captain.',
      ],
      ['Five Aces', 1962, 104, 7.8, 'room red', 'An honest game among thieves.'],
    ],
  ],
];

/** Category, name, year, rating, look, plot, and the episodes of each season parted by semicolons; specials last. */
const SERIES: [string, string, number, number, Look, string, string[], string?][] = [
  [
    'Drama',
    'The Lockkeepers',
    2021,
    8.5,
    'sea dawn',
    'Nine locks, nine houses, one canal that nobody needs any more.',
    [
      'First Gate;Ice;The Barge Woman;Low Bridge;A Letter from the Board;Flood',
      'Dry Season;The Survey;Number Four;Gate Nine',
    ],
    'A Winter on the Canal',
  ],
  [
    'Crime',
    'Inspector Quill',
    2019,
    8.1,
    'city rain',
    'He solves cases by reading what people throw away.',
    [
      'Paper;Glass;Metal;Compost;Bulky Waste',
      'Ash;Returned to Sender;The Third Bin;Landfill',
      'Cold Storage;Clean Slate',
    ],
  ],
  [
    'Comedy',
    'Flat Share on Mars',
    2023,
    7.6,
    'desert red',
    'Four scientists, one bathroom, no door to slam.',
    [
      'Arrival;Rota;The Good Mug;Dust;Visitors;Washing Day;Mutiny',
      'Year Two;The New One;Potatoes;Launch Window',
    ],
  ],
  [
    'Science Fiction',
    'Station Elm',
    2022,
    8.3,
    'space green',
    'A forest ship carries the last trees to wherever there is rain.',
    ['Seed;Root;Drought;The Gardener;Canopy;Fall', 'Graft;Rings;The Other Forest'],
  ],
  [
    'Family',
    'Mina and the Map Shop',
    2020,
    7.9,
    'city dawn',
    'Every map in the shop leads somewhere. Some lead back.',
    ['The Blank One;North;Here Be Hamsters;Folded Wrong;The Island That Moved;Home'],
  ],
  [
    'Documentary',
    'Hands',
    2024,
    8.6,
    'room gold',
    'Ten trades, ten pairs of hands, hardly a word.',
    ['Baker;Saddler;Surgeon;Pianist;Mason;Puppeteer'],
  ],
];

/**
 * The index is taken after flattening, so ids run on across categories: 5001 to 5028 for the 28
 * rows. Each sixth film is an mkv, beginning with index 5, which is id 5006.
 */
const flatFilms: Film[] = FILMS.flatMap(([category, films]) =>
  films.map(([name, year, minutes, rating, look, plot]) => ({
    category,
    name,
    year,
    minutes,
    rating,
    look,
    plot,
  })),
).map((film, at) => ({ ...film, id: 5001 + at, ext: at % 6 === 5 ? 'mkv' : 'mp4' }));

/**
 * Rows become series with ids from 701 up, and their semicolon lists become episode records. Ids
 * are given last, over all seasons together, because numbering inside a season would repeat them.
 */
const allSeries: Series[] = SERIES.map(
  ([category, name, year, rating, look, plot, seasons, specials], at) => {
    // Pairs of season number and title list. Specials get season 0 but stand at the end, so they
    // take the highest episode ids of their series, and adding a first special leaves the ids of
    // the regular episodes alone.
    const runs = [
      ...seasons.map((titles, n) => [n + 1, titles] as const),
      ...(specials ? [[0, specials] as const] : []),
    ];
    // One source of chance per series, seeded with its name, so the rows of other series have no
    // influence on these lengths.
    const luck = chance(name);
    // One length is drawn per episode, in running order. A title put in early therefore also
    // shifts the draws for those behind it.
    const episodes = runs.flatMap(([season, titles]) =>
      titles.split(';').map((title, n) => ({ season, number: n + 1, title, minutes: luck.whole(24, 58) })),
    );
    // Each series has a block of 100 episode ids. The first one has 6 + 4 regular episodes and a
    // special, so it uses 70000 to 70010, and the second begins at 70100. With more than 100
    // episodes a series would run into the next block.
    return {
      id: 701 + at,
      category,
      name,
      year,
      rating,
      look,
      plot,
      episodes: episodes.map((episode, n) => ({ ...episode, id: 70_000 + at * 100 + n })),
    };
  },
);

/**
 * Number of films in the large catalogue. Their ids end at 35000, well below the episode ids,
 * which begin at 70000.
 */
const MANY = 30_000;

/** The films and series of a provider. The large one repeats them under numbers. */
export class Catalogue {
  readonly series = allSeries;
  /**
   * The set merges names that occur in both tables and keeps the order of first appearance. Film
   * categories come first, and `Crime`, which only a series has, ends up eighth. `categoryId`
   * counts on this order.
   */
  readonly categories = [...new Set([...FILMS.map(([name]) => name), ...SERIES.map(([name]) => name)])];

  constructor(readonly size: Size) {}

  /**
   * Finds a film by arithmetic instead of a search. Ids outside the catalogue give undefined, and
   * so does NaN, because it matches no index.
   */
  film(id: number): Film | undefined {
    const at = id - 5001;
    // The remainder wraps round the 28 stored films. Id 5029 gives `at` 28 and so the first film
    // again.
    const film = flatFilms[at % flatFilms.length];
    // The test for a negative `at` is needed in addition to the lookup: -28 leaves a remainder of
    // zero and would find the first film.
    if (!film || at < 0 || at >= this.#count) return undefined;
    // How many full rounds of the table lie before this id: 0 for the stored films, 1 for ids 5029
    // to 5056.
    const volume = Math.floor(at / flatFilms.length);
    // Repeats are copies with their own id and a number in the name, so 5029 is the first film
    // with " 2" after it. Year, category and file ending stay those of the stored film. Round 0
    // returns the shared record itself, which callers must not change.
    return volume ? { ...film, id, name: `${film.name} ${volume + 1}` } : film;
  }

  /**
   * Upper limit for both `film` and `films`, so the two agree on which ids exist.
   */
  get #count() {
    return this.size === 'large' ? MANY : flatFilms.length;
  }

  /**
   * Makes one film at a time, so a caller can send the large catalogue without holding 30,000
   * records.
   */
  *films(): Generator<Film> {
    // The cast holds because the loop stays within the range that `film` accepts.
    for (let at = 0; at < this.#count; at++) yield this.film(5001 + at) as Film;
  }

  /**
   * Searches series by series and returns the series as well, since an episode has no link back to
   * it.
   */
  episode(id: number): { series: Series; episode: Episode } | undefined {
    for (const series of allSeries) {
      const episode = series.episodes.find((one) => one.id === id);
      if (episode) return { series, episode };
    }
    return undefined;
  }

  /**
   * Text of the position counted from 1, so `Drama` is "1". An unknown name gives "0", which no
   * category has.
   */
  categoryId = (name: string) => String(this.categories.indexOf(name) + 1);
}
