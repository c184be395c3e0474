/*
 * Registers the fonts of its folder once, on import, then picks faces for titles and sets text on
 * a canvas. A caller takes a face from a seeded luck and hands it to setText, which tries several
 * line counts, draws the best one and returns the area it covered. Widths are measured at 100px
 * and scaled from there. Both setters leave their font and alignment on the context they are
 * given.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { GlobalFonts } from '@napi-rs/canvas';
import type { Chance } from '../seed/random';
import type { Draw } from './brush';

const FOLDER = join(import.meta.dirname, 'fonts');
for (const file of readdirSync(FOLDER))
  if (file.endsWith('.ttf')) GlobalFonts.registerFromPath(join(FOLDER, file), `sandbox ${file.slice(0, -4)}`);

/** How a title is set: its font, letter case, spacing by size, and the height of a line by size. */
export type Face = { font: string; upper?: boolean; spacing?: number; line?: number };

const FACES: Face[] = [
  { font: 'bebas-neue', upper: true, spacing: 0.04, line: 0.9 },
  { font: 'league-gothic', upper: true, spacing: 0.01, line: 0.96 },
  { font: 'cinzel', upper: true, spacing: 0.06, line: 1.12 },
  { font: 'cormorant-garamond', line: 0.92 },
  { font: 'archivo-black', upper: true, spacing: -0.02, line: 0.98 },
  { font: 'syne', line: 1.02 },
  { font: 'bodoni-moda', line: 1 },
  { font: 'fraunces', line: 1 },
  { font: 'unbounded', spacing: -0.02, line: 1.1 },
  { font: 'caveat', line: 0.78 },
  { font: 'instrument-serif', line: 0.94 },
];
export const SMALL: Face = { font: 'inter', spacing: 0.02, line: 1.3 };
export const MONO: Face = { font: 'space-mono', line: 1.3 };

export const faceFor = (text: string, luck: Chance): Face => {
  // The pick comes before the script tests, so luck moves on in the same way whatever the title
  // holds. Arabic wins when both scripts occur.
  const face = luck.pick(FACES);
  if (/\p{Script=Arabic}/u.test(text)) return { font: 'amiri', line: 1.25 };
  return /\p{Script=Hebrew}/u.test(text) ? { font: 'frank-ruhl-libre', line: 1.05 } : face;
};

/**
 * Spacing grows with the size, which keeps widths measured at 100px in proportion at any other
 * size. The name must carry the same prefix as at registration.
 */
const use = (draw: Draw, face: Face, size: number) => {
  draw.font = `${size}px "sandbox ${face.font}"`;
  draw.letterSpacing = `${(face.spacing ?? 0) * size}px`;
};

/** Words on a number of lines, as even as they go. */
const broken = (words: readonly string[], count: number, widthOf: (text: string) => number): string[] => {
  const total = widthOf(words.join(' '));
  const lines: string[] = [];
  let line = '';
  for (const word of words) {
    const longer = line ? `${line} ${word}` : word;
    const room = total / count;
    // Breaks where the overshoot would be larger than the shortfall. With room for 150 and a line
    // of 100, a word that makes it 180 stays (30 over against 50 short), while one that makes it
    // 220 starts a new line. The last line takes whatever is left.
    if (line && lines.length < count - 1 && widthOf(longer) - room > room - widthOf(line)) {
      lines.push(line);
      line = word;
    } else line = longer;
  }
  return [...lines, line];
};

export type Box = {
  x: number;
  y: number;
  width: number;
  height: number;
  align?: 'left' | 'center' | 'right';
  foot?: boolean;
};

/** Sets a text as large as its box allows and tells what it covered. `foot` keeps it to the lower edge. */
export const setText = (
  draw: Draw,
  text: string,
  face: Face,
  box: Box,
  most = Number.POSITIVE_INFINITY,
): { top: number; bottom: number; width: number } => {
  const shown = face.upper ? text.toLocaleUpperCase('en') : text;
  const words = shown.split(' ');
  const line = face.line ?? 1;
  use(draw, face, 100);
  const widthOf = (part: string) => draw.measureText(part).width;
  let best = { size: 0, lines: [shown] };
  for (let count = 1; count <= Math.min(words.length, 7); count++) {
    const lines = broken(words, count, widthOf);
    const widest = Math.max(...lines.map(widthOf));
    // A widest line of 500 at 100px in a box 400 wide gives 80px, unless the height or the cap
    // allows less.
    const size = Math.min((box.width / widest) * 100, box.height / (lines.length * line), most);
    // More lines must gain over 6% in size: after 50px, a further split has to pass 53px.
    if (size > best.size * 1.06) best = { size, lines };
  }
  const { size, lines } = best;
  use(draw, face, size);
  draw.textAlign = box.align ?? 'center';
  draw.textBaseline = 'alphabetic';
  const x = box.align === 'left' ? box.x : box.align === 'right' ? box.x + box.width : box.x + box.width / 2;
  const height = lines.length * line * size;
  const top = box.foot ? box.y + box.height - height : box.y;
  lines.forEach((part, at) => {
    draw.fillText(part, x, top + (at + 0.8) * line * size + (1 - line) * size * 0.1);
  });
  const width = Math.max(...lines.map(widthOf));
  // Later text on this context would otherwise inherit the spacing.
  draw.letterSpacing = '0px';
  return { top, bottom: top + height, width };
};

/** Rows of capitals, each as wide as the box, all of one height. */
export const fillWithText = (draw: Draw, rows: readonly string[], font: string, box: Box) => {
  const gap = box.width * 0.035;
  const high = (box.height - gap * (rows.length - 1)) / rows.length;
  use(draw, { font }, 100);
  draw.textAlign = 'left';
  draw.textBaseline = 'alphabetic';
  rows.forEach((row, at) => {
    const text = row.toLocaleUpperCase('en');
    // Measures the ink, not the advance, so that starting at the left overhang puts the outermost
    // strokes exactly on the edges of the box.
    const { actualBoundingBoxLeft: left, actualBoundingBoxRight: right } = draw.measureText(text);
    // Flat letters set the height; round ones reach a little over it.
    const { actualBoundingBoxAscent: capital } = draw.measureText('H');
    draw.save();
    draw.translate(box.x, box.y + (at + 1) * high + at * gap);
    draw.scale(box.width / (left + right), high / capital);
    draw.fillText(text, left, 0);
    draw.restore();
  });
};
