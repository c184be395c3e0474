import { keepRunning } from '@/platform/notInFront';
import { type PlayerKind, usePlayerStore } from './store';

/** After more than this nobody waits any more for what broke off: it must not start in the night. */
export const GOES_ON_WITHIN_MS = 120_000;

/** Also behind other apps a session has to report, load, go on to what comes next, and recover from a lost line. */
export function keepGoing(kind: PlayerKind): void {
  const reason = kind === 'audio' ? 'music' : kind;
  let giveUp: ReturnType<typeof setTimeout> | undefined;
  usePlayerStore.subscribe(({ owner, playing, status }) => {
    if (owner === kind && status === 'error') {
      giveUp ??= setTimeout(() => keepRunning(reason, false), GOES_ON_WITHIN_MS);
      return;
    }
    clearTimeout(giveUp);
    giveUp = undefined;
    keepRunning(reason, owner === kind && (playing || status === 'loading' || status === 'buffering'));
  });
}
