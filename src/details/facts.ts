import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { lengthOfAll } from '@/api/filmPlaces';
import { rangeLabel, resolutionLabel } from '@/playback/labels';
import { counted, formatDuration } from '@/ui/format';

// The short facts under a title.

export const yearOf = (date: string | null | undefined): string | null => {
  const year = date ? new Date(date).getFullYear() : Number.NaN;
  return Number.isNaN(year) ? null : String(year);
};

/** The picture's size, and how bright it gets. */
export function videoFacts({ MediaStreams }: BaseItemDto): string[] {
  const video = MediaStreams?.find(({ Type }) => Type === 'Video');
  if (!video?.Height) return [];
  // Beside Dolby Vision there may be a plainer range, for screens without it.
  const [range = ''] = rangeLabel(video.VideoRangeType)?.split(' · ') ?? [];
  return [resolutionLabel(video.Width ?? 0, video.Height), range];
}

export const filmFacts = (item: BaseItemDto) => [
  item.ProductionYear?.toString(),
  item.Genres?.[0],
  formatDuration(lengthOfAll(item)),
  item.OfficialRating,
  ...videoFacts(item),
];

export function seriesFacts(item: BaseItemDto, seasons?: readonly BaseItemDto[]) {
  // The server counts the specials, too.
  const count = seasons?.filter(({ IndexNumber }) => IndexNumber !== 0).length ?? item.ChildCount;
  return [
    item.ProductionYear?.toString(),
    item.Genres?.[0],
    count ? counted(count, 'season') : null,
    item.OfficialRating,
    item.CommunityRating ? `★ ${item.CommunityRating.toFixed(1)}` : null,
  ];
}

export const episodeFacts = (item: BaseItemDto) => [
  yearOf(item.PremiereDate),
  formatDuration(lengthOfAll(item)),
  item.OfficialRating,
  ...videoFacts(item),
];

/** What an extension tells may be a whole sentence. */
const LONGEST_FACT = 30;

/** Lets a line end only between facts: "2 h 13 min" and "PG-13" stay whole. */
export const unbroken = (fact: string): string =>
  fact.length > LONGEST_FACT ? fact : fact.replaceAll(' ', '\u00A0').replaceAll('-', '-\u2060');
