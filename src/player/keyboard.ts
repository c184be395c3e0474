import type { HardwareKey } from '@/platform/keyInput';
import { stepAppVolume, toggleAppMute } from '@/playback/volume';
import { usePlaybackSettings } from '@/settings/playback';
import { features } from '@/theme/flags';
import { videoSession } from '@/video/session';
import { closePlayer } from './leaving';
import { screenState, setFit, toggleCaptions, wakeControls } from './screenState';

/** Seconds that an arrow with Shift covers. */
const LONG_SKIP = 30;

const stepVolume = (direction: 1 | -1) => {
  if (features.inAppVolume) stepAppVolume(direction);
};

/** A keyboard at a phone, a tablet or in the browser. */
export function hearKeyboard({ key, shift }: HardwareKey): void {
  wakeControls();
  const session = videoSession();
  const { skipBackSeconds, skipForwardSeconds } = usePlaybackSettings.getState();
  switch (key) {
    case ' ':
    case 'k':
      session.togglePlay();
      return;
    case 'ArrowUp':
      stepVolume(1);
      return;
    case 'ArrowDown':
      stepVolume(-1);
      return;
    case 'ArrowLeft':
    case 'j':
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
