import type { Orientation } from './screen';

let wanted = false;
let lock: WakeLockSentinel | undefined;

async function apply() {
  if (!wanted) {
    await lock?.release();
    lock = undefined;
  } else if (document.visibilityState === 'visible' && (!lock || lock.released)) {
    lock = await navigator.wakeLock?.request('screen');
    if (!wanted) await apply();
  }
}
const tryApply = () => void apply().catch(() => {});

// The browser takes the lock back whenever the page is hidden.
document.addEventListener('visibilitychange', tryApply);

export function keepScreenOn(on: boolean): void {
  wanted = on;
  tryApply();
}

export function lockOrientation(_to: Orientation): void {}
