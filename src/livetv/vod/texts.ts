import { episodeCode } from '@/iptv/vod/lists';
import type { VodEpisode, VodInfo, VodKind, VodTitle } from '@/iptv/vod/records';
import { counted, joined } from '@/ui/format';

/** What the pages call the titles of a kind. */
export const KIND = {
  film: { title: 'Films', all: 'All films', icon: 'film' },
  series: { title: 'Series', all: 'All series', icon: 'tv' },
} as const;

export const minutesOf = (seconds: number): number => Math.round(seconds / 60);

/** Whole minutes: "1 h 52 min". */
export function runtimeText(seconds: number | undefined): string | null {
  if (!seconds || seconds < 60) return null;
  const minutes = minutesOf(seconds);
  const hours = Math.floor(minutes / 60);
  const rest = minutes % 60;
  return [hours > 0 && `${hours} h`, rest > 0 && `${rest} min`].filter(Boolean).join(' ');
}

export const ratingText = (rating: number | undefined): string | null =>
  rating ? `★ ${Math.round(rating * 10) / 10}` : null;

function seasonsText(info: VodInfo | null): string | null {
  const count = info?.seasons?.filter(({ number }) => number > 0).length;
  return count ? counted(count, 'season') : null;
}

/** Year, genre, length and rating. */
export function factsOf(kind: VodKind, title: VodTitle | null, info: VodInfo | null): string[] {
  const year = info?.year ?? title?.year;
  return [
    year && String(year),
    info?.genre,
    kind === 'film' ? runtimeText(info?.duration) : seasonsText(info),
    ratingText(info?.rating ?? title?.rating),
  ].filter((fact) => !!fact) as string[];
}

export const creditsOf = (info: VodInfo | null): string[] => [
  ...(info?.director ? [`Director: ${info.director}`] : []),
  ...(info?.cast ? [`Cast: ${info.cast}`] : []),
];

export const episodeLine = (episode: VodEpisode): string =>
  joined(episodeCode(episode), runtimeText(episode.duration));
