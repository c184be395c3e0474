/*
 * Works out what a channel shows on a given day, using only its id, its genre and the day number.
 * Nothing is stored or drawn by chance, so the full guide and the short one agree without sharing
 * any state. `dayOf` fills one UTC day from the genre's table, `programmesFrom` takes the next few
 * programmes from two such days, and `daysAround` names the days that a guide covers.
 */
import type { Channel, Genre } from './channels';

/**
 * `start` and `stop` are milliseconds since 1970, and `stop` is the moment at which the next
 * programme starts. An empty `about` means that there is no description.
 */
export type Programme = { title: string; about: string; start: number; stop: number };

/**
 * Days are counted in UTC, where each has the same length, so dividing a time by this gives the
 * day number.
 */
const DAY = 86_400_000;
/**
 * The tables below give lengths in minutes, while all times are in milliseconds.
 */
const MINUTE = 60_000;

/** Title, minutes and a line about it. An empty line means that the provider tells nothing. */
const TITLES: Record<Genre, [string, number, string][]> = {
  news: [
    ['The Morning Ledger', 120, 'What happened overnight, and what it means by lunch.'],
    ['Headlines', 15, ''],
    ['Weather for Walkers', 15, 'Rain, wind and the best hour to go out.'],
    ['The Long View', 45, 'One story, three guests, no shouting.'],
    ['Markets at Noon', 30, 'Prices, harvests and interest rates, explained without jargon.'],
    ['World in Brief', 30, 'Correspondents from five time zones.'],
    ['Evening Bulletin', 60, 'The day in order of importance.'],
    ['Letters to the Editor', 30, 'Viewers answer back.'],
    ['Night Desk', 90, 'The newsroom when the phones have stopped.'],
  ],
  general: [
    ['Breakfast at the Quay', 150, 'Coffee, guests and the ferry in the background.'],
    ['The Repair Café', 45, 'A gramophone, a doll’s house and a chair that has seen four generations.'],
    ['Quiz Night at the Anchor', 45, 'Two villages, one trophy, and a question about herring.'],
    ['Neighbourhood Watchers', 30, 'Comedy. The new family at number nine owns a goose.'],
    ['Antiques on Wheels', 60, 'A van, a budget of fifty, and a suspicious vase.'],
    ['The Tidewardens', 55, 'Drama. The flood gates jam on the night of the regatta.'],
    ['Tonight with Odile Marsh', 60, 'A pianist, a polar explorer and a very old tortoise.'],
    ['Local Hour', 30, 'Stories from around the corner.'],
    ['Late Film: The Salt Orchard', 120, 'Two sisters plant apple trees on a beach that nobody owns.'],
  ],
  film: [
    ['Meridian Nine', 135, 'A relay station receives its own distress call, sent eleven days from now.'],
    [
      'The Glass Harvest',
      110,
      'A glassblower’s daughter inherits a debt and a furnace that must never go out.',
    ],
    ['Two Tickets to Vell', 95, 'Strangers share a compartment, then a secret, then a name.'],
    ['A Lantern for Ivo', 100, 'A boy who is afraid of the dark befriends what lives in it.'],
    ['Midnight on Canal Street', 105, 'A retired safe-breaker is asked to put something back.'],
    ['The Cartographer’s Wife', 125, 'He draws the border. She lives on both sides of it.'],
    ['Trailers and Talk', 15, ''],
    ['Paper Moons', 90, 'Animated film. The printer’s apprentice folds a fleet.'],
  ],
  drama: [
    ['Black Spruce', 60, 'The sheriff finds a second set of tracks, and they are her own.'],
    [
      'Counter Clockwise',
      30,
      'A customer brings in a watch that runs an hour ahead. He insists that it is right.',
    ],
    ['The Ninth Juror', 50, 'The verdict is in. One of the twelve was never summoned.'],
    ['Harrow & Daughters', 55, 'The undertakers take on an unusual apprentice.'],
    ['Lower Deck', 45, 'Storm warning, and the cook has locked the galley.'],
    ['Salon 44', 30, 'Everybody talks at the hairdresser’s. Somebody listens.'],
    ['The Orchard Road Murders', 90, 'The gardener did not do it. He is the only one who can prove who did.'],
  ],
  sport: [
    [
      'Cycling: Tour of the Nine Valleys',
      180,
      'Stage 6, to the pass at Grauhorn. Expect snow on the descent.',
    ],
    ['Football: Northport v Vell Rovers', 120, 'The derby. Last season it ended four all.'],
    ['The Warm-up', 30, 'Line-ups, form and a look at the pitch.'],
    [
      'Tennis: Lakeside Open, Quarter-finals',
      180,
      'The champion meets the qualifier who beat her as a junior.',
    ],
    ['Harbour Swim Live', 90, 'Two hundred swimmers, eleven degrees, one seal.'],
    ['Classic Finals', 60, 'The penalty shoot-out that took three days.'],
    ['Sailing: The Lighthouse Race', 120, ''],
    ['Sport Tonight', 30, 'All results in half an hour.'],
  ],
  nature: [
    ['Life under the Ice', 50, 'A seal pup learns to keep its breathing hole open.'],
    ['The Year of the Heron', 50, 'Four seasons at a city pond.'],
    ['Desert Gardeners', 45, 'Ants, beetles and a flower that waits eleven years for rain.'],
    ['Voices of the Reef', 60, 'Scientists play the sound of a healthy reef to a silent one.'],
    ['Why Mountains Move', 50, 'A geologist reads a valley like a diary.'],
    ['Night Shift: Bats', 30, ''],
    ['The Last Wild River', 90, 'Six weeks by raft, from the glacier to the sea.'],
    ['Ask a Botanist', 25, 'Today: can trees be lonely?'],
  ],
  science: [
    ['Small Numbers', 30, 'How to count what can’t be seen.'],
    ['First Light', 60, 'The night a new telescope opens its eye.'],
    ['Bridges', 45, 'Why they stand.'],
  ],
  kids: [
    ['Olly and the Moonboat', 15, 'Olly borrows a star and forgets to bring it back.'],
    ['Dinosaurs at School', 20, 'It is sports day, and the diplodocus can’t find a lane.'],
    ['The Puddle Patrol', 15, 'A lost boot calls for a rescue at sea.'],
    ['Make It from a Box', 25, 'Today: a lighthouse that really shines.'],
    ['Miss Marigold’s Garden', 15, 'The snail wins a race.'],
    ['Captain Crumb', 20, 'The biscuit tin is empty. There are clues.'],
    ['Bedtime Stories', 10, 'A bear can’t sleep.'],
  ],
  music: [
    ['Vinyl Breakfast', 120, 'Side A until nine, side B after.'],
    ['Live from the Boathouse', 75, 'The Lanterns play their new album for sixty people and a dog.'],
    ['One Song, Ten Ways', 30, 'A lullaby as jazz, as techno, and as it was.'],
    ['String Quartet at Midnight', 60, ''],
    ['The Chart', 60, 'Forty places, two newcomers, one surprise.'],
    ['Studio Diaries', 45, 'The drummer wants to begin again.'],
  ],
  living: [
    ['Bread on Monday', 30, 'Rye, patience and a very hot stone.'],
    ['The Two-Week House', 60, 'A barn, a deadline and no staircase yet.'],
    ['Market Kitchen', 45, 'Three stalls, one pan: leeks, mussels and saffron.'],
    ['Balcony Farm', 30, 'Tomatoes on the fourth floor.'],
    ['Slow Road South', 60, 'By bus to where the lemons come from.'],
    ['The Upholsterer', 45, 'Under the velvet, a letter.'],
  ],
  slow: [
    ['Until Morning', 240, 'Nothing happens, beautifully.'],
    ['The Whole Journey', 360, 'From the first station to the last, without a cut.'],
    ['Still Here', 180, ''],
  ],
};

