import { leaveSilentAddress } from '@/net/connection';
import { keepRunning } from '@/platform/notInFront';
import { type PlayerKind, usePlayerStore } from './store';

/** After more than this nobody waits any more for what broke off: it must not start in the night. */
export const GOES_ON_WITHIN_MS = 120_000;
/** A jump, too, lets a player wait for a moment. */
const STANDS_STILL_MS = 1000;

/** Also behind other apps a session has to report, load, go on to what comes next, and recover from a lost line. */
export function keepGoing(kind: PlayerKind): void {
  const reason = kind === 'audio' ? 'music' : kind;
  let giveUp: ReturnType<typeof setTimeout> | undefined;
  let doubt: ReturnType<typeof setTimeout> | undefined;
  usePlayerStore.subscribe(({ owner, playing, status }) => {
    const waits = owner === kind && (status === 'loading' || status === 'buffering');
    // A player says nothing for long of an address that fell silent, and neither do the reports.
    if (waits) doubt ??= setTimeout(() => void leaveSilentAddress(), STANDS_STILL_MS);
    else doubt = void clearTimeout(doubt);
    if (owner === kind && status === 'error') {
      giveUp ??= setTimeout(() => keepRunning(reason, false), GOES_ON_WITHIN_MS);
      return;
    }
    clearTimeout(giveUp);
    giveUp = undefined;
    keepRunning(reason, waits || (owner === kind && playing));
  });
}
