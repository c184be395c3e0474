/**
 * Makes the sound loops in `loops/`. Needs ffmpeg with libmp3lame, and espeak-ng for the voices:
 *   npx tsx sandbox/media/make.ts
 * Each loop is encoded three times in a row and its middle kept, so that it repeats without a seam.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { compose, KITS, LOOP_FRAMES, RATE, type Sound, silence, tone } from './tunes';

const FOLDER = join(import.meta.dirname, 'loops');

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

for (const [name, drums] of KITS)
  for (const part of [0, 1] as const) {
    const mp3 = encode(
      compose(name, drums, part),
      ['-c:a', 'libmp3lame', '-b:a', '64k', '-reservoir', '0', '-write_xing', '0', '-id3v2_version', '0'],
      'mp3',
    );
    const size = 192 * LOOP_FRAMES;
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
