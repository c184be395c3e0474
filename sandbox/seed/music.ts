import type { Look } from '../art/look';

export type ArtistSeed = { name: string; genres: string; about: string; albums: AlbumSeed[] };
export type AlbumSeed = {
  artSeed?: string;
  name: string;
  year: number;
  look: Look;
  tracks: number;
  discs?: number;
  guest?: string;
  /** Beats a minute. Most albums have 125. */
  bpm?: number;
};

const album = (
  name: string,
  year: number,
  look: Look,
  tracks: number,
  more: Partial<AlbumSeed> = {},
): AlbumSeed => ({
  name,
  year,
  look,
  tracks,
  ...more,
});

export const ARTISTS: ArtistSeed[] = [
  {
    name: 'The Night Ferry',
    genres: 'Indie, Rock',
    about: 'Four friends who rehearse in an engine room and sound like it.',
    albums: [
      album('Departures', 2014, 'sea night', 11),
      album('Knots', 2017, 'coast fog', 10),
      album('Second Class Weather', 2021, 'sea dusk', 12),
      album('Lifeboat Songs', 2025, 'coast dawn', 9),
    ],
  },
  {
    name: 'Ada Quillfeather',
    genres: 'Folk',
    about: 'Writes songs on the backs of seed packets.',
    albums: [
      album('Hedgerow', 2012, 'meadow day', 10),
      album('A Field Guide to Leaving', 2018, 'meadow gold', 11),
      album('Small Weather', 2023, 'forest day', 8, { guest: 'Tomas Ilver' }),
    ],
  },
  {
    name: 'Monodrome',
    genres: 'Electronic',
    about: 'One studio, one synthesiser, no windows.',
    albums: [
      album('Grid', 2015, 'city neon', 9),
      album('Pulse Width', 2019, 'room blue', 8),
      album('Afterimage', 2024, 'sky violet', 10),
    ],
  },
  {
    name: 'Orchestra of the Lower Valley',
    genres: 'Classical',
    about: 'Forty-one players and a dog that attends every rehearsal.',
    albums: [
      album('Symphony of Small Rivers', 2009, 'mountain gold', 4),
      album('Nocturnes for a Closed Station', 2016, 'road dusk', 7),
      album('Complete Dances', 2020, 'theatre gold', 24, { discs: 2 }),
    ],
  },
  {
    name: 'Velvet Turnpike',
    genres: 'Soul, Funk',
    about: 'Nine people, two buses, one groove.',
    albums: [
      album('Tollbooth', 1974, 'road gold', 8),
      album('Night Rate', 1977, 'city night', 9),
      album('Still Rolling', 2022, 'road dusk', 10),
    ],
  },
  {
    name: 'Tomas Ilver',
    genres: 'Jazz',
    about: 'Plays the trumpet as if somebody was asleep next door.',
    albums: [
      album('Blue Kitchen', 1962, 'room blue', 6),
      album('Smoke Without', 1965, 'theatre blue', 7),
      album('The Stairwell Sessions', 2011, 'house moon', 8),
    ],
  },
  {
    name: 'Kite Bureau',
    genres: 'Pop, Electronic',
    about: 'Perfect pop, filed in triplicate.',
    albums: [
      album('Please Hold', 2020, 'sky day', 12),
      album('Carbon Copy', 2022, 'sky dawn', 11),
      album('Out of Office', 2025, 'coast day', 13),
    ],
  },
  {
    name: 'Iron Lullaby',
    genres: 'Metal',
    about: 'Loud songs about sleeping.',
    albums: [
      album('Cradle of Rust', 2013, 'mountain red', 9),
      album('Blackout Curtains', 2018, 'mountain storm', 8),
    ],
  },
  {
    name: 'Saffron Relay',
    genres: 'World, Jazz',
    about: 'A travelling quintet that picks up a member in every port.',
    albums: [
      album('Port of Call', 2010, 'desert gold', 9),
      album('Caravanserai Radio', 2016, 'desert dusk', 10),
    ],
  },
  {
    name: 'مريم الساحل',
    genres: 'World, Folk',
    about: 'صوت من البحر.',
    albums: [album('أغاني الميناء', 2019, 'coast dusk', 8)],
  },
  {
    name: 'DJ Parallax',
    genres: 'Electronic, Hip-Hop',
    about: 'Two turntables that disagree.',
    albums: [
      album('Left Channel', 2016, 'city neon', 10, { bpm: 128 }),
      album('Right Channel', 2017, 'city rain', 10, { bpm: 120 }),
    ],
  },
  {
    name: 'The Understated',
    genres: 'Rock',
    about: 'They would rather not say.',
    albums: [
      album('Fine, Thanks', 2003, 'house day', 11),
      album('It Was Nothing', 2006, 'road day', 12),
      album('Oh, You Shouldn’t Have', 2010, 'meadow dusk', 10),
    ],
  },
  {
    name: 'Hanne Vold',
    genres: 'Ambient',
    about: 'Records glaciers and lets them finish.',
    albums: [
      album('Calving', 2014, 'snow violet', 5),
      album('Firn', 2018, 'snow dawn', 6),
      album('Moulin', 2024, 'snow dusk', 4),
    ],
  },
  {
    name: 'Lo Marlow',
    genres: 'Hip-Hop',
    about: 'Rhymes about bus timetables, with feeling.',
    albums: [album('Zone Two', 2019, 'city dusk', 14), album('Replacement Service', 2023, 'city rain', 12)],
  },
  {
    name: 'Chapel Hum',
    genres: 'Choral, Classical',
    about: 'Eight voices and a draughty roof.',
    albums: [album('Vespers in Wind', 2008, 'theatre violet', 9)],
  },
  {
    name: 'Various Artists',
    genres: 'Pop, Rock',
    about: 'All of them, at once.',
    albums: [album('Rain on a Tin Roof: Songs for Staying In', 2021, 'house gold', 16)],
  },
];

