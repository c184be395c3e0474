import { type NowPlaying, type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { realTimers, type Timers } from '@/together/timers';

/**
 * Whether the player came to play what it loads. `after`: what played before, so that only a new load counts; null for any
 * load.
 */
export function whenPlayerReady(
  limitMs = 20_000,
  { after, timers = realTimers }: { after?: NowPlaying | null; timers?: Timers } = {},
): Promise<boolean> {
  return new Promise((resolve) => {
    let hasBegun = after === undefined;
    const end = (isReady: boolean) => {
      unsubscribe();
      timers.clearTimeout(limit);
      resolve(isReady);
    };
    const look = ({ status, now }: PlayerState) => {
      if (status === 'loading' && (!after || now !== after)) hasBegun = true;
      if (!hasBegun) return;
      if (status === 'ready' || status === 'buffering') end(true);
      else if (status === 'error') end(false);
    };
    const limit = timers.setTimeout(() => end(false), limitMs);
    const unsubscribe = usePlayerStore.subscribe(look);
    look(playerState());
  });
}
