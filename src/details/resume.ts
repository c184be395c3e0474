import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { placeInAll } from '@/api/filmPlaces';
import { isBookOfParts } from '@/api/itemTypes';
import { audioResumeTicks } from '@/audio/places';
import { formatClock, playedFraction } from '@/ui/format';

const RESUMED: (string | undefined)[] = ['Movie', 'Episode', 'Video', 'MusicVideo'];

/** Where an item was left; null when it plays from its beginning. */
export function resumeOf(item: BaseItemDto): { label: string; progress: number | null } | null {
  if (isBookOfParts(item)) {
    const progress = playedFraction(item);
    return progress ? { label: 'Resume', progress } : null;
  }
  const audio = audioResumeTicks(item);
  const ticks = audio ?? placeInAll(item);
  if (ticks <= 0 || (audio === null && !RESUMED.includes(item.Type))) return null;
  return {
    label: `Resume ${formatClock(ticks) ?? ''}`.trimEnd(),
    progress: audio !== null && item.RunTimeTicks ? audio / item.RunTimeTicks : playedFraction(item),
  };
}
