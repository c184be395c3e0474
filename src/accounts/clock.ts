// When something happened, as the servers count: they judge by their own clocks what came last. A device's clock may be
// an hour off, and that of many a TV starts in 1970.

/** Servers tell their time in whole seconds, and not always the newest. */
const BLUR_MS = 2000;

let latest = 0;
/** By so much the device's clock is ahead. */
let ahead = 0;

/** `date`: the header of an answer. */
export function hearTime(date: unknown): void {
  const heard = Date.parse(String(date)) + BLUR_MS;
  if (Number.isNaN(heard)) return;
  latest = Math.max(latest, heard);
  ahead = Math.max(0, Date.now() - heard);
}

/** For what is kept from an earlier run, when a server may have told the time. */
export function notBefore(time: number): void {
  if (time > latest) latest = time;
}

/** In milliseconds since 1970: later than all that a server told before, and than each earlier call. */
export function timeNow(): number {
  latest = Math.max(latest + 1, Date.now() - ahead);
  return latest;
}
