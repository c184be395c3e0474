import type { Orientation } from './screen';

let lock: Promise<WakeLockSentinel | undefined> | undefined;

export function keepScreenOn(on: boolean): void {
  const before = lock;
  lock = undefined;
  void before?.then((held) => held?.release());
  if (on) lock = navigator.wakeLock?.request('screen').catch(() => undefined);
}

export function lockOrientation(_to: Orientation): void {}
