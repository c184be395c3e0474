import { createCanvas } from '@napi-rs/canvas';
import { stillOf } from '../art/still';
import type { Art } from '../jellyfin/model';
import { blocksOf, changedPicture, keyPicture, MACROBLOCK, type Patch, type Size, toBlocks } from './h264';

/** Pictures a second. */
export const RATE = 24;
/** Seconds from one shot to the next. */
export const SHOT = 10;
const SHOTS = 12;

export type Film = { name: string; art: Art | undefined; seconds: number };
export type Caption = (second: number) => string | undefined;

export const shotAt = (second: number) => Math.floor(second / SHOT) % SHOTS;

export const clock = (seconds: number) =>
  [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':');

/**
 * What a film shows: a still for each shot, and on it a slate with the title, the running time and a light
 * that crosses once a second. Any moment of it can be made on its own.
 */
export class Reel {
  readonly #grid: { across: number; down: number };
  readonly #slate: { x: number; y: number; across: number; down: number };
  readonly #count: number;

  constructor(
    readonly film: Film,
    readonly size: Size,
    /** Text that is burnt into the picture. */
    readonly caption?: Caption,
  ) {
    this.#grid = blocksOf(size);
    this.#count = this.#grid.across * this.#grid.down;
    const scale = size.height / 1080;
    this.#slate = {
      x: Math.round(this.#grid.across * 0.05),
      y: Math.round(this.#grid.down * 0.2),
      across: Math.max(10, Math.round(30 * scale)),
      down: Math.max(3, Math.round(6 * scale)),
    };
  }

  /** One picture; `since` counts the pictures after the last whole one. */
  frame(second: number, picture: number, since: number): Buffer {
    if (since === 0) {
      const blocks = shotBlocks(this.film, shotAt(second), this.size);
      const patches = [...this.#slatePatches(second, 0), ...this.#captionPatches(second)];
      if (patches.length) {
        const own = blocks.slice();
        for (const { place, block } of patches) own.set(block, place * MACROBLOCK);
        return keyPicture(own);
      }
      return keyPicture(blocks);
    }
    const patches =
      picture === 0
        ? [...this.#slatePatches(second, 0), ...this.#captionPatches(second)].sort(
            (a, b) => a.place - b.place,
          )
        : this.#lightPatches(picture);
    return changedPicture(since, this.#count, patches);
  }

  #place = (x: number, y: number) => y * this.#grid.across + x;

  #slatePatches(second: number, picture: number): Patch[] {
    const { x, y, across, down } = this.#slate;
    const width = across * 16;
    const height = (down - 1) * 16;
    const canvas = createCanvas(width, height);
    const draw = canvas.getContext('2d');
    draw.fillStyle = '#101014';
    draw.fillRect(0, 0, width, height);
    draw.fillStyle = '#fff';
    draw.font = `600 ${Math.round(height * 0.5)}px sans-serif`;
    draw.textBaseline = 'middle';
    draw.fillText(clock(second), height * 0.18, height * 0.7);
    draw.font = `${Math.round(height * 0.24)}px sans-serif`;
    draw.fillStyle = '#b9bcc6';
    draw.fillText(this.film.name, height * 0.18, height * 0.24, width - height * 0.36);
    const blocks = toBlocks(draw.getImageData(0, 0, width, height).data, { width, height });
    return [
      ...Array.from({ length: across * (down - 1) }, (_, n) => ({
        place: this.#place(x + (n % across), y + Math.floor(n / across)),
        block: blocks.subarray(n * MACROBLOCK, (n + 1) * MACROBLOCK),
      })),
      ...Array.from({ length: across }, (_, n) => ({
        place: this.#place(x + n, y + down - 1),
        block: n === this.#lit(picture) ? LIGHT : DARK,
      })),
    ];
  }

  #lit = (picture: number) => Math.floor((picture * this.#slate.across) / RATE);

  #lightPatches(picture: number): Patch[] {
    const { x, y, down } = this.#slate;
    const before = this.#lit(picture - 1);
    const now = this.#lit(picture);
    if (before === now) return [];
    return [
      { place: this.#place(x + before, y + down - 1), block: DARK },
      { place: this.#place(x + now, y + down - 1), block: LIGHT },
    ];
  }

  #captionPatches(second: number): Patch[] {
    if (!this.caption) return [];
    const { across, down } = this.#grid;
    const rows = Math.max(2, Math.round(down * 0.1));
    const top = down - rows - Math.round(down * 0.06);
    const text = this.caption(second);
    const canvas = createCanvas(this.size.width, rows * 16);
    const draw = canvas.getContext('2d');
    draw.drawImage(stillOf(this.film.art, this.film.name, shotAt(second), this.size), 0, -top * 16);
    if (text) {
      draw.font = `600 ${Math.round(rows * 16 * 0.5)}px sans-serif`;
      draw.textAlign = 'center';
      draw.textBaseline = 'middle';
      draw.lineWidth = rows;
      draw.strokeStyle = '#000';
      draw.fillStyle = '#fff';
      draw.strokeText(text, this.size.width / 2, rows * 8);
      draw.fillText(text, this.size.width / 2, rows * 8);
    }
    const size = { width: this.size.width, height: rows * 16 };
    const blocks = toBlocks(draw.getImageData(0, 0, size.width, size.height).data, size);
    return Array.from({ length: across * rows }, (_, n) => ({
      place: top * across + n,
      block: blocks.subarray(n * MACROBLOCK, (n + 1) * MACROBLOCK),
    }));
  }
}

const flat = (light: number): Uint8Array => new Uint8Array(MACROBLOCK).fill(light, 0, 256).fill(128, 256);
const DARK = flat(24);
const LIGHT = flat(220);

/** Shots as macroblocks, the latest few kept. */
const kept = new Map<string, Uint8Array>();
const KEPT_BYTES = 96_000_000;

const shotBlocks = (film: Film, shot: number, size: Size): Uint8Array => {
  const key = `${film.art?.seed ?? film.name} ${shot} ${size.width}`;
  const found = kept.get(key);
  const blocks =
    found ??
    toBlocks(
      stillOf(film.art, film.name, shot, size).getContext('2d').getImageData(0, 0, size.width, size.height)
        .data,
      size,
    );
  kept.delete(key);
  kept.set(key, blocks);
  let bytes = 0;
  for (const [old, { length }] of [...kept].reverse()) {
    bytes += length;
    if (bytes > KEPT_BYTES) kept.delete(old);
  }
  return blocks;
};
