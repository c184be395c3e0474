/*
 * Works out the position between two reports from the last known place, the time since and the
 * speed, and keeps at most one timer, set for the next change of a cue. A change in the store that
 * matters moves the place and sets the timer anew.
 */
import { type Cue, playerState, usePlayerStore } from '@/playback/store';
import { cuesAt, nextCueChange } from '@/video/webvtt';

const NO_LINES: string[] = [];
/** The player tells its position late, and by turns more or less so: that is no way back. */
const JITTER_S = 0.3;

const speedOf = ({ playing, status, rate }: ReturnType<typeof playerState>) =>
  playing && status === 'ready' ? rate : 0;

/** Tells which subtitles show, at the moment at which they change. Gives its end. */
export function followCues(show: (lines: string[]) => void): () => void {
  let place = { position: playerState().position, at: Date.now(), speed: speedOf(playerState()) };
  let timer: ReturnType<typeof setTimeout> | undefined;
  let shown = NO_LINES;

  const estimate = () => place.position + ((Date.now() - place.at) / 1000) * place.speed;

  function update(cues: Cue[] | null): void {
    clearTimeout(timer);
    const position = estimate();
    const lines = cues ? cuesAt(cues, position) : NO_LINES;
    // `show` hears of real changes only.
    if (lines.join('\0') !== shown.join('\0')) {
      shown = lines;
      show(lines);
    }
    const change = cues && place.speed > 0 ? nextCueChange(cues, position) : null;
    // A change at 9 seen from 5 at double speed is 2000 ms away.
    if (change !== null) timer = setTimeout(update, ((change - position) / place.speed) * 1000, cues);
  }

  update(playerState().cues);
  const unfollow = usePlayerStore.subscribe((state, before) => {
    const speed = speedOf(state);
    // Estimate 1.5 and report 1.44 give 0.06: ignored. A report ahead of the estimate, or 0.3 s or
    // more behind it, counts as a move.
    const ahead = estimate() - state.position;
    const moved = state.position !== before.position && !(ahead >= 0 && ahead < JITTER_S);
    if (!moved && speed === place.speed && state.cues === before.cues) return;
    // The estimate still uses the old speed here, up to this moment.
    place = { position: moved ? state.position : estimate(), at: Date.now(), speed };
    update(state.cues);
  });
  return () => {
    clearTimeout(timer);
    unfollow();
  };
}
