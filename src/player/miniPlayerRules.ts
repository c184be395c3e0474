import { artistLine } from '@/audio/slimItem';
import type { PlayerState } from '@/playback/store';
import { episodeLabel, joined } from '@/ui/format';

// How far (points) or fast (points a second) a finger must go.

const OPEN = { distance: 30, velocity: 500 };
const DISMISS = { distance: 56, velocity: 600 };
const SKIP = { distance: 60, velocity: 700 };

/** Up opens the player, down puts it away. */
export function pullsOpen(translationY: number, velocityY: number): boolean {
  'worklet';
  return translationY < -OPEN.distance || velocityY < -OPEN.velocity;
}
export function dismisses(translationY: number, velocityY: number): boolean {
  'worklet';
  return translationY > DISMISS.distance || velocityY > DISMISS.velocity;
}

/** The song that a swipe brings: as if they lay side by side, the next one on the right. */
export function swipedTo(translationX: number, velocityX: number): 'next' | 'previous' | null {
  'worklet';
  if (Math.abs(translationX) <= SKIP.distance && Math.abs(velocityX) <= SKIP.velocity) return null;
  return translationX < 0 ? 'next' : 'previous';
}

/** The line under the title: why it doesn't play, or what it is. `source`: what a song's queue was made from. */
export function miniLine(
  { now, picked, owner, status, error }: PlayerState,
  source: string | null | undefined,
): string {
  const isAudio = owner === 'audio';
  if (status === 'error') return error || (isAudio ? 'Playback failed' : 'The video could not be played.');
  if (now?.live) return now.live.channels[now.live.index]?.group || 'Live TV';
  const item = now?.item ?? picked;
  if (isAudio) return (item && (artistLine(item) || item.Album)) || source || 'Audio';
  if (item?.Type === 'Episode') return joined(item.SeriesName, episodeLabel(item));
  return item?.ProductionYear ? String(item.ProductionYear) : 'Video';
}
