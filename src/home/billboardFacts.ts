import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { lengthOfAll } from '@/api/filmPlaces';
import { episodeLabel, formatDuration, joined, remainingLabel } from '@/ui/format';

// What the billboard tells of its item.

const present = (facts: (string | null | undefined | false | 0)[]) => facts.filter((it) => !!it).map(String);

const isEpisode = ({ Type }: BaseItemDto) => Type === 'Episode';
const score = ({ CommunityRating: rating }: BaseItemDto) => rating && `★ ${rating.toFixed(1)}`;
const length = (item: BaseItemDto) => item.Type !== 'Series' && formatDuration(lengthOfAll(item));
export const episodeLine = (item: BaseItemDto): string => joined(episodeLabel(item), item.Name);

export type BillboardFacts = { rating: string | null; facts: string[] };

export const billboardTitle = (item: BaseItemDto): string =>
  (isEpisode(item) && item.SeriesName) || item.Name || '';

/** The line above an episode's title in the modern look. */
export const billboardEyebrow = (item: BaseItemDto): string | null =>
  (isEpisode(item) && episodeLine(item).toUpperCase()) || null;

export function billboardFacts(item: BaseItemDto): BillboardFacts {
  const { OfficialRating, ProductionYear, Genres } = item;
  const facts = [
    ProductionYear && String(ProductionYear),
    Genres?.slice(0, 2).join(', '),
    remainingLabel(item) ?? length(item),
    score(item),
  ];
  return { rating: OfficialRating || null, facts: present(facts) };
}

export function classicFacts(item: BaseItemDto): BillboardFacts {
  if (isEpisode(item)) return { rating: null, facts: present([episodeLine(item)]) };
  const { OfficialRating, ProductionYear, Genres } = item;
  const facts = [
    ProductionYear && String(ProductionYear),
    length(item),
    score(item),
    Genres?.slice(0, 3).join(', '),
  ];
  return { rating: OfficialRating || null, facts: present(facts) };
}
