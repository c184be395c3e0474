import type { LyricDto } from '@jellyfin/sdk/lib/generated-client/models';
import { ticksToSeconds } from '@/api/ticks';

/** A timed stretch of a line, such as a word: from and to are places in its text, times are in seconds. */
export type LyricCue = { from: number; to: number; start: number; end: number | null };
export type LyricLine = { text: string; start: number | null; cues?: LyricCue[] };
/** `synced`: every line has its time, and the lines stand in that order. */
export type Lyrics = { synced: boolean; lines: LyricLine[] };

const isTime = (ticks: unknown): ticks is number => Number.isFinite(ticks);

export function fromLyricDto(answer: LyricDto | null): Lyrics | null {
  return finished(
    (answer?.Lyrics ?? []).map(({ Text, Start, Cues }) => {
      const text = Text ?? '';
      const cues = (Cues ?? [])
        .filter((cue) => isTime(cue.Start))
        .map((cue) => ({
          from: Math.max(0, cue.Position ?? 0),
          to: Math.min(text.length, cue.EndPosition ?? text.length),
          start: ticksToSeconds(cue.Start),
          end: isTime(cue.End) && cue.End > (cue.Start ?? 0) ? ticksToSeconds(cue.End) : null,
        }))
        .filter(({ from, to }) => to > from)
        .sort((a, b) => a.from - b.from);
      return { text, start: isTime(Start) ? ticksToSeconds(Start) : null, cues };
    }),
  );
}

function trimmed({ text: raw, start, cues = [] }: LyricLine): LyricLine {
  const text = raw.trim();
  const shift = raw.length - raw.trimStart().length;
  const kept = cues
    .map((cue) => ({
      ...cue,
      from: Math.max(0, cue.from - shift),
      to: Math.min(text.length, cue.to - shift),
    }))
    .filter(({ from, to }) => to > from);
  return { text, start, ...(kept.length && { cues: kept }) };
}

function finished(raw: LyricLine[]): Lyrics | null {
  const all = raw.map(trimmed);
  const hasText = ({ text }: LyricLine) => text !== '';
  const lines = all.slice(Math.max(0, all.findIndex(hasText)), all.findLastIndex(hasText) + 1);
  if (!lines.length) return null;
  if (lines.every(({ start }) => start !== null))
    return { synced: true, lines: [...lines].sort((a, b) => (a.start ?? 0) - (b.start ?? 0)) };
  return { synced: false, lines: lines.map(({ text }) => ({ text, start: null })) };
}

const EARLY_S = 0.05;

/** The place of the line that is sung at `position`; -1 before the first one and without times. */
export function activeLine(lyrics: Lyrics | null, position: number): number {
  if (!lyrics?.synced) return -1;
  let [low, high] = [0, lyrics.lines.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if ((lyrics.lines[middle]?.start ?? 0) <= position + EARLY_S) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}
