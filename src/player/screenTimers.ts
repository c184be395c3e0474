import { useEffect, useState } from 'react';
import { inGroupPlay } from '@/playback/groupGates';
import { usePlayerStore } from '@/playback/store';
import { isTV } from '@/theme/flags';
import { motion } from '@/theme/tokens';
import { useToastStore } from '@/ui/toast';
import { useZapTimers } from './live';
import { endScrub } from './remoteSeek';
import { hideControls, sendTapSeek, setScreenState, usePlayerScreen, wakeControls } from './screenState';
import { tapSeekDeadline } from './tapZones';
import { player } from './tokens';

const FEEDBACK_MS = 1500;
/** When others jump the film stops for less. */
const LONG_STOP_MS = 600;

/** What the player's screen does by itself as time goes by. */
export function useScreenTimers(): void {
  useAutoHide();
  useShowsStops();
  useTapSeekTicks();
  useZapTimers();
  useEffect(() => endScrub, []);

  const feedback = usePlayerScreen((state) => state.seekFeedback);
  useEffect(() => {
    if (!feedback) return;
    const timer = setTimeout(() => setScreenState({ seekFeedback: null }), FEEDBACK_MS);
    return () => clearTimeout(timer);
  }, [feedback]);
}

function useAutoHide(): void {
  const playing = usePlayerStore((state) => state.playing);
  const idle = usePlayerScreen(
    ({ controlsVisible, scrubbing, adjusting, sheet }) =>
      controlsVisible && !scrubbing && !adjusting && !sheet,
  );
  // The remote must have time to go to what a toast offers.
  const toastOffers = useToastStore(({ current }) => isTV && !!current?.action);
  const wakes = usePlayerScreen((state) => state.wakes);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each wake begins the time anew
  useEffect(() => {
    if (!playing || !idle || toastOffers) return;
    const timer = setTimeout(hideControls, player.autoHideMs);
    return () => clearTimeout(timer);
  }, [playing, idle, toastOffers, wakes]);
}

/** A film that others stop, or that waits for them, says so. */
function useShowsStops(): void {
  const playing = usePlayerStore((state) => state.playing);
  useEffect(() => {
    if (playing || !inGroupPlay()) return;
    const timer = setTimeout(wakeControls, LONG_STOP_MS);
    return () => clearTimeout(timer);
  }, [playing]);
}

function useTapSeekTicks(): void {
  const tapSeek = usePlayerScreen((state) => state.tapSeek);
  useEffect(() => {
    const until = tapSeekDeadline(tapSeek);
    if (until === null) return;
    // A browser's timer may fire a moment too soon.
    const tick = () => sendTapSeek({ type: 'tick', now: Math.max(Date.now(), until) });
    const timer = setTimeout(tick, until - Date.now());
    return () => clearTimeout(timer);
  }, [tapSeek]);
}

/** Whether prompts and subtitles make room for what stands at the bottom, also while it still fades out. */
export function useRaised(): boolean {
  const visible = usePlayerScreen(
    ({ controlsVisible, tapSeek }) => controlsVisible || tapSeek.phase === 'seeking',
  );
  const [room, setRoom] = useState(visible);
  if (visible && !room) setRoom(true);
  useEffect(() => {
    if (visible) return;
    const timer = setTimeout(() => setRoom(false), motion.duration.fast);
    return () => clearTimeout(timer);
  }, [visible]);
  return isTV ? visible : room;
}