export const TRACKS =
  'Anchor Light;Borrowed Coat;Half a Map;The Long Platform;Nobody’s Window;Paper Boats;Slow Lightning;Salt;Every Other Tuesday;Postcards to the Weather;Cinders;Static Bloom;Underpass;The Lamplighter;Greenhouse;Kindling;Small Hours;Ferris;Copper Wire;A Door Left Open;Ten Thousand Steps;Harbour;Glass Elevator;Marigold;Turn the Record Over;The Neighbours’ Piano;Winter Tyres;Honeycomb;Echo, Please;Last Bus Home;Satellite Town;Parallel;Blue Enamel;Orbit;A Room in August;Hollow Reed;Skylark;Two Umbrellas;Lost Property;Quiet Engine;Sundays;Driftwood;What the River Said;Overgrown;Neon and Rain;Tilt;Mirror Lake;Thirteen Stairs;Lullaby for a Factory;Compass;Matchbox;Fever Dream Radio;Undercurrent;Northern Line;Old Money, New Shoes;Seed;Avalanche Weather;Bright Side;Cassette;Murmuration;The Art of Packing;Afterglow;Second Shift;Dust on the Needle;Call It Morning;Wildflower Exit;Ghost Train, Platform 4;Eleven Oranges;Undone;Tide Table;Loose Change;Velvet Morning;Telegraph Hill;Bicycle;Shoreline;Vapour;Chandelier;Night Swimming Lessons;Cloudbank;Signal Fire'.split(
    ';',
  );

/** `files`: how many the book lies in; `discs`: in how many folders within its own; `shelf`: a folder shared with others. */
export type BookSeed = {
  name: string;
  author: string;
  reader: string;
  hours: number;
  files?: number;
  discs?: number;
  shelf?: string;
  year: number;
  look: Look;
  about: string;
};

export const BOOKS: BookSeed[] = [
  {
    name: 'The Cartographer’s Winter',
    author: 'Elin Marrowby',
    reader: 'Jonas Petrel',
    hours: 11.4,
    year: 2018,
    look: 'snow dusk',
    about: 'A map maker is snowed in with the only person who has ever proved him wrong.',
  },
  {
    name: 'Salt, Sail, Silence',
    author: 'Elin Marrowby',
    reader: 'Jonas Petrel',
    hours: 9.2,
    year: 2021,
    look: 'sea dusk',
    about: 'Three sisters, one boat and a promise to speak to nobody until land.',
  },
  {
    name: 'How to Argue with a River',
    author: 'Dov Anselm',
    reader: 'Dov Anselm',
    hours: 6.1,
    files: 4,
    discs: 2,
    year: 2016,
    look: 'jungle day',
    about: 'Essays on water, patience and being wrong out loud.',
  },
  {
    name: 'The Umbrella Conspiracy',
    author: 'Prudence Oake',
    reader: 'Mira Tallis',
    hours: 8.5,
    year: 2022,
    look: 'city rain',
    about: 'Somebody in the ministry is leaving umbrellas behind, and each contains a page.',
  },
  {
    name: 'Seventeen Lamps',
    author: 'Ravi Sundaresh',
    reader: 'Mira Tallis',
    hours: 14.8,
    files: 12,
    year: 2020,
    look: 'city gold',
    about: 'A street, a century, and the people who lit it.',
  },
  {
    name: 'A Brief Guide to Getting Lost',
    author: 'Prudence Oake',
    reader: 'Jonas Petrel',
    hours: 0.4,
    year: 2024,
    look: 'forest day',
    about: 'Shorter than the walk it describes.',
  },
  ...['Fog over the Allotments', 'Rain on the Allotments'].map(
    (name, at): BookSeed => ({
      name,
      author: 'Wilma Sedge',
      reader: 'Jonas Petrel',
      hours: 1.5,
      files: 2,
      shelf: 'The Allotment Stories',
      year: 2012 + at,
      look: at ? 'meadow rain' : 'meadow fog',
      about: 'A shed, a marrow, a feud.',
    }),
  ),
];
