/*
 * Supplies the channel line-up of a television provider in two sizes. The small one is a
 * handwritten list unfolded on load; the large one begins with the same channels and computes the
 * others from their number whenever they are asked for. Lineup hides the difference: its lookup,
 * its walk over all channels and its group names all rest on the same numbering from 1. The looks
 * at the end belong to genres, not to single channels.
 */
import type { Look } from '../art/look';
import type { Size } from '../seed/build';

/** What a channel shows; its programmes are in `programmes.ts`. */
export type Genre =
  | 'news'
  | 'general'
  | 'film'
  | 'drama'
  | 'sport'
  | 'nature'
  | 'science'
  | 'kids'
  | 'music'
  | 'living'
  | 'slow';

export type Channel = {
  /** From 1 on; also its stream id. */
  id: number;
  name: string;
  group: string;
  genre: Genre;
  /** Channels without one are found in the guide by their name. */
  guideId: string;
  /**
   * False for some channels on purpose, while guideId is filled in all the same.
   */
  hasGuideId: boolean;
  /**
   * Channels with the same seed are meant to share a logo.
   */
  logoSeed: string;
  archiveDays: number;
};

/** Group, genre, and the names parted by semicolons. */
const GROUPS: [string, Genre, string][] = [
  [
    'General',
    'general',
    'Northlight One;Northlight Two;Kestrel;Kestrel+;Harbour 5;Seven Sisters;Parade;Meridian TV;Tandem;Open House;The Common',
  ],
  ['News', 'news', 'Daybreak News;Ledger 24;Plain Talk;Bulletin;Capital Hour;Longwave News;The Weather Room'],
  [
    'Films',
    'film',
    'Matinee;Velvet Cinema;Reel North;Late Picture Show;Noir Street;Popcorn Club;Cinema Obscura;Silver Screen Classics;Premiere Row',
  ],
  [
    'Series',
    'drama',
    'Chapter;Cliffhanger;Case Files;Slow Burn;Laughing Stock;Costume;Binge Street;Second Season',
  ],
  [
    'Sport',
    'sport',
    'Touchline 1;Touchline 2;Touchline 3;Goalmouth;Peloton;Centre Court;Open Water;Pit Lane;Ringside;Fairway;Summit Sports',
  ],
  [
    'Nature and Science',
    'nature',
    'Wildwood;Deep Blue;Savanna;Field Notes;Orbit;Curious;Bedrock;Atlas;Small Wonders',
  ],
  ['Kids', 'kids', 'Pocket;Puddle;Tinker;Moonbeam Junior;Hopscotch;Dino Club;Bedtime'],
  ['Music', 'music', 'Hifi;Backbeat;Encore;Vinyl Hour;Bass Line;Campfire Sessions;Opera Box'],
  ['Living', 'living', 'Kitchen Table;Home Made;Green Thumb;Wander;Atelier;Market Day;Slow Food;Tiny Houses'],
  ['Slow TV', 'slow', 'Fireplace;Night Train;Aquarium;Rain on Glass;Mountain Cam;Harbour Cam'],
  ['Deutschland', 'general', 'Nordwind TV;Kiebitz;Drei Linden;Heimspiel;Abendblick;Kinderzimmer;Küstenfunk'],
  ['France', 'general', 'Canal Mistral;Belvédère;Télé Lavande;La Une du Soir;Ciné Étoile;Grand Large'],
  ['España', 'general', 'Plaza Mayor TV;Canal Azahar;Sobremesa;Gol de Oro;Cine Ñandú'],
  ['العربية', 'general', 'قناة الواحة;نجوم السماء;أخبار المساء'],
];

/**
 * Spells out the plus first, or "Kestrel+" and "Kestrel" would both become "kestrel"; this way the
 * first gives "kestrel.plus". Letters of any script stay, and other runs shrink to one point,
 * which is cut off at either end.
 */
const slug = (name: string) =>
  name
    .toLowerCase()
    .replace(/\+/g, ' plus')
    .replace(/[^\p{L}\p{N}]+/gu, '.')
    .replace(/^\.|\.$/g, '');

/**
 * Ids follow the order of the names, so a name put in the middle moves all later ids, and with
 * them who has a guide id or an archive. "Harbour 5" at place 4 gets id 5, seven days of archive
 * and no guide id.
 */
const SMALL: Channel[] = GROUPS.flatMap(([group, genre, names]) =>
  names.split(';').map((name) => ({ name, group, genre })),
).map((channel, at) => ({
  ...channel,
  id: at + 1,
  guideId: `${slug(channel.name)}.tv`,
  hasGuideId: at % 9 !== 4,
  logoSeed: channel.name,
  archiveDays: at % 4 === 0 ? 7 : 0,
}));

