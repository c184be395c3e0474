import type { ChapterInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { ticksToSeconds } from '@/api/ticks';

/** `start` in seconds from the beginning of the title. */
export type Chapter = { name: string; start: number };

export function chaptersOf(chapters: ChapterInfo[] | null | undefined, duration: number): Chapter[] {
  return (chapters ?? [])
    .map((chapter, i) => ({
      name: chapter.Name || `Chapter ${i + 1}`,
      start: ticksToSeconds(chapter.StartPositionTicks),
    }))
    .filter(({ start }) => start >= 0 && (duration <= 0 || start < duration))
    .sort((a, b) => a.start - b.start);
}

export const chapterAt = (chapters: Chapter[], position: number): Chapter | null =>
  chapters.findLast((chapter) => chapter.start <= position) ?? null;

/** The chapter starts as shares of the length, without those that the ends of a seek bar would hide. */
export const chapterMarks = (chapters: Chapter[], duration: number): number[] =>
  duration > 0
    ? chapters.map(({ start }) => start / duration).filter((share) => share > 0.005 && share < 0.995)
    : [];

const pad = (n: number) => String(n).padStart(2, '0');
const clock = (seconds: number) => {
  const s = Math.floor(seconds);
  return { h: Math.floor(s / 3600), m: Math.floor(s / 60) % 60, s: s % 60 };
};

/** 1:02:03, 2:03, 0:07; a negative time has a minus sign in front, also when it is below a second. */
export function formatTime(seconds: number): string {
  const { h, m, s } = clock(Math.abs(seconds));
  const text = h > 0 ? `${h}:${pad(m)}:${pad(s)}` : `${m}:${pad(s)}`;
  return seconds < 0 ? `\u2212${text}` : text;
}

const said = (n: number, unit: string) => `${n} ${unit}${n === 1 ? '' : 's'}`;

/** For screen readers. */
export function spokenTime(seconds: number): string {
  const { h, m, s } = clock(Math.max(0, seconds));
  return [h > 0 && said(h, 'hour'), m > 0 && said(m, 'minute'), said(s, 'second')].filter(Boolean).join(' ');
}
