import { decodeEntities } from '@/basics/entities';
import type { Cue } from '@/playback/store';

// Neither runs on to where another one begins: a cue of nothing but beginnings would take quadratic time.
const STYLE = /\{\\[^{}]*\}/g;
/** With a name or a time in it; in "1 < 2 > 0" there is none. */
const TAG = /<(\/|[a-z]|\d+:)[^<>]*>/gi;

/** The plain text of a cue; nothing for one that draws a shape, whose text is made of numbers. */
export function cleanCueText(text: string): string {
  const styles = text.match(STYLE) ?? [];
  if (styles.some((style) => /\\p[1-9]/.test(style))) return '';
  return decodeEntities(text.replace(STYLE, '').replace(TAG, '')).trim();
}

function timestamp(text: string): number | null {
  const parts = /^(?:(\d+):)?(\d{1,2}):(\d{2})[.,](\d{1,3})$/.exec(text.trim());
  if (!parts) return null;
  const [, h = '0', m = '', s = '', fraction = ''] = parts;
  return Number(h) * 3600 + Number(m) * 60 + Number(s) + Number(fraction.padEnd(3, '0')) / 1000;
}

/** Reads WebVTT and, as it asks for little, SubRip too. */
export function parseVtt(file: string): Cue[] {
  const lines = file.replace(/^\uFEFF/, '').split(/\r\n?|\n/);
  const cues: Cue[] = [];
  for (let i = 0; i < lines.length; i++) {
    const [from = '', to] = (lines[i] ?? '').split('-->');
    if (to === undefined) continue;
    const start = timestamp(from);
    const end = timestamp(to.trim().split(/\s/)[0] ?? '');
    const text: string[] = [];
    while (lines[i + 1]?.trim()) text.push(lines[++i] ?? '');
    const clean = cleanCueText(text.join('\n'));
    if (start !== null && end !== null && end > start && clean) cues.push({ start, end, text: clean });
  }
  return cues.sort((a, b) => a.start - b.start);
}

const MOST_AT_ONCE = 8;

/** How many cues have begun at a position. */
function begunAt(cues: Cue[], position: number): number {
  let begun = 0;
  for (let end = cues.length; begun < end; ) {
    const middle = (begun + end) >> 1;
    if ((cues[middle]?.start ?? Number.POSITIVE_INFINITY) <= position) begun = middle + 1;
    else end = middle;
  }
  return begun;
}

const running = (cues: Cue[], position: number, begun: number): Cue[] =>
  cues.slice(Math.max(0, begun - MOST_AT_ONCE), begun).filter((cue) => cue.end > position);

/** The texts that show at a position, the earliest first. */
export const cuesAt = (cues: Cue[], position: number): string[] =>
  running(cues, position, begunAt(cues, position)).map((cue) => cue.text);

/** When a cue next begins or ends; null after the last one. */
export function nextCueChange(cues: Cue[], position: number): number | null {
  const begun = begunAt(cues, position);
  const times = running(cues, position, begun).map((cue) => cue.end);
  const next = cues[begun];
  if (next) times.push(next.start);
  return times.length ? Math.min(...times) : null;
}
