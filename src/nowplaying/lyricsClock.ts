import { useEffect } from 'react';
import { type SharedValue, useSharedValue, withTiming } from 'react-native-reanimated';
import { type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { easing } from '@/theme/easing';

/** Of the song. The player tells its place twice a second; until then the clock runs on, but not for ever. */
const AHEAD_S = 2;

const isSame = (a: PlayerState, b: PlayerState) =>
  a.position === b.position && a.playing === b.playing && a.rate === b.rate && a.status === b.status;

/** Where the song is, from frame to frame and without a redraw. */
export function useLyricsClock(): SharedValue<number> {
  const clock = useSharedValue(playerState().position);
  useEffect(() => {
    const follow = ({ position, playing, status, rate }: PlayerState) => {
      clock.set(position);
      if (!playing || status === 'buffering' || status === 'loading') return;
      const duration = (AHEAD_S / (rate > 0 ? rate : 1)) * 1000;
      clock.set(withTiming(position + AHEAD_S, { duration, easing: easing.linear }));
    };
    follow(playerState());
    return usePlayerStore.subscribe((state, before) => {
      if (!isSame(state, before)) follow(state);
    });
  }, [clock]);
  return clock;
}
