import { playerState } from '@/playback/store';
import { HOLD_MAX_MS, type Hold, holdDirection, holdSpeed, holdTarget } from '@/settings/hold';
import { usePlaybackSettings } from '@/settings/playback';
import type { TvKeyName } from '@/tvfocus/keys';
import { NO_RUN, nextRun, SCRUB_COMMIT_MS, scrubTarget } from './remoteRules';
import { screenState, seekTo, sendTapSeek, setScreenState, setScrubbing, wakeControls } from './screenState';

// The remote moves the thumb of the seek bar, press by press or with a held key. The title follows once it rests.

const HOLD_EVERY_MS = 150;

let run = NO_RUN;
let resting: ReturnType<typeof setTimeout> | undefined;
let hold: (Hold & { timer: ReturnType<typeof setInterval> }) | null = null;

const thumb = () => screenState().tvTarget ?? playerState().position;

/** Lets go of the thumb, which falls back to the position. */
export function endScrub(): void {
  clearTimeout(resting);
  clearInterval(hold?.timer);
  hold = null;
  run = NO_RUN;
  setScreenState({ tvTarget: null, scrubbing: false, holdFeedback: null });
}

export function commitScrub(): void {
  const { tvTarget } = screenState();
  endScrub();
  if (tvTarget === null) wakeControls();
  else seekTo(tvTarget);
}

export function scrubBy(dir: -1 | 1): void {
  const next = nextRun(run, dir, Date.now());
  run = next.run;
  if (!next.apply) return;
  setScreenState({ tvTarget: scrubTarget(thumb(), run, playerState().duration) });
  setScrubbing(true);
  clearTimeout(resting);
  resting = setTimeout(commitScrub, SCRUB_COMMIT_MS);
}

/** Is the thumb free for left and right, or do they move the focus from button to button? */
export const sidesMoveThumb = (): boolean => screenState().barFocused || screenState().focusedButtons === 0;

export function startHold(key: TvKeyName): void {
  const dir = holdDirection(key);
  if (dir === null) return;
  const isSide = key === 'left' || key === 'right';
  const { controlsVisible } = screenState();
  if (isSide && controlsVisible && !sidesMoveThumb()) return;
  clearInterval(hold?.timer);
  clearTimeout(resting);
  sendTapSeek({ type: 'end' });
  if (!controlsVisible) setScreenState({ focusBarOnWake: true });
  hold = { dir, from: thumb(), start: Date.now(), timer: setInterval(moveHold, HOLD_EVERY_MS) };
  setScrubbing(true);
  moveHold();
}

function moveHold(): void {
  if (!hold) return;
  const now = Date.now();
  const held = now - hold.start;
  if (held > HOLD_MAX_MS) {
    commitScrub();
    return;
  }
  const top = usePlaybackSettings.getState().holdSeekTop;
  const { dir } = hold;
  const speed = holdSpeed(held, top);
  const { holdFeedback: shown } = screenState();
  setScreenState({
    tvTarget: holdTarget(hold, now, top, playerState().duration),
    holdFeedback: shown?.speed === speed && shown.dir === dir ? shown : { dir, speed },
  });
}

export function endHold(): void {
  if (hold) commitScrub();
}
