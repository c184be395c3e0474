/**
 * A server whose conversion breaks ends its answer as if that were all of the title: only its length tells. In seconds;
 * `least`: a title's own record may be wrong by less.
 */
export function isCutShort(seconds: number, length: number, least = 10): boolean {
  const missing = length - seconds;
  return missing > least && missing > 0.02 * length;
}
