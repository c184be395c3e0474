import { createGate } from '@/net/gates';
import { type AudioPlayback, installPlayer } from '@/playback/players';
import { leavePlayer } from '@/playback/store';
import type { AudioControls } from './controls';
import { lastPlace } from './lastPlace';

const BRING_BACK_AFTER_MS = 500;
const PREFETCH_AFTER_MS = 4000;

const nothing = () => {};

let bring: () => Promise<AudioControls> = () => Promise.reject(new Error('No music player was installed.'));

/** The whole player, for what steers it from outside, such as a group. It comes if it isn't there yet. */
export const bringAudioSession = (): Promise<AudioControls> => bring();

/**
 * The first screen loads no music player. It comes soon after, or with the first song, and then takes this one's place.
 * `load`: fetches it, with all that is to come in the same piece.
 */
export function playOnDemand(load: () => Promise<AudioControls>): void {
  bring = load;
  const picks = createGate();
  const start = async (play: (session: AudioPlayback) => Promise<void>) => {
    const pick = picks.begin();
    const session = await load();
    if (picks.current(pick)) await play(session);
  };
  const stop = async () => {
    picks.cancel();
    leavePlayer('audio');
  };
  const onDemand: AudioPlayback = {
    play: (request) => start((session) => session.play(request)),
    playNext: (item) => start((session) => session.playNext(item)),
    addToQueue: (item) => start((session) => session.addToQueue(item)),
    instantMix: (item) => start((session) => session.instantMix(item)),
    restore() {
      const after = lastPlace() ? BRING_BACK_AFTER_MS : PREFETCH_AFTER_MS;
      setTimeout(() => load().then((session) => session.restore(), nothing), after);
    },
    stop,
    stopForVideo: stop,
    togglePlay: nothing,
    resume: nothing,
    pause: nothing,
    next: nothing,
    previous: nothing,
    skip: nothing,
    seekTo: nothing,
    setMuted: nothing,
    reportNow: nothing,
  };
  installPlayer('audio', () => onDemand);
}
