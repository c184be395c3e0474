/**
 * Turns times in milliseconds into short texts: a clock time, a range, and what is left of a
 * programme.
 */
const MINUTE = 60_000;
const two = (n: number) => String(n).padStart(2, '0');

/** Of that moment where the device is, such as "09:05". */
export function clock(time: number): string {
  const date = new Date(time);
  return `${two(date.getHours())}:${two(date.getMinutes())}`;
}

export const timeRange = (start: number, stop: number): string => `${clock(start)}–${clock(stop)}`;

export function timeLeft(stop: number, now: number): string {
  // Rounds up: 90.5 minutes count as 91 and give "1 h 31 min left". A stop already past gives
  // "Ending".
  const minutes = Math.ceil((stop - now) / MINUTE);
  if (minutes <= 1) return 'Ending';
  if (minutes < 60) return `${minutes} min left`;
  const rest = minutes % 60;
  return rest ? `${Math.floor(minutes / 60)} h ${rest} min left` : `${minutes / 60} h left`;
}
