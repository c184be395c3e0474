/*
 * Turns a key of a hardware keyboard into an action of the player. Any key wakes the controls
 * first, even one without an action. Playback goes straight to the video session, while the
 * vertical keys pass through `step`, which picks between channel and volume.
 */
import type { HardwareKey } from '@/platform/keyInput';
import { playerState } from '@/playback/store';
import { stepAppVolume, toggleAppMute } from '@/playback/volume';
import { usePlaybackSettings } from '@/settings/playback';
import { features } from '@/theme/flags';
import { videoSession } from '@/video/session';
import { closePlayer } from './leaving';
import { zapNow } from './live';
import { screenState, setFit, toggleCaptions, wakeControls } from './screenState';

/** Seconds that an arrow with Shift covers. */
const LONG_SKIP = 30;

/** Changes the channel; of other titles the volume, where the app has its own. */
function step(direction: 1 | -1, isArrow: boolean): void {
  // With a live title arrows and page keys both change the channel. Otherwise the page keys do
  // nothing.
  if (playerState().now?.live) zapNow(direction);
  else if (isArrow && features.inAppVolume) stepAppVolume(direction);
}

/** A keyboard at a phone, a tablet or in the browser. */
export function hearKeyboard({ key, shift }: HardwareKey): void {
  wakeControls();
  const session = videoSession();
  // Read at each key, so a changed setting counts from the next press.
  const { skipBackSeconds, skipForwardSeconds } = usePlaybackSettings.getState();
  switch (key) {
    case ' ':
    case 'k':
      session.togglePlay();
      return;
    case 'ArrowUp':
    case 'PageUp':
      step(1, key === 'ArrowUp');
      return;
    case 'ArrowDown':
    case 'PageDown':
      step(-1, key === 'ArrowDown');
      return;
    case 'ArrowLeft':
    case 'j':
      // Negative goes back: -30 with Shift, else the user's own step.
      session.skip(shift ? -LONG_SKIP : -skipBackSeconds);
      return;
    case 'ArrowRight':
    case 'l':
      session.skip(shift ? LONG_SKIP : skipForwardSeconds);
      return;
    case 'f':
      setFit(screenState().fit === 'contain' ? 'cover' : 'contain');
      return;
    case 'm':
      // Mutes at the same place where the volume is set: in the app if it has its own, else in the
      // session.
      if (features.inAppVolume) toggleAppMute();
      else session.toggleMuted();
      return;
    case 'c':
      toggleCaptions();
      return;
    case 'Escape':
      closePlayer();
  }
}
