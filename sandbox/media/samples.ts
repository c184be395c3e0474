import type { VirtualFile } from './filmFile';
import { FORM, kitOf } from './sound';
import { compose, RATE, type Sound } from './tunes';

// Songs as plain numbers: WAV files with a tempo of their own, and what the server's conversion to samples gives.

/** An MP3 sounds this much later than what it was made from. */
const MP3_LAG = 1345;

const known = new Map<string, [Sound, Sound]>();

/** `bpm`: absent for the songs that lie here as MP3. */
const partsOf = (seed: string, bpm?: number): [Sound, Sound] => {
  const [name, drums] = bpm ? [seed, 2] : kitOf(seed);
  const ready = known.get(name);
  if (ready) return ready;
  const beat = bpm && (60 * RATE) / bpm;
  const parts: [Sound, Sound] = [compose(name, drums, 0, beat), compose(name, drums, 1, beat)];
  known.set(name, parts);
  return parts;
};

/** 16-bit samples of a song at any rate, from one of them on. */
export const samplesOf = (seed: string, bpm: number | undefined, rate: number) => {
  const [verse, chorus] = partsOf(seed, bpm);
  const width = RATE / rate;
  const mean = Math.max(1, Math.round(width));
  const lag = bpm ? 0 : MP3_LAG;
  return (from: number, count: number): Buffer => {
    const bytes = Buffer.alloc(2 * count);
    for (let i = 0; i < count; i++) {
      const at = Math.max(0, Math.floor((from + i) * width) - lag);
      const part = FORM[Math.floor(at / verse.length) % FORM.length] ? chorus : verse;
      let sum = 0;
      for (let n = 0; n < mean; n++) sum += part[(at + n) % verse.length] ?? 0;
      bytes.writeInt16LE(Math.round(Math.max(-1, Math.min(1, (0.7 * sum) / mean)) * 32_767), 2 * i);
    }
    return bytes;
  };
};

const WAVE_RATE = 24_000;
const HEAD = 44;

const headOf = (size: number): Buffer => {
  const head = Buffer.alloc(HEAD);
  head.write('RIFF');
  head.writeUInt32LE(HEAD - 8 + size, 4);
  head.write('WAVEfmt ', 8);
  head.writeUInt32LE(16, 16);
  head.writeUInt16LE(1, 20);
  head.writeUInt16LE(1, 22);
  head.writeUInt32LE(WAVE_RATE, 24);
  head.writeUInt32LE(2 * WAVE_RATE, 28);
  head.writeUInt16LE(2, 32);
  head.writeUInt16LE(16, 34);
  head.write('data', 36);
  head.writeUInt32LE(size, 40);
  return head;
};

/** A song of an exact tempo, from a second of it on. */
export const waveFile = (seed: string, bpm: number, seconds: number, start = 0): VirtualFile => {
  const first = Math.round(start * WAVE_RATE);
  const count = Math.round(seconds * WAVE_RATE) - first;
  const head = headOf(2 * count);
  const read = samplesOf(seed, bpm, WAVE_RATE);
  return {
    length: HEAD + 2 * count,
    read(at) {
      if (at < HEAD) return head.subarray(at);
      const from = Math.floor((at - HEAD) / 2);
      return read(first + from, Math.min(WAVE_RATE, count - from)).subarray((at - HEAD) % 2);
    },
  };
};
