import type { VodEpisode, VodSeason } from './records';

// Names of episodes and seasons.

/** What stands between a code and a title. */
const LEADING_MARKS = /^[ \-–:._]+/;
const CODE = /(?:^|[\s._-])S\d{1,3}\s*E\d{1,4}(?:\s*[-–:.]\s*|\s+|$)/i;

/** What is left of a title when the series' name and the episode's code are taken away. */
export function episodeTitle(raw: string, series: string | undefined, number: number): string {
  const code = CODE.exec(raw);
  const isNamed = !!series && raw.toLowerCase().startsWith(series.toLowerCase());
  const title = code
    ? raw.slice(code.index + code[0].length)
    : isNamed
      ? raw.slice(series.length).replace(/^\s*[-–:.]?\s*/, '')
      : raw;
  return title.trim() || `Episode ${number}`;
}

const EPISODE_CODE = /(?:S(\d{1,3}) ?[._-]? ?E(\d{1,4})|(\d{1,2})x(\d{1,3}))(?=$|[ ._-])/i;

export type EpisodeName = { series: string; season: number; number: number; title: string };

/** "Some Show S02E05 - The Trip" */
export function parseEpisodeName(name: string): EpisodeName | null {
  const text = name.replace(/\s+/g, ' ').trim();
  const parts = EPISODE_CODE.exec(text);
  if (!parts) return null;
  const series = text
    .slice(0, parts.index)
    .replace(/[._]+/g, ' ')
    .replace(/(?<![ -])[ -]+$/, '')
    .trim();
  if (!series) return null;
  const number = Number(parts[2] ?? parts[4]);
  return {
    series,
    season: Number(parts[1] ?? parts[3]),
    number,
    title:
      text
        .slice(parts.index + parts[0].length)
        .replace(LEADING_MARKS, '')
        .trim() || `Episode ${number}`,
  };
}

const seasonName = (number: number) => (number ? `Season ${number}` : 'Specials');

/** In order, the specials last. */
export function seasonsFromEpisodes(
  episodes: readonly VodEpisode[],
  facts: ReadonlyMap<number, { name: string; poster?: string }> = new Map(),
): VodSeason[] {
  const seasons = new Map<number, VodEpisode[]>();
  for (const episode of episodes) {
    const season = seasons.get(episode.season);
    if (season) season.push(episode);
    else seasons.set(episode.season, [episode]);
  }
  return Array.from(seasons, ([number, list]) => {
    const { name = seasonName(number), poster } = facts.get(number) ?? {};
    return { number, name, episodes: list, ...(poster && { poster }) };
  }).sort((a, b) => (a.number || Number.POSITIVE_INFINITY) - (b.number || Number.POSITIVE_INFINITY));
}
