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
