import { isObject } from '@/basics/guards';
import { foldText, wordsOf } from './fold';
import type { IptvChannel, RecentSearches } from './records';

// Finding channels by name or number. Names are prepared once for each list, since a list may hold 200,000.

export type ChannelSearchIndex = {
  channels: readonly IptvChannel[];
  /** A blank, the folded name, a blank. */
  folded: string[];
  numbers: string[];
};

/** `step`: 0 for the number asked for, 1 for one that begins so, 2 to 4 for names, the best first. */
export type RankedHit = { channel: IptvChannel; step: number };

const INDEX_STEP = 2000;
const RECENT_SEARCHES_SCHEMA_VERSION = 1;
const MAX_RECENT_SEARCHES = 8;
export const EMPTY_RECENT_SEARCHES: RecentSearches = {
  schemaVersion: RECENT_SEARCHES_SCHEMA_VERSION,
  queries: [],
};

function addToIndex(index: ChannelSearchIndex, from: number, to: number): void {
  for (const { name, number } of index.channels.slice(from, to)) {
    index.folded.push(` ${foldText(name)} `);
    index.numbers.push(number === undefined ? '' : String(number));
  }
}

/** Null once nobody needs the index any more. */
export async function buildSearchIndexInSteps(
  channels: readonly IptvChannel[],
  pause: () => Promise<unknown>,
  stale: () => boolean = () => false,
  step = INDEX_STEP,
): Promise<ChannelSearchIndex | null> {
  const index = { channels, folded: [], numbers: [] };
  for (let at = 0; at < channels.length; at += step) {
    if (at > 0) {
      await pause();
      if (stale()) return null;
    }
    addToIndex(index, at, at + step);
  }
  return index;
}

export function searchChannelsRanked(
  { channels, folded, numbers }: ChannelSearchIndex,
  query: string,
  limit = 200,
): RankedHit[] {
  const words = wordsOf(query);
  const [first] = words;
  if (!first) return [];
  const typed = query.trim();
  const digits = /^\d+$/.test(typed) ? typed : null;
  const lead = ` ${first}`;
  const ranks: IptvChannel[][] = [[], [], [], [], []];
  let strong = 0;
  for (let at = 0; at < channels.length && strong < limit; at++) {
    const channel = channels[at] as IptvChannel;
    const rank = rankOf(folded[at] ?? '', numbers[at] ?? '', digits, words, lead);
    if (rank < 0) continue;
    const found = ranks[rank];
    // Only what begins with the number is sorted: of all else no more is needed.
    if (found && (rank === 1 || found.length < limit)) found.push(channel);
    if (rank < 3) strong++;
  }
  ranks[1]?.sort((a, b) => (a.number ?? 0) - (b.number ?? 0));
  return ranks.flatMap((found, step) => found.map((channel) => ({ channel, step }))).slice(0, limit);
}

function rankOf(name: string, number: string, digits: string | null, words: string[], lead: string): number {
  if (digits && number.startsWith(digits)) return number === digits ? 0 : 1;
  for (const word of words) if (!name.includes(word)) return -1;
  const at = name.indexOf(lead);
  if (at === 0) return 2;
  return at > 0 ? 3 : 4;
}

export const searchChannels = (index: ChannelSearchIndex, query: string, limit = 200): IptvChannel[] =>
  searchChannelsRanked(index, query, limit).map(({ channel }) => channel);

// What was searched for lately

export function rememberSearch(searches: RecentSearches, query: string): RecentSearches {
  const text = query.trim().replace(/\s+/g, ' ');
  if ((text.length < 2 && !/^\d$/.test(text)) || searches.queries[0] === text) return searches;
  const folded = foldText(text);
  const others = searches.queries.filter((other) => foldText(other) !== folded);
  return {
    schemaVersion: RECENT_SEARCHES_SCHEMA_VERSION,
    queries: [text, ...others].slice(0, MAX_RECENT_SEARCHES),
  };
}

export function migrateRecentSearches(stored: unknown): RecentSearches {
  if (!isObject(stored) || !Array.isArray(stored.queries)) return EMPTY_RECENT_SEARCHES;
  const queries = stored.queries.filter((query) => typeof query === 'string' && query.trim());
  return {
    schemaVersion: RECENT_SEARCHES_SCHEMA_VERSION,
    queries: queries.slice(0, MAX_RECENT_SEARCHES),
  };
}
