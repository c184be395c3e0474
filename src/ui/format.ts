import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { lengthOfAll, placeInAll } from '@/api/filmPlaces';
import { ticksToSeconds } from '@/api/ticks';

/** What there is of these texts, in one line: "2019 · 1 h 30 min". */
export const joined = (...texts: (string | number | null | undefined | false)[]): string =>
  texts.filter(Boolean).join(' · ');

type Ticks = number | null | undefined;

/** "1 song", "2 songs" */
export const counted = (count: number, one: string, many = `${one}s`): string =>
  `${count} ${count === 1 ? one : many}`;

const pad = (n: number) => String(n).padStart(2, '0');
const clock = (seconds: number) => {
  const s = Math.floor(seconds);
  return { h: Math.floor(s / 3600), m: Math.floor(s / 60) % 60, s: s % 60 };
};

/** "1 h 30 min"; seconds only under a minute. */
function durationText(seconds: number): string | null {
  const whole = Math.round(seconds);
  if (!(whole > 0)) return null;
  const { h, m, s } = clock(whole);
  if (h > 0) return m > 0 ? `${h} h ${m} min` : `${h} h`;
  return m > 0 ? `${m} min` : `${s} s`;
}

/** 1:02:03, 2:03, 0:07; a negative time has a minus sign in front, also when it is below a second. */
export function formatTime(seconds: number): string {
  const { h, m, s } = clock(Math.abs(seconds));
  const text = h > 0 ? `${h}:${pad(m)}:${pad(s)}` : `${m}:${pad(s)}`;
  return seconds < 0 ? `\u2212${text}` : text;
}

/** For screen readers. */
export function spokenTime(seconds: number): string {
  const { h, m, s } = clock(Math.max(0, seconds));
  return [h > 0 && counted(h, 'hour'), m > 0 && counted(m, 'minute'), counted(s, 'second')]
    .filter(Boolean)
    .join(' ');
}

function clockText(seconds: number): string | null {
  const s = Math.round(seconds);
  return s > 0 ? formatTime(s) : null;
}

export function formatDuration(ticks: Ticks): string | null {
  return durationText(ticksToSeconds(ticks));
}

export function formatClock(ticks: Ticks): string | null {
  return clockText(ticksToSeconds(ticks));
}

export function formatClockSeconds(seconds: number | null | undefined): string | null {
  return Number.isFinite(seconds) ? clockText(seconds as number) : null;
}

export function lengthLabel(seconds: number | null | undefined): string | null {
  const text = Number.isFinite(seconds) ? durationText(seconds as number) : null;
  return text && `${text} long`;
}

export function remainingLabel(item: BaseItemDto): string | null {
  const position = placeInAll(item);
  const length = lengthOfAll(item);
  if (!position || !length || position >= length) return null;
  const text = formatDuration(length - position);
  return text && `${text} left`;
}

export function episodeLabel(item: BaseItemDto): string | null {
  const { ParentIndexNumber: season, IndexNumber: episode, IndexNumberEnd: last } = item;
  const isDouble = episode != null && !!last && last > episode;
  const parts = [
    season != null && `S${season}`,
    episode != null && `E${episode}${isDouble ? `–${last}` : ''}`,
  ].filter(Boolean);
  return parts.length > 0 ? parts.join(' · ') : null;
}

/** The watched share for progress bars, null when not begun or finished. */
export function playedFraction(item: BaseItemDto): number | null {
  const percentage = item.UserData?.PlayedPercentage;
  if (percentage && percentage > 0 && percentage < 100) return percentage / 100;
  const position = item.UserData?.PlaybackPositionTicks ?? 0;
  const length = item.RunTimeTicks ?? 0;
  return position > 0 && length > 0 && position < length ? position / length : null;
}

function seriesYears(item: BaseItemDto): string | null {
  const from = item.ProductionYear;
  if (!from) return null;
  if (item.Status === 'Continuing') return `${from} –`;
  const until = item.EndDate ? new Date(item.EndDate).getFullYear() : from;
  return until && until !== from ? `${from} – ${until}` : String(from);
}

/** The second line of an item's tile. */
export function subtitleFor(item: BaseItemDto): string | null {
  switch (item.Type) {
    case 'Episode':
      return joined(item.SeriesName, episodeLabel(item)) || null;
    case 'Audio':
    case 'MusicAlbum':
      return item.AlbumArtist ?? item.Artists?.[0] ?? null;
    case 'AudioBook':
      // "Part 3" says nothing without its book.
      return (item.Album !== item.Name && item.Album) || item.AlbumArtist || null;
    case 'Season':
      return item.SeriesName ?? null;
    case 'Series':
      return seriesYears(item);
    default:
      return item.ProductionYear ? String(item.ProductionYear) : null;
  }
}

/** Decimal sizes: 1 KB is 1000 bytes. */
export function formatBytes(bytes: number | null | undefined): string {
  const n = Math.max(0, bytes || 0);
  if (n < 1e3) return `${Math.round(n)} B`;
  if (n < 1e6) return `${Math.round(n / 1e3)} KB`;
  if (n < 1e9) return `${n < 1e7 ? (n / 1e6).toFixed(1) : Math.round(n / 1e6)} MB`;
  return `${(n / 1e9).toFixed(n < 1e11 ? 1 : 0)} GB`;
}

export function formatSpeed(bytesPerSecond: number | null | undefined): string {
  return `${formatBytes(bytesPerSecond)}/s`;
}

export function formatEta(seconds: number | null | undefined): string | null {
  if (seconds == null || !Number.isFinite(seconds)) return null;
  if (seconds < 45) return 'a few seconds left';
  const all = Math.round(seconds / 60);
  const hours = Math.floor(all / 60);
  const minutes = all % 60;
  if (hours === 0) return `${minutes} min left`;
  return minutes > 0 ? `${hours} h ${minutes} min left` : `${hours} h left`;
}
