import { currentAppState, onAppState } from '@/platform/appState';
import { keepRunning } from '@/platform/notInFront';
import { playerState, usePlayerStore } from '@/playback/store';

/** A long break. Who forgets to leave a session must not find an empty battery in the morning. */
export const RESTS_FOR_MS = 30 * 60_000;

let giveUp: ReturnType<typeof setTimeout> | undefined;
let stops: (() => void)[] = [];
let sayGoodNight = async () => {};

async function sleep(): Promise<void> {
  await sayGoodNight();
  if (giveUp) keepRunning('together', false);
}

function look(): void {
  if (currentAppState() !== 'active' && !playerState().playing) {
    giveUp ??= setTimeout(sleep, RESTS_FOR_MS);
    return;
  }
  clearTimeout(giveUp);
  giveUp = undefined;
  keepRunning('together', true);
}

/** While a session runs, this device follows it behind a dark screen, too. `goodNight`: what to say before it no longer does. */
export function stayAwake(on: boolean, goodNight = async () => {}): void {
  sayGoodNight = goodNight;
  for (const stop of stops) stop();
  clearTimeout(giveUp);
  giveUp = undefined;
  keepRunning('together', on);
  stops = on ? [onAppState(look), usePlayerStore.subscribe(look)] : [];
  if (on) look();
}