// The many further ones are worked out from their number, so that 200,000 of them take no memory.

const COUNTRIES = 'UK;US;CA;AU;DE;AT;CH;FR;BE;NL;ES;PT;IT;PL;CZ;SE;NO;DK;FI;IE;GR;TR;BR;MX;IN;JP'.split(';');
const KINDS: [string, Genre][] = [
  ['News', 'news'],
  ['Sports', 'sport'],
  ['Cinema', 'film'],
  ['Series', 'drama'],
  ['Kids', 'kids'],
  ['Music', 'music'],
  ['Nature', 'nature'],
  ['Home', 'living'],
];
const FIRST =
  'Silver;Crimson;Northern;Golden;Velvet;Iron;Paper;Electric;Hidden;Wild;Royal;Happy;Distant;Urban;Blue;Prime'.split(
    ';',
  );
const QUALITIES = ['HD', 'FHD', 'SD', '4K'];

/**
 * Depends on nothing but the id, so the same number always gives the same channel. For example,
 * 1001 is "CA: Prime Sports 1001 FHD" in the group "CA | Sports", with the guide id
 * "primesports1001.ca".
 */
const further = (id: number): Channel => {
  const [kind, genre] = KINDS[id % KINDS.length] as [string, Genre];
  // The country changes every 400 ids, and after 26 countries, or 10,400 ids, the first one
  // returns.
  const country = COUNTRIES[Math.floor(id / 400) % COUNTRIES.length];
  // Seven shares no factor with sixteen, so sixteen ids in a row use every word once. Word and
  // kind both repeat after sixteen ids, so these channels need only sixteen logo seeds.
  const first = FIRST[(id * 7) % FIRST.length];
  const name = `${country}: ${first} ${kind} ${id} ${QUALITIES[id % QUALITIES.length]}`;
  return {
    id,
    name,
    group: `${country} | ${kind}`,
    genre,
    guideId: `${first}${kind}${id}.${country}`.toLowerCase(),
    hasGuideId: true,
    logoSeed: `${first} ${kind}`,
    archiveDays: 0,
  };
};

const COUNTS = { small: SMALL.length, large: 200_000 };
/** So many channels of the large provider have programmes: together some 100 MB. */
const GUIDED = 3000;

export class Lineup {
  readonly count: number;
  /**
   * Channels from 1 up to this id have programmes; in the small line-up that is all of them.
   */
  readonly guided: number;

  constructor(size: Size) {
    this.count = COUNTS[size];
    this.guided = Math.min(this.count, GUIDED);
  }

  /**
   * Gives undefined for 0, fractions, NaN and anything past the end. The handwritten channels come
   * first in both sizes.
   */
  channel(id: number): Channel | undefined {
    if (!Number.isInteger(id) || id < 1 || id > this.count) return undefined;
    return SMALL[id - 1] ?? further(id);
  }

  /**
   * Makes one channel at a time, so a walk over the large line-up never holds it whole. The count
   * must not go beyond this.count, where channel gives undefined.
   */
  *all(count = this.count): Generator<Channel> {
    for (let id = 1; id <= count; id++) yield this.channel(id) as Channel;
  }

  /** The names of the groups; a group's id is its place from 1 on. */
  readonly groups = (): string[] => {
    // A set keeps the order of first appearance, which keeps each group's place, and so its id,
    // steady. The limit of 12,000 below covers the full round of 10,400 ids, so no group is
    // missed.
    const names = new Set<string>();
    // The further groups come back after a while.
    for (const { group } of this.all(Math.min(this.count, 12_000))) names.add(group);
    return [...names];
  };
}

/** The light in which a genre's programmes play, for their pictures. */
export const LOOKS: Record<Genre, Look[]> = {
  news: ['city dusk', 'city night', 'city day', 'city rain'],
  general: ['house gold', 'city gold', 'coast day', 'room dusk'],
  film: ['theatre red', 'city neon', 'road dusk', 'coast dusk'],
  drama: ['house dusk', 'forest fog', 'room night', 'sea storm'],
  sport: ['meadow day', 'mountain day', 'snow day', 'sea day'],
  nature: ['jungle green', 'forest dawn', 'sea blue', 'desert gold'],
  science: ['space violet', 'space blue', 'sky night'],
  kids: ['meadow dawn', 'jungle day', 'snow dawn'],
  music: ['theatre violet', 'theatre neon', 'city neon'],
  living: ['house day', 'room gold', 'meadow gold'],
  slow: ['mountain dawn', 'sea dusk', 'forest rain', 'snow night'],
};
