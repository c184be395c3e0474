import { type Chance, chance } from '../seed/random';

export const RATE = 48_000;

/** The kinds of music, and how many drums each has. */
export const KITS: [string, number][] = [
  ['ferry', 2],
  ['hedgerow', 0],
  ['grid', 2],
  ['valley', 0],
  ['turnpike', 2],
  ['kitchen', 1],
  ['bureau', 2],
  ['glacier', 0],
];

export type Sound = Float32Array;
export const silence = (length: number): Sound => new Float32Array(length);
const pitch = (note: number) => 440 * 2 ** ((note - 69) / 12);

// A song takes tens of millions of sines, and tests wait for its sound: they stand in tables.
const PLACES = 8192;
const SINES = Float32Array.from({ length: PLACES }, (_, at) => Math.sin((2 * Math.PI * at) / PLACES));
const SWELL = SINES.slice(0, PLACES / 2).map((height) => height ** 0.7);
const sin = (angle: number): number => SINES[((angle * PLACES) / (2 * Math.PI)) & (PLACES - 1)] ?? 0;

/** Adds one tone; what rings past the end comes in again at the beginning. */
export const tone = (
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
        ? (SWELL[Math.floor(t * SWELL.length)] ?? 0)
        : Math.min(1, i / 200) * Math.exp(-t * (colour === 'pluck' ? 6 : 3));
    const p = i * step;
    const wave =
      colour === 'soft'
        ? sin(p) + 0.3 * sin(2 * p + sin(i / 9000)) + 0.2 * sin(p * 1.003)
        : colour === 'pluck'
          ? sin(p + 1.6 * Math.exp(-t * 9) * sin(2 * p))
          : sin(p) + 0.25 * sin(2 * p);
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
        ? sin(2 * Math.PI * (45 * (i / RATE) + 9 * (1 - Math.exp(-t * 12)))) * 0.5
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

/** How many frames of an MP3 file a stored loop fills. */
export const LOOP_FRAMES = 640;
const LOOP_BEAT = (LOOP_FRAMES * 1152) / 32;

/** Eight bars of four beats for a kind of music; the second part lifts the melody. `beat`: its length in samples. */
export const compose = (seed: string, drums: number, part: 0 | 1, beat = LOOP_BEAT): Sound => {
  const luck = chance(seed);
  const into = silence(32 * beat);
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
