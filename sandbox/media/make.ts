/**
 * Makes the sound loops in `loops/`. Needs ffmpeg with libmp3lame, and espeak-ng for the voices:
 *   npx tsx sandbox/media/make.ts
 * Each loop is encoded three times in a row and its middle kept, so that it repeats without a seam.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type Chance, chance } from '../seed/random';

const RATE = 48_000;
const FOLDER = join(import.meta.dirname, 'loops');

type Sound = Float32Array;
const silence = (length: number): Sound => new Float32Array(length);
const pitch = (note: number) => 440 * 2 ** ((note - 69) / 12);

/** Adds one tone; what rings past the end comes in again at the beginning. */
const tone = (
  into: Sound,
  at: number,
  note: number,
  seconds: number,
  level: number,
  colour: 'soft' | 'pluck' | 'bass',
) => {
  const length = Math.floor(seconds * RATE);
  const step = (2 * Math.PI * pitch(note)) / RATE;
  for (let i = 0; i < length; i++) {
    const t = i / length;
    const shape =
      colour === 'soft'
        ? Math.sin(Math.PI * t) ** 0.7
        : Math.min(1, i / 200) * Math.exp(-t * (colour === 'pluck' ? 6 : 3));
    const p = i * step;
    const wave =
      colour === 'soft'
        ? Math.sin(p) + 0.3 * Math.sin(2 * p + Math.sin(i / 9000)) + 0.2 * Math.sin(p * 1.003)
        : colour === 'pluck'
          ? Math.sin(p + 1.6 * Math.exp(-t * 9) * Math.sin(2 * p))
          : Math.sin(p) + 0.25 * Math.sin(2 * p);
    const place = (at + i) % into.length;
    into[place] = (into[place] ?? 0) + wave * shape * level;
  }
};

const drum = (into: Sound, at: number, kind: 'kick' | 'hat' | 'snare', luck: Chance) => {
  const length = RATE * (kind === 'hat' ? 0.05 : 0.22);
  for (let i = 0; i < length; i++) {
    const t = i / length;
    const noise = luck.next() * 2 - 1;
    const wave =
      kind === 'kick'
        ? Math.sin(2 * Math.PI * (45 * (i / RATE) + 9 * (1 - Math.exp(-t * 12)))) * 0.5
        : noise * (kind === 'hat' ? 0.06 : 0.14);
    const place = (at + i) % into.length;
    into[place] = (into[place] ?? 0) + wave * Math.exp(-t * 7);
  }
};

const CHORDS = [
  [0, 7, 3, 10],
  [0, 5, 9, 7],
  [9, 5, 0, 7],
  [0, 10, 5, 7],
];

/** Eight bars for a kind of music; the second part lifts the melody. */
const song = (seed: string, drums: number, part: 0 | 1): Sound => {
  const luck = chance(seed);
  const frames = 640;
  const length = frames * 1152;
  const beat = length / 32;
  const into = silence(length);
  const root = luck.whole(45, 55);
  const chords = luck.pick(CHORDS);
  const scale = luck.next() < 0.5 ? [0, 2, 4, 7, 9] : [0, 3, 5, 7, 10];
  for (let bar = 0; bar < 8; bar++) {
    const chord = root + (chords[(bar + part * 2) % 4] ?? 0);
    for (const step of [0, 7, 12, 16])
      tone(into, bar * 4 * beat, chord + step, (4.6 * beat) / RATE, 0.07, 'soft');
    for (let n = 0; n < 4; n++) {
      if (drums || n % 2 === 0)
        tone(into, (bar * 4 + n) * beat, chord - 12, (0.9 * beat) / RATE, 0.16, 'bass');
      for (const half of [0, 0.5]) {
        if (luck.next() < 0.62 + part * 0.2)
          tone(
            into,
            (bar * 4 + n + half) * beat,
            root + 12 + part * 5 + luck.pick(scale),
            (1.4 * beat) / RATE,
            0.11,
            'pluck',
          );
        if (drums > 1) drum(into, Math.floor((bar * 4 + n + half) * beat), 'hat', luck);
      }
      if (drums) drum(into, Math.floor((bar * 4 + n) * beat), n % 2 ? 'snare' : 'kick', luck);
    }
  }
  return into;
};

/** The sound of a film: a slow pad, and a voice that names its language. */
const scene = (language: string, words: string, note: number): Sound => {
  const into = silence(750 * 1024);
  for (let bar = 0; bar < 4; bar++)
    for (const step of [0, 7, 12, bar % 2 ? 15 : 16])
      tone(into, (bar * into.length) / 4, note + step, 5.5, 0.06, 'soft');
  const wav = execFileSync('espeak-ng', ['-v', language, '-s', '130', '--stdout', words], { maxBuffer: 1e8 });
  const voice = execFileSync(
    'ffmpeg',
    ['-v', 'error', '-i', '-', '-f', 'f32le', '-ac', '1', '-ar', String(RATE), '-'],
    { input: wav, maxBuffer: 1e8 },
  );
  for (let i = 0; i * 4 + 4 <= voice.length; i++)
    into[RATE + i] = (into[RATE + i] ?? 0) + voice.readFloatLE(i * 4) * 0.35;
  return into;
};

const encode = (sound: Sound, codec: string[], format: string): Buffer => {
  const thrice = Buffer.concat([sound, sound, sound].map((one) => Buffer.from(one.buffer)));
  return execFileSync(
    'ffmpeg',
    [
      '-v',
      'error',
      '-f',
      'f32le',
      '-ar',
      String(RATE),
      '-ac',
      '1',
      '-i',
      '-',
      '-af',
      'aecho=0.8:0.5:41|67:0.25|0.18,alimiter=limit=0.9',
      '-ac',
      '2',
      ...codec,
      '-map_metadata',
      '-1',
      '-f',
      format,
      '-',
    ],
    { input: thrice, maxBuffer: 1e9 },
  );
};

const KITS: [string, number][] = [
  ['ferry', 2],
  ['hedgerow', 0],
  ['grid', 2],
  ['valley', 0],
  ['turnpike', 2],
  ['kitchen', 1],
  ['bureau', 2],
  ['glacier', 0],
];
for (const [name, drums] of KITS)
  for (const part of [0, 1] as const) {
    const mp3 = encode(
      song(name, drums, part),
      ['-c:a', 'libmp3lame', '-b:a', '64k', '-reservoir', '0', '-write_xing', '0', '-id3v2_version', '0'],
      'mp3',
    );
    const size = 192 * 640;
    writeFileSync(join(FOLDER, `${name}-${part + 1}.mp3`), mp3.subarray(size, size * 2));
  }

const VOICES = [
  ['eng', 'en', 'You are listening to the English track.', 50],
  ['deu', 'de', 'Sie hören die deutsche Tonspur.', 46],
  ['jpn', 'ja', 'にほんご です。', 53],
] as const;
for (const [code, voice, words, note] of VOICES) {
  const adts = encode(scene(voice, words, note), ['-c:a', 'aac', '-b:a', '56k'], 'adts');
  const frames: Buffer[] = [];
  for (let at = 0; at < adts.length; ) {
    const length = ((adts[at + 3] ?? 0) & 3) * 2048 + (adts[at + 4] ?? 0) * 8 + ((adts[at + 5] ?? 0) >> 5);
    frames.push(adts.subarray(at, at + length));
    at += length;
  }
  writeFileSync(join(FOLDER, `film-${code}.aac`), Buffer.concat(frames.slice(750, 1500)));
}
