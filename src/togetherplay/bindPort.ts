import type { AudioControls } from '@/audio/controls';
import { currentEntry } from '@/audio/queue';
import { audioState } from '@/audio/store';
import { type PlayerState, playerState, usePlayerStore } from '@/playback/store';
import { realTimers, type TimerHandle, type Timers } from '@/together/timers';
import type { bringVideoSession } from '@/video/onDemand';
import type { PlayerPort } from './playerPort';

/** A player that loads for less than this makes nobody wait. */
const BUFFERS_AFTER_MS = 400;
/** A start or pause that the group didn't ask for counts when it stands for so long. */
const OUTSIDE_CONFIRM = 250;

export type VideoControls = Pick<Awaited<ReturnType<typeof bringVideoSession>>, 'direct'>;

/** Somebody else started or paused the player. */
export type OutsideStep = { action: 'play' | 'pause' };
type OnOutside = ((step: OutsideStep) => void) | null;
type Options = {
  timers?: Timers;
  /** The end of a title counts as a pause. */
  endPauses?: boolean;
  /** While the player has given up on a title, it counts as loading: everyone waits for another try. */
  errorHolds?: boolean;
};
type Direct = Pick<PlayerPort, 'play' | 'pause' | 'seek' | 'setRate' | 'position' | 'track'>;

export function bindAudioPort(
  { direct }: Pick<AudioControls, 'direct'>,
  onOutside: OnOutside,
  options?: Options,
) {
  const { play, pause, seek, rate } = direct;
  const position = () => direct.position;
  // Behind the end nothing is loaded, but the queue still stands at its last song.
  const track = () => direct.track ?? currentEntry(audioState().queue)?.key ?? null;
  return bindPort('audio', { play, pause, seek, setRate: rate, position, track }, onOutside, options);
}

export function bindVideoPort(
  { direct }: VideoControls,
  onOutside: OnOutside,
  options?: Options,
): PlayerPort {
  const { play, pause, seek, rate, position } = direct;
  return bindPort('video', { play, pause, seek, setRate: rate, position }, onOutside, options);
}

function bindPort(
  kind: 'audio' | 'video',
  player: Direct,
  onOutside: OnOutside,
  { timers = realTimers, endPauses = false, errorHolds = false }: Options = {},
): PlayerPort {
  const isLoading = ({ status }: PlayerState) =>
    status === 'loading' || status === 'buffering' || (errorHolds && status === 'error');
  const listeners = new Set<(buffering: boolean) => void>();
  /** Whether the player should be playing. What the port does itself is never told. */
  let playing = playerState().playing;
  let buffering = isLoading(playerState());
  let risesSoon: TimerHandle | undefined;
  let confirmsSoon: TimerHandle | undefined;

  const forget = () => {
    timers.clearTimeout(confirmsSoon);
    confirmsSoon = undefined;
  };
  const setBuffering = (next: boolean) => {
    if (next === buffering) return;
    buffering = next;
    for (const listener of [...listeners]) listener(next);
  };

  const followStatus = (state: PlayerState) => {
    if (!isLoading(state)) {
      timers.clearTimeout(risesSoon);
      risesSoon = undefined;
      setBuffering(false);
    } else
      risesSoon ??= timers.setTimeout(() => {
        risesSoon = undefined;
        setBuffering(isLoading(playerState()));
      }, BUFFERS_AFTER_MS);
  };

  const confirm = () => {
    confirmsSoon = undefined;
    const state = playerState();
    const isOurs = kind === 'audio' ? state.now?.kind === 'audio' : state.now !== null;
    const isOver = state.status === 'ended' || state.status === 'error';
    if (state.playing === playing || isLoading(state) || isOver || !isOurs) return;
    playing = state.playing;
    onOutside?.({ action: playing ? 'play' : 'pause' });
  };

  const unsubscribe = usePlayerStore.subscribe((state, before) => {
    const isVideo = kind === 'video';
    if (isVideo && before.status === 'loading' && !isLoading(state)) {
      playing = state.playing;
      forget();
    }
    if (state.status !== before.status) followStatus(state);
    if ((isVideo || endPauses) && state.status === 'ended' && before.status !== 'ended' && playing) {
      playing = false;
      if (endPauses) onOutside?.({ action: 'pause' });
    } else if (state.playing !== playing && (state.playing !== before.playing || isLoading(before)))
      // What came while the player loaded is looked at again afterwards.
      confirmsSoon ??= timers.setTimeout(confirm, OUTSIDE_CONFIRM);
  });

  return {
    ...player,
    isPlaying: () => playing,
    resync() {
      playing = playerState().playing;
    },
    isBuffering: () => buffering,
    play() {
      playing = true;
      player.play();
    },
    pause() {
      playing = false;
      player.pause();
    },
    onBuffering(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    dispose() {
      unsubscribe();
      forget();
      timers.clearTimeout(risesSoon);
      listeners.clear();
    },
  };
}
