// When something happened, as the servers count: they judge by their own clocks what came last. A device's clock may be
// an hour off, and that of many a TV starts in 1970.

/** Servers tell their time in whole seconds, and not always the newest. */
const BLUR_MS = 2000;

/** `ahead`: by so much the device's clock is ahead of the server's, or behind, once that has told its own. */
type Clock = { latest: number; ahead?: number };

/** By server. One whose clock is hours ahead must not date what others are told. */
const clocks = new Map<string, Clock>();
/** As the last one told that was asked, for those that have said nothing yet. */
let usuallyAhead = 0;

function clockOf(serverId: string): Clock {
  const clock = clocks.get(serverId) ?? { latest: 0 };
  clocks.set(serverId, clock);
  return clock;
}

/** `date`: the header of an answer. */
export function hearTime(date: unknown, serverId: string | null = null): void {
  const heard = Date.parse(String(date)) + BLUR_MS;
  if (Number.isNaN(heard)) return;
  usuallyAhead = Date.now() - heard;
  if (serverId === null) return;
  const clock = clockOf(serverId);
  clock.latest = Math.max(clock.latest, heard);
  clock.ahead = usuallyAhead;
}

/** For what is kept from an earlier run, when a server may have told the time. */
export function notBefore(time: number, serverId: string): void {
  const clock = clockOf(serverId);
  if (time > clock.latest) clock.latest = time;
}

const aheadOf = (serverId: string) => clockOf(serverId).ahead ?? usuallyAhead;

/** In milliseconds since 1970: later than all that the server told before, and than each earlier call for it. */
export function timeNow(serverId = ''): number {
  const clock = clockOf(serverId);
  clock.latest = Math.max(clock.latest + 1, Date.now() - Math.max(0, aheadOf(serverId)));
  return clock.latest;
}

/** For what ends or grows old: the server's own time, as far as it has told it. */
export const serverTime = (serverId = ''): number => Date.now() - aheadOf(serverId);
