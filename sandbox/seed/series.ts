import type { Look } from '../art/look';

export type SeriesSeed = {
  name: string;
  years: [number, number | null];
  minutes: number;
  genres: string;
  rated: string;
  score: number;
  look: Look;
  plot: string;
  /** Episode titles of each season, parted by semicolons; `specials` is season 0. */
  seasons: string[];
  specials?: string;
  /** Episodes without a file, as season×episode. */
  missing?: string[];
};

export const SERIES: SeriesSeed[] = [
  {
    name: 'The Tidewardens',
    years: [2021, null],
    minutes: 52,
    genres: 'Drama, Mystery',
    rated: 'TV-14',
    score: 8.6,
    look: 'sea dusk',
    plot: 'On an island that the sea reaches a little further into each year, a harbour master, a smuggler and a schoolteacher keep the flood gates, and one another’s secrets.',
    seasons: [
      'Low Water;The Ledger of Storms;Saltmouth;A Borrowed Boat;What the Gulls Took;The Long Groyne;Neap;High Water',
      'The New Wall;Brine;Mother Carey;The Bell at Skerry Point;Drift;Everything Afloat;Undertow;The Gate',
      'After the Gate;Inland;A Chair for the Sea;The Surveyor;Spring Tide;Landfall',
    ],
    specials: 'The Making of the Sea Wall;A Tidewardens Winter',
    missing: ['3x6'],
  },
  {
    name: 'Counter Clockwise',
    years: [2019, 2023],
    minutes: 28,
    genres: 'Comedy',
    rated: 'TV-PG',
    score: 8.1,
    look: 'city day',
    plot: 'The staff of a watch repair shop fix other people’s time and never have any of their own.',
    seasons: [
      'Opening Hours;The Cuckoo;Daylight Saving;Second Hand;Wind-up;Alarm;Overtime;Leap Second;Lunch Break;Closing Time',
      'New Batteries;The Grandfather;Water Resistant;Half Past;The Auction;Tick;Tock;Warranty;Minute Steak;Chime',
      'Spring Forward;The Apprentice;Stopwatch;Time Off;Retirement Party;Last Orders;Midnight;Begin Again',
    ],
    specials: 'The Christmas Movement',
  },
  {
    name: 'Black Spruce',
    years: [2022, null],
    minutes: 58,
    genres: 'Crime, Thriller',
    rated: 'TV-MA',
    score: 8.4,
    look: 'forest fog',
    plot: 'Every autumn one logging road closes, and every spring one person is missing. A forensic botanist reads the case in the trees.',
    seasons: [
      'Heartwood;Needles;The Clearing;Resin;Growth Rings;Deadfall',
      'Understorey;Bark;Cold Burn;Windthrow;The Nursery;Canopy',
    ],
  },
  {
    name: 'Lumen Academy',
    years: [2023, null],
    minutes: 24,
    genres: 'Animation, Family, Fantasy',
    rated: 'TV-Y7',
    score: 7.9,
    look: 'sky violet',
    plot: 'At a school for apprentice stars, the smallest one cannot shine yet, but is very good at asking why.',
    seasons: [
      'First Light;The Dust Bunny Nebula;Homework on Mars;Comet Practice;A Star Is Bored;The Eclipse Exam;Moon Detention;Twinkle;The Lost Satellite;Parents’ Night;Red Shift;The Big Dipper;Solar Wind Orchestra',
    ],
  },
  {
    name: 'Parallel Kitchens',
    years: [2020, null],
    minutes: 42,
    genres: 'Documentary, Food',
    rated: 'TV-G',
    score: 7.7,
    look: 'house gold',
    plot: 'Two cooks on two continents get the same five ingredients and one hour. They never meet; their grandmothers do.',
    seasons: [
      'Lemon, Ash, Barley;The Fermented Hour;Bread Without Ovens;Smoke;Sour',
      'Five Kinds of Salt;Leftovers;The Wedding Table;Bones;Sugar',
    ],
  },
  {
    name: 'Ninety Degrees Down',
    years: [2018, 2021],
    minutes: 47,
    genres: 'Science Fiction, Drama',
    rated: 'TV-14',
    score: 8.0,
    look: 'snow violet',
    plot: 'A research crew under the ice shares its base with a clock that counts towards something.',
    seasons: [
      'Descent;Core Sample;White Noise;The Second Door;Pressure;Signal;Drift Ice;The Count',
      'Zero;Meltwater;The Guest;Half-Life;Aurora;The Long Count;Surface;Ninety',
    ],
    specials: 'Station Log: The First Winter',
  },
  {
    name: 'Harbour Street',
    years: [2025, null],
    minutes: 22,
    genres: 'Drama, Soap',
    rated: 'TV-PG',
    score: 6.4,
    look: 'coast day',
    plot: 'One street, forty doors and something going on behind each of them, every weekday.',
    seasons: [],
  },
  {
    name: 'The Seventh Cartel of Unreasonably Polite Gentlemen and Their Associates',
    years: [2024, null],
    minutes: 49,
    genres: 'Crime, Comedy',
    rated: 'TV-14',
    score: 7.8,
    look: 'city gold',
    plot: 'They hold doors, send flowers and run every racket in town. Then somebody new arrives who does not say please.',
    seasons: ['After You;No, After You;With Compliments;RSVP;Kind Regards;The Pleasure Was Ours'],
  },
];

/** Harbour Street has one endless season. */
export const DAILY_EPISODES = 300;
