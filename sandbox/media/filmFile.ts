import { RATE, type Reel, SHOT } from './film';
import { mp4Head, type Track, u32 } from './mp4';
import { filmSound, soundFramesUntil } from './sound';

/** A file that is made while it is read. `read` gives some bytes from a place on, at least one. */
export type VirtualFile = { length: number; read: (at: number) => Buffer };

/**
 * A whole film as MP4: its index, then a piece for each second with the pictures and the sound in every
 * language.
 */
export const filmFile = (reel: Reel, languages: readonly (string | undefined)[]): VirtualFile => {
  const { seconds } = reel.film;
  const sounds = languages.map(filmSound);
  const heardIn = (second: number) => soundFramesUntil(second + 1) - soundFramesUntil(second);

  // Pictures have few sizes: a whole one, and one for each place within a second.
  const sizeOf = (second: number, picture: number, since: number) =>
    reel.frame(second, picture, since).length + 4;
  const whole = sizeOf(0, 0, 0);
  const sizes = Array.from({ length: RATE }, (_, picture) => sizeOf(1, picture, RATE + picture));
  const usual = sizes.reduce((sum, size) => sum + size, 0);
  const picturesIn = (second: number) => (second % SHOT ? usual : usual - (sizes[0] ?? 0) + whole);

  const starts = new Float64Array(seconds + 1);
  for (let second = 0; second < seconds; second++)
    starts[second + 1] =
      (starts[second] ?? 0) +
      picturesIn(second) +
      sounds.reduce((sum, sound) => sum + heardIn(second) * sound.size, 0);
  const mediaBytes = starts[seconds] ?? 0;

  /** Where each second of a track begins; the sounds follow the pictures one after the other. */
  const chunksOf = (track: number, from: number): Buffer => {
    const chunks = Buffer.alloc(seconds * 8);
    for (let second = 0; second < seconds; second++) {
      let at = from + (starts[second] ?? 0) + (track ? picturesIn(second) : 0);
      for (const sound of sounds.slice(0, Math.max(0, track - 1))) at += heardIn(second) * sound.size;
      chunks.writeBigUInt64BE(BigInt(at), second * 8);
    }
    return chunks;
  };
  const pictureSizes = Buffer.alloc(seconds * RATE * 4);
  for (let n = 0; n < seconds * RATE; n++)
    pictureSizes.writeUInt32BE(n % (SHOT * RATE) ? (sizes[n % RATE] ?? 0) : whole, n * 4);
  const soundRuns: number[] = [];
  for (let second = 0; second < seconds; second++)
    if (!second || heardIn(second) !== heardIn(second - 1)) soundRuns.push(second + 1, heardIn(second));

  const headFor = (length: number) => {
    const tracks: Track[] = [
      {
        kind: 'video',
        id: 1,
        size: reel.size,
        rate: RATE,
        keys: Array.from({ length: Math.ceil(seconds / SHOT) }, (_, n) => n * SHOT * RATE + 1),
        sizes: pictureSizes,
        count: seconds * RATE,
        runs: [1, RATE],
        chunks: chunksOf(0, length),
      },
      ...sounds.map(
        (sound, at): Track => ({
          kind: 'sound',
          id: at + 2,
          language: languages[at],
          sizes: sound.size,
          count: soundFramesUntil(seconds),
          runs: soundRuns,
          chunks: chunksOf(at + 1, length),
        }),
      ),
    ];
    return mp4Head(tracks, seconds, mediaBytes);
  };
  // The places in the index depend on its length, which does not change with them.
  const head = headFor(headFor(0).length);

  const piece = (second: number): Buffer => {
    const parts: Buffer[] = [];
    for (let picture = 0; picture < RATE; picture++) {
      const frame = reel.frame(second, picture, (second % SHOT) * RATE + picture);
      parts.push(u32(frame.length), frame);
    }
    for (const { frames } of sounds)
      for (let n = soundFramesUntil(second); n < soundFramesUntil(second + 1); n++)
        parts.push(frames[n % frames.length] as Buffer);
    return Buffer.concat(parts);
  };

  return {
    length: head.length + mediaBytes,
    read: (at) => {
      if (at < head.length) return head.subarray(at);
      const place = at - head.length;
      let low = 0;
      let high = seconds;
      while (high - low > 1) {
        const middle = (low + high) >> 1;
        if ((starts[middle] ?? 0) <= place) low = middle;
        else high = middle;
      }
      return piece(low).subarray(place - (starts[low] ?? 0));
    },
  };
};

const ZEROS = Buffer.alloc(1_000_000);

/** The same film with room for nothing at its end, until it has the size that its record names. */
export const padded = (file: VirtualFile, length: number): VirtualFile => {
  const rest = length - file.length;
  if (rest < 16) return file;
  const head = Buffer.concat([u32(1), Buffer.from('free'), u32(Math.floor(rest / 2 ** 32), rest % 2 ** 32)]);
  return {
    length,
    read: (at) => {
      if (at < file.length) return file.read(at);
      return at < file.length + head.length ? head.subarray(at - file.length) : ZEROS;
    },
  };
};
