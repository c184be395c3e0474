import type { NowPlaying } from '@/playback/store';
import { episodeLabel } from '@/ui/format';

/** How far (points) or fast (points a second) a finger must go up to open the player. */
export const OPEN_DISTANCE = 30;
export const OPEN_VELOCITY = 500;

export function pullsOpen(translationY: number, velocityY: number): boolean {
  'worklet';
  return translationY < -OPEN_DISTANCE || velocityY < -OPEN_VELOCITY;
}

/** The line under the title. */
export function miniSubtitle({ item, live }: Pick<NowPlaying, 'item' | 'live'>): string {
  if (live) return live.channels[live.index]?.group || 'Live TV';
  if (item.Type === 'Episode') return [item.SeriesName, episodeLabel(item)].filter(Boolean).join(' · ');
  return item.ProductionYear ? String(item.ProductionYear) : 'Video';
}
