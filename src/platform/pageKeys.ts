import { isTV } from './device';
import { setPageKeysHeld } from './tv';

// What opens above a page has the remote's keys from the press on, and not only once it can be seen.

/** After this long the page has its keys again, whether anything came or not (ms). */
export const HOLD_LIMIT_MS = 2000;

const holds = new Set<object>();

/** Keeps the arrows from moving the focus of the page. What lies above it has them as ever. Returns what ends it. */
export function holdPageKeys(): () => void {
  if (!isTV) return () => {};
  const hold = {};
  const release = () => {
    clearTimeout(limit);
    if (holds.delete(hold) && holds.size === 0) setPageKeysHeld(false);
  };
  const limit = setTimeout(release, HOLD_LIMIT_MS);
  if (holds.add(hold).size === 1) setPageKeysHeld(true);
  return release;
}

export const arePageKeysHeld = (): boolean => holds.size > 0;