/** One day of a channel, from midnight to midnight UTC. The same at each asking. */
export const dayOf = ({ id, genre }: Channel, day: number): Programme[] => {
  // The table type demands an entry for each genre, so this lookup always finds a list. The list
  // must not be empty, because its length is the divisor below.
  const titles = TITLES[genre];
  const programmes: Programme[] = [];
  // The first moment of the next day. It belongs to that day and not to this one.
  const end = (day + 1) * DAY;
  // Channel and day both shift the first title, so channels of one genre, and one channel on
  // successive days, tend to open differently. For channel 7 with the nine news titles on day
  // 20000, 35 + 60000 leaves a remainder of 5, which is `World in Brief`. Ids and days must not be
  // negative, since the remainder would be negative too and find no title.
  let at = (id * 5 + day * 3) % titles.length;
  // Neighbouring channels change programmes at different times.
  let start = day * DAY;
  // The first programme ignores the length in its table and runs for 20 to 70 minutes, depending
  // on the id. Channel 7 gets 1 * 10 + 20, so its first programme ends at 00:30.
  let stop = start + ((id % 6) * 10 + 20) * MINUTE;
  // Each round adds the programme already worked out and then prepares the next one. The lengths
  // in the tables are all above zero, so `start` moves forward until it reaches midnight.
  while (start < end) {
    const [title, , about] = titles[at] as [string, number, string];
    programmes.push({ title, about, start, stop });
    // Even ids take the titles one after the other, odd ids skip every second one. Channel 7 goes
    // from title 5 to 7 and then to 0. Where the table has an even number of titles, an odd
    // channel shows one half of them on one day and the other half on the next.
    at = (at + 1 + (id % 2)) % titles.length;
    // Taking over the old `stop` leaves neither a gap nor an overlap between programmes.
    start = stop;
    // This reads the length of the next title, so `at` has to be moved on first. The last
    // programme is cut at midnight, because the next day begins with its own first programme. In
    // the example `Letters to the Editor` runs from 00:30 to 01:00, then `The Morning Ledger`
    // until 03:00.
    stop = Math.min(end, start + (titles[at]?.[1] ?? 30) * MINUTE);
  }
  return programmes;
};

/**
 * Returns at most `count` programmes, beginning with the one that is on at `time`.
 */
export const programmesFrom = (channel: Channel, time: number, count: number): Programme[] => {
  // Rounds down to the UTC day that contains `time`.
  const day = Math.floor(time / DAY);
  // Late in the evening today may have only one programme left, so tomorrow is added before
  // counting. Testing `stop` and not `start` keeps the programme that is still running, while one
  // that ends exactly at `time` is dropped. For channel 7 at 01:15, the first two are over and
  // `The Morning Ledger` leads.
  return [...dayOf(channel, day), ...dayOf(channel, day + 1)]
    .filter(({ stop }) => stop > time)
    .slice(0, count);
};

/** Yesterday, today and the two days after. */
export const daysAround = (time: number): number[] => {
  // Day numbers like those that `dayOf` takes. Any time within day 20000 gives 19999 to 20002, so
  // the guide changes its range only at midnight UTC.
  const today = Math.floor(time / DAY);
  return [today - 1, today, today + 1, today + 2];
};
