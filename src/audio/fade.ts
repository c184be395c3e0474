import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';

// When songs are faded into each other, and how loud each is meanwhile. All times in seconds.

export const fadeLabel = (seconds: number): string => (seconds > 0 ? `${seconds} s` : 'Off');

/** No fade takes more than a quarter of a song. */
export function fadeLength(seconds: number, duration: number): number {
  if (seconds <= 0) return 0;
  return duration > 0 ? Math.min(seconds, duration / 4) : seconds;
}

type Song = BaseItemDto | null | undefined;

/** Whether `b` follows `a` on the same album, where the music often goes on. */
export function continuousAlbum(a: BaseItemDto, b: BaseItemDto): boolean {
  if (!a.AlbumId || a.AlbumId !== b.AlbumId) return false;
  if (typeof a.IndexNumber !== 'number' || typeof b.IndexNumber !== 'number') return false;
  const discs = (b.ParentIndexNumber ?? 1) - (a.ParentIndexNumber ?? 1);
  return discs === 0 ? b.IndexNumber === a.IndexNumber + 1 : discs === 1 && b.IndexNumber === 1;
}

export type FadeRules = { seconds: number; longForm: boolean; repeatOne: boolean; together: boolean };

export function fadeBetween(
  a: Song,
  b: Song,
  { seconds, longForm, repeatOne, together }: FadeRules,
): boolean {
  if (seconds <= 0 || longForm || repeatOne || together || !a || !b) return false;
  return !continuousAlbum(a, b);
}

export function overlapDue(position: number, duration: number, seconds: number): boolean {
  const length = fadeLength(seconds, duration);
  return length > 0 && duration > 0 && position >= 0 && duration - position <= length;
}

const share = (value: number) => Math.min(1, Math.max(0, value));
const QUARTER = Math.PI / 2;

/** Equal power: together both songs are as loud as one. */
export function overlapGains(progress: number): { out: number; into: number } {
  const angle = share(progress) * QUARTER;
  return { out: Math.cos(angle), into: Math.sin(angle) };
}

/** A song that fades by itself, without another one below it. */
export type FadePoint = {
  position: number;
  duration: number;
  seconds: number;
  fadeIn: boolean;
  fadeOut: boolean;
};

export function fadeGain({ position, duration, seconds, fadeIn, fadeOut }: FadePoint): number {
  const length = fadeLength(seconds, duration);
  if (length <= 0) return 1;
  const coming = fadeIn ? share(position / length) : 1;
  const going = fadeOut && duration > 0 ? share((duration - position) / length) : 1;
  const gain = Math.min(coming, going);
  return gain >= 1 ? 1 : Math.sin(gain * QUARTER);
}

/** Whether the volume moves, or is about to within a second. */
export function inFadeWindow(point: FadePoint): boolean {
  const { position, duration, seconds, fadeOut } = point;
  return (
    fadeGain(point) < 1 ||
    (fadeOut && duration > 0 && duration - position <= fadeLength(seconds, duration) + 1)
  );
}
