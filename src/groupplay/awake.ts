import { currentAppState, onAppState } from '@/platform/appState';
import { keepRunning } from '@/platform/notInFront';
import { playerState, usePlayerStore } from '@/playback/store';

/** A long break. Who forgets to leave a session must not find an empty battery in the morning. */
export const RESTS_FOR_MS = 30 * 60_000;

let giveUp: ReturnType<typeof setTimeout> | undefined;
let stops: (() => void)[] = [];

function look(): void {
  if (currentAppState() !== 'active' && !playerState().playing) {
    giveUp ??= setTimeout(() => keepRunning('together', false), RESTS_FOR_MS);
    return;
  }
  clearTimeout(giveUp);
  giveUp = undefined;
  keepRunning('together', true);
}

/** While a session runs, this device follows it behind a dark screen, too. */
export function stayAwake(on: boolean): void {
  for (const stop of stops) stop();
  clearTimeout(giveUp);
  giveUp = undefined;
  keepRunning('together', on);
  stops = on ? [onAppState(look), usePlayerStore.subscribe(look)] : [];
  if (on) look();
}
