import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { ticksToSeconds } from '@/api/ticks';

// Audiobooks, podcasts, lectures: what is listened to over several days, and never faded or mixed.

const LONG_ITEM_SECONDS = 1200;
const LONG_ALBUM_MEDIAN_SECONDS = 600;
const SPOKEN = [
  /audio ?books?/i,
  /spoken|speech|lecture|talk|podcast|sermon|recitation|qur'?an|tilawa|drama|story|stories/i,
];

const lengthOf = ({ RunTimeTicks }: BaseItemDto) => ticksToSeconds(RunTimeTicks);
const isSpoken = ({ Genres }: BaseItemDto) =>
  !!Genres?.some((genre) => SPOKEN.some((words) => words.test(genre)));

export const isLongFormItem = (item: BaseItemDto): boolean =>
  item.Type === 'AudioBook' || lengthOf(item) >= LONG_ITEM_SECONDS || isSpoken(item);

function median(sorted: number[]): number {
  const middle = sorted.length >> 1;
  const upper = sorted[middle] ?? 0;
  return sorted.length % 2 ? upper : ((sorted[middle - 1] ?? 0) + upper) / 2;
}

/** `context`: the album, playlist or other container that the list comes from. */
export function isLongFormList(items: BaseItemDto[], context: BaseItemDto | null): boolean {
  if (context && (context.Type === 'AudioBook' || isSpoken(context))) return true;
  if (items.some(({ Type }) => Type === 'AudioBook')) return true;
  const lengths = items
    .map(lengthOf)
    .filter((seconds) => seconds > 0)
    .sort((a, b) => a - b);
  return median(lengths) >= (lengths.length === 1 ? LONG_ITEM_SECONDS : LONG_ALBUM_MEDIAN_SECONDS);
}
