// A device's clock may be an hour behind, and that of many a TV starts in 1970. What the user does must still come after
// what a server said before.

/** Servers tell their time in whole seconds, and not always the newest. */
const BLUR_MS = 2000;

let latest = 0;

/** `date`: the header of an answer. */
export function hearTime(date: unknown): void {
  const heard = Date.parse(String(date));
  if (heard > Date.now()) latest = Math.max(latest, heard + BLUR_MS);
}

/** In milliseconds since 1970. Each call gives a later time than the one before. */
export function timeNow(): number {
  latest = Math.max(latest + 1, Date.now());
  return latest;
}
