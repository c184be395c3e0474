import type { PlayerState } from '@/playback/store';
import { episodeLabel } from '@/ui/format';

/** How far (points) or fast (points a second) a finger must go up to open the player. */
export const OPEN_DISTANCE = 30;
export const OPEN_VELOCITY = 500;

export function pullsOpen(translationY: number, velocityY: number): boolean {
  'worklet';
  return translationY < -OPEN_DISTANCE || velocityY < -OPEN_VELOCITY;
}

/** The line under the title: why it doesn't play, or what it is. */
export function miniLine({ now, picked, status, error }: PlayerState): string {
  if (status === 'error') return error || 'The video could not be played.';
  if (now?.live) return now.live.channels[now.live.index]?.group || 'Live TV';
  const item = now?.item ?? picked;
  if (item?.Type === 'Episode') return [item.SeriesName, episodeLabel(item)].filter(Boolean).join(' · ');
  return item?.ProductionYear ? String(item.ProductionYear) : 'Video';
}
