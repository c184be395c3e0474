// `now` is by the server's clock, which wrote the times: that of a TV may be years off.

const MINUTE = 60;
const MINUTES_IN_HOUR = 60;
const HOURS_IN_DAY = 24;
const DAYS_IN_MONTH = 30;

type Time = string | null | undefined;

/** In ms; null when it can't be read, or is the year 1, which stands for never. */
export function timeOf(text: Time): number | null {
  const time = Date.parse(text ?? '');
  return time > 0 ? time : null;
}

const days = (count: number) => `${count} ${count === 1 ? 'day' : 'days'}`;

export function formatSince(text: Time, now: number): string | null {
  const time = timeOf(text);
  if (time === null) return null;
  const seconds = Math.max(0, Math.round((now - time) / 1000));
  if (seconds < MINUTE) return 'just now';
  const minutes = Math.floor(seconds / MINUTE);
  if (minutes < MINUTES_IN_HOUR) return `${minutes} min ago`;
  const hours = Math.floor(minutes / MINUTES_IN_HOUR);
  if (hours < HOURS_IN_DAY) return `${hours} h ago`;
  const all = Math.floor(hours / HOURS_IN_DAY);
  return all < DAYS_IN_MONTH ? `${days(all)} ago` : new Date(time).toLocaleDateString();
}

export function formatUntil(date: Date | null, now: number): string | null {
  if (!date) return null;
  const seconds = Math.round((date.getTime() - now) / 1000);
  if (seconds <= MINUTE) return 'In less than a minute';
  const minutes = Math.round(seconds / MINUTE);
  if (minutes < MINUTES_IN_HOUR) return `In ${minutes} min`;
  const hours = Math.round(minutes / MINUTES_IN_HOUR);
  return hours < HOURS_IN_DAY ? `In ${hours} h` : `In ${days(Math.round(hours / HOURS_IN_DAY))}`;
}

export function formatDiskSize(bytes: number | null | undefined): string {
  const size = Math.max(0, bytes ?? 0);
  if (size >= 1e12) return `${(size / 1e12).toFixed(size < 1e13 ? 1 : 0)} TB`;
  if (size >= 1e9) return `${Math.round(size / 1e9)} GB`;
  if (size >= 1e6) return `${Math.round(size / 1e6)} MB`;
  return `${Math.round(size / 1e3)} KB`;
}

/** In bits a second. */
export function formatBitrate(bits: number | null | undefined): string | null {
  if (!bits || bits < 0) return null;
  if (bits < 1e6) return `${Math.round(bits / 1e3)} kbps`;
  const mbps = bits / 1e6;
  return `${mbps >= 100 ? Math.round(mbps) : Number(mbps.toFixed(1))} Mbps`;
}
