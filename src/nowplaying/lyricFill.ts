import type { LyricLine } from '@/audio/lyrics';
import { hasArabic } from '@/theme/text';

// When each word of a sung line lights up. All times are seconds of the song.

export type TimedWord = { text: string; start: number; end: number };

const SECONDS_PER_LETTER = 0.15;
/** The shortest time for a line, unless the next one begins sooner. */
const MIN_LINE_FILL = 1.2;
/** For a last word of which nobody knows when it ends. */
const MIN_CUE_FILL = 0.3;

type Lines = readonly LyricLine[];

/** When another line begins; lines that begin with this one don't count. */
function nextStart(lines: Lines, index: number): number {
  const start = lines[index]?.start ?? 0;
  const next = lines.find((line, at) => at > index && line.start !== null && line.start > start);
  return next?.start ?? Number.POSITIVE_INFINITY;
}

function lineFillEnd(lines: Lines, index: number): number {
  const line = lines[index];
  if (!line) return 0;
  const start = line.start ?? 0;
  const letters = line.text.replace(/\s+/g, '').length;
  return (
    start + Math.min(nextStart(lines, index) - start, Math.max(MIN_LINE_FILL, letters * SECONDS_PER_LETTER))
  );
}

export function fillWords(lines: Lines, index: number): TimedWord[] {
  const line = lines[index];
  if (!line || line.start === null) return [];
  const { start, text, cues = [] } = line;
  const words = [...text.matchAll(/\S+/g)].map((word) => ({ text: word[0], from: word.index }));
  const end = lineFillEnd(lines, index);
  if (!words.length) return [{ text: '♪', start, end }];
  return cues.length ? cuedWords(line, start, words, nextStart(lines, index)) : sharedOut(words, start, end);
}

type Word = { text: string; from: number };

/** Without times of their own, words share the line's by their letters. */
function sharedOut(words: Word[], start: number, end: number): TimedWord[] {
  const letters = words.reduce((sum, { text }) => sum + text.length, 0);
  let sung = 0;
  return words.map(({ text }) => {
    const from = start + (sung / letters) * (end - start);
    sung += text.length;
    return { text, start: from, end: start + (sung / letters) * (end - start) };
  });
}

function cuedWords({ cues = [] }: LyricLine, lineStart: number, words: Word[], next: number): TimedWord[] {
  const endOf = ({ from, to, start, end }: (typeof cues)[number]) => {
    const guessed = start + Math.max(MIN_CUE_FILL, (to - from) * SECONDS_PER_LETTER);
    return end ?? cues.find((cue) => cue.start > start)?.start ?? Math.max(start, Math.min(next, guessed));
  };
  let sungUntil = lineStart;
  return words.map(({ text, from }) => {
    const own = cues.filter((cue) => cue.from < from + text.length && cue.to > from);
    if (!own.length) return { text, start: sungUntil, end: sungUntil };
    const start = Math.min(...own.map((cue) => cue.start));
    sungUntil = Math.max(start, ...own.map(endOf));
    return { text, start, end: sungUntil };
  });
}

/** How much of a word is lit at a time, from 0 to 1. */
export function wordProgress(start: number, end: number, time: number): number {
  'worklet';
  if (time >= end) return 1;
  return time <= start ? 0 : (time - start) / (end - start);
}

export const fillDirection = (text: string): 'rtl' | 'ltr' => (hasArabic(text) ? 'rtl' : 'ltr');
