import { keepRunning } from '@/platform/notInFront';
import { usePlayerStore } from '@/playback/store';

/**
 * Also behind other apps the session has to report, load and go on to the next title. `patienceMs`: after a failure the
 * title may still go on by itself for so long.
 */
export function keepGoing(patienceMs: number): void {
  let giveUp: ReturnType<typeof setTimeout> | undefined;
  usePlayerStore.subscribe(({ owner, playing, status }) => {
    if (owner === 'video' && status === 'error') {
      giveUp ??= setTimeout(() => keepRunning('video', false), patienceMs);
      return;
    }
    clearTimeout(giveUp);
    giveUp = undefined;
    keepRunning('video', owner === 'video' && (playing || status === 'loading' || status === 'buffering'));
  });
}
