import { pictureSet, type Size, sequenceSet } from './h264';
import { SOUND_FRAME, SOUND_RATE } from './sound';

/** The boxes of an MP4 index, from tables that say where every picture and sound lies. */
export type Track = {
  id: number;
  /** Bytes of each sample, or one size for all. */
  sizes: Buffer | number;
  count: number;
  /** Place of each chunk in the file. */
  chunks: Buffer;
  /** First chunk, samples in each, for every change. */
  runs: number[];
} & (
  | { kind: 'video'; size: Size; rate: number; keys: number[] }
  | { kind: 'sound'; language: string | undefined }
);

export const u32 = (...values: number[]) => {
  const out = Buffer.alloc(values.length * 4);
  values.forEach((value, at) => {
    out.writeUInt32BE(value >>> 0, at * 4);
  });
  return out;
};
const u16 = (...values: number[]) => Buffer.from(values.flatMap((value) => [value >> 8, value & 255]));
const gap = (bytes: number) => Buffer.alloc(bytes);

export const box = (type: string, ...parts: (Buffer | number[])[]): Buffer => {
  const body = Buffer.concat(parts.map((part) => (Buffer.isBuffer(part) ? part : Buffer.from(part))));
  return Buffer.concat([u32(body.length + 8), Buffer.from(type, 'latin1'), body]);
};

const MATRIX = u32(0x10000, 0, 0, 0, 0x10000, 0, 0, 0, 0x40000000);

const pictureEntry = (size: Size): Buffer => {
  const sequence = sequenceSet(size);
  const picture = pictureSet();
  return box(
    'avc1',
    u32(0),
    u16(0, 1),
    gap(16),
    u16(size.width, size.height),
    u32(0x480000, 0x480000, 0),
    u16(1),
    gap(32),
    u16(24, 0xffff),
    box(
      'avcC',
      [1, ...sequence.subarray(1, 4), 0xff, 0xe1],
      u16(sequence.length),
      sequence,
      [1],
      u16(picture.length),
      picture,
      [0xfd, 0xf8, 0xf8, 0],
    ),
  );
};

const soundEntry = (): Buffer => {
  // AAC-LC, 48 kHz, stereo.
  const config = [5, 2, 0x11, 0x90];
  const decoder = [4, 13 + config.length, 0x40, 0x15, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0xee, 0, ...config];
  const esds = box('esds', u32(0), [3, 3 + decoder.length + 3, 0, 0, 0, ...decoder, 6, 1, 2]);
  return box('mp4a', u32(0), u16(0, 1), u32(0, 0), u16(2, 16), u32(0, SOUND_RATE * 65536), esds);
};

/** Three letters, five bits each. */
const languageCode = (language = 'und') =>
  [...language].reduce((code, letter) => (code << 5) | (letter.charCodeAt(0) - 0x60), 0);

const trackBox = (track: Track, seconds: number): Buffer => {
  const video = track.kind === 'video';
  const [scale, step] = video ? [track.rate, 1] : [SOUND_RATE, SOUND_FRAME];
  const entries = track.runs.length / 2;
  const runs = Array.from({ length: entries }, (_, at) => [
    track.runs[at * 2] ?? 0,
    track.runs[at * 2 + 1] ?? 0,
    1,
  ]);
  const table = box(
    'stbl',
    box('stsd', u32(0, 1), video ? pictureEntry(track.size) : soundEntry()),
    box('stts', u32(0, 1, track.count, step)),
    ...(video ? [box('stss', u32(0, track.keys.length, ...track.keys))] : []),
    box('stsc', u32(0, entries, ...runs.flat())),
    typeof track.sizes === 'number'
      ? box('stsz', u32(0, track.sizes, track.count))
      : box('stsz', u32(0, 0, track.count), track.sizes),
    box('co64', u32(0, track.chunks.length / 8), track.chunks),
  );
  return box(
    'trak',
    box(
      'tkhd',
      // Enabled; of several sounds only the first one.
      u32(track.id <= 2 ? 3 : 2, 0, 0, track.id, 0, seconds * 1000, 0, 0),
      u16(0, video ? 0 : 1, video ? 0 : 0x100, 0),
      MATRIX,
      u32(video ? track.size.width * 65536 : 0, video ? track.size.height * 65536 : 0),
    ),
    box(
      'mdia',
      box(
        'mdhd',
        u32(0, 0, 0, scale, track.count * step),
        u16(languageCode(video ? undefined : track.language), 0),
      ),
      box('hdlr', u32(0, 0), Buffer.from(video ? 'vide' : 'soun'), gap(12), [0]),
      box(
        'minf',
        video ? box('vmhd', u32(1), gap(8)) : box('smhd', u32(0, 0)),
        box('dinf', box('dref', u32(0, 1), box('url ', u32(1)))),
        table,
      ),
    ),
  );
};

/** Names and tracks of a film, without the media. */
export const movieBoxes = (tracks: readonly Track[], seconds: number, ...more: Buffer[]): Buffer =>
  Buffer.concat([
    box('ftyp', Buffer.from('isom'), u32(512), Buffer.from('isomiso2avc1mp41')),
    box(
      'moov',
      box(
        'mvhd',
        u32(0, 0, 0, 1000, seconds * 1000, 0x10000),
        u16(0x100),
        gap(10),
        MATRIX,
        gap(24),
        u32(tracks.length + 1),
      ),
      ...tracks.map((track) => trackBox(track, seconds)),
      ...more,
    ),
  ]);

/** Everything that stands before the media itself, whose length it names last. */
export const mp4Head = (
  tracks: readonly Track[],
  seconds: number,
  mediaBytes: number,
  ...more: Buffer[]
): Buffer =>
  Buffer.concat([
    movieBoxes(tracks, seconds, ...more),
    u32(1),
    Buffer.from('mdat'),
    u32(Math.floor((mediaBytes + 16) / 2 ** 32), mediaBytes + 16),
  ]);
