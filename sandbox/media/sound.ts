import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { KITS } from './tunes';

const load = (file: string) => readFileSync(join(import.meta.dirname, 'loops', file));

export const SOUND_RATE = 48_000;
export const SOUND_FRAME = 1024;

/** How many sound frames begin before a second of the film. */
export const soundFramesUntil = (second: number) => Math.ceil((second * SOUND_RATE) / SOUND_FRAME);

export type Frames = { frames: Buffer[] /** Bytes of each frame once padded to one size. */; size: number };

const known = new Map<string, Frames>();

/** The sound of films in one language: AAC frames without their ADTS heads. Strange languages sound English. */
export const filmSound = (language: string | undefined): Frames => {
  const code = ['deu', 'jpn'].includes(language ?? '') ? (language ?? '') : 'eng';
  const ready = known.get(code);
  if (ready) return ready;
  const data = load(`film-${code}.aac`);
  const frames: Buffer[] = [];
  for (let at = 0; at < data.length; ) {
    const length = (data.readUIntBE(at + 3, 3) >> 5) & 0x1fff;
    frames.push(data.subarray(at + 7, at + length));
    at += length;
  }
  const size = Math.max(...frames.map((frame) => frame.length));
  const made = {
    frames: frames.map((frame) => Buffer.concat([frame, Buffer.alloc(size - frame.length)])),
    size,
  };
  known.set(code, made);
  return made;
};

const SONG_FRAME = 192;
const SONG_RATE = 1000 / 24;

/** Verse and chorus by turns. */
export const FORM = [0, 0, 1, 0, 1, 1];
export const kitOf = (seed: string) =>
  KITS[Number.parseInt(seed.slice(0, 6), 16) % KITS.length] ?? ['ferry', 2];
const parts = new Map<string, Buffer[]>();

/** A song of any length: MP3 frames of one size, read from a loop. */
export const songFile = (seed: string, seconds: number) => {
  const [kit] = kitOf(seed);
  let loops = parts.get(kit);
  if (!loops) {
    loops = [load(`${kit}-1.mp3`), load(`${kit}-2.mp3`)];
    parts.set(kit, loops);
  }
  const [verse, chorus] = loops as [Buffer, Buffer];
  const length = Math.round(seconds * SONG_RATE) * SONG_FRAME;
  return {
    length,
    /** The next piece from a place on. */
    read: (at: number): Buffer => {
      const loop = Math.floor(at / verse.length);
      const from = at % verse.length;
      return (FORM[loop % FORM.length] ? chorus : verse).subarray(
        from,
        from + Math.min(verse.length - from, length - at),
      );
    },
  };
};
