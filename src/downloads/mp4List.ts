import { type Box, boxesIn, find } from './mp4Boxes';

/** The samples of a track in the order in which they are decoded; times in the track's own units. */
export type Track = {
  sizes: number[];
  durations: number[];
  /** How much later than decoded each sample shows. */
  delays: number[];
  /** Numbers of the samples that need no other, from 1. */
  keys: number[];
  chunks: { at: number; samples: number }[];
  length: number;
};

function join(parts: Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}
function words(values: number[]): Uint8Array {
  const data = new DataView(new ArrayBuffer(values.length * 4));
  for (const [place, value] of values.entries()) data.setUint32(place * 4, value);
  return new Uint8Array(data.buffer);
}
function pack(type: string, ...parts: Uint8Array[]): Uint8Array {
  const content = join(parts);
  const name = Uint8Array.from(type, (letter) => letter.charCodeAt(0));
  return join([words([content.length + 8]), name, content]);
}
/** Equal neighbours as one pair of how many and what. */
function runsOf(values: number[]): number[] {
  const runs: number[] = [];
  for (const value of values) {
    if (runs.length && runs[runs.length - 1] === value)
      runs[runs.length - 2] = (runs[runs.length - 2] ?? 0) + 1;
    else runs.push(1, value);
  }
  return runs;
}

function tables({ durations, delays, sizes, keys, chunks }: Track): Uint8Array[] {
  const table = (type: string, rows: number[], width: number, version = 0) =>
    pack(type, words([version * 2 ** 24, rows.length / width]), words(rows));
  const groups = chunks.flatMap(({ samples }, place) =>
    samples === chunks[place - 1]?.samples ? [] : [place + 1, samples, 1],
  );
  const isLong = chunks.some(({ at }) => at >= 2 ** 32);
  const places = chunks.flatMap(({ at }) => (isLong ? [Math.floor(at / 2 ** 32), at % 2 ** 32] : [at]));
  return [
    table('stts', runsOf(durations), 2),
    ...(delays.some(Boolean) ? [table('ctts', runsOf(delays), 2, delays.some((it) => it < 0) ? 1 : 0)] : []),
    ...(keys.length < sizes.length ? [table('stss', keys, 1)] : []),
    table('stsc', groups, 3),
    pack('stsz', words([0, 0, sizes.length]), words(sizes)),
    isLong ? table('co64', places, 2) : table('stco', places, 1),
  ];
}

/**
 * The film's new list: what the old one, the whole box "moov", says of the tracks, and tables of all their samples.
 */
export function listOf(data: DataView, tracks: Map<number, Track>): { list: Uint8Array; seconds: number } {
  const whole = { type: 'moov', at: 0, body: 8, end: data.byteLength };
  const bytes = ({ at, end }: Box) => new Uint8Array(data.buffer, data.byteOffset + at, end - at);
  /** Times stand behind two dates, which a later version writes longer. */
  const timeAt = ({ body }: Box, behind: number) => body + (data.getUint8(body) ? 20 : 12) + behind;
  const setTime = (box: Box, at: number, time: number) => {
    const isLong = data.getUint8(box.body) === 1;
    if (isLong) data.setUint32(at, Math.floor(time / 2 ** 32));
    data.setUint32(isLong ? at + 4 : at, Math.round(time) % 2 ** 32);
  };
  const movie = find(data, whole, 'mvhd');
  const movieScale = movie ? data.getUint32(timeAt(movie, 0)) : 1000;
  let longest = 0;

  const copyTrack = (box: Box): Uint8Array => {
    const header = find(data, box, 'tkhd');
    const media = find(data, box, 'mdia', 'mdhd');
    const track = header && tracks.get(data.getUint32(timeAt(header, 0)));
    if (!media || !track) return bytes(box);
    const length = (track.length / data.getUint32(timeAt(media, 0))) * movieScale;
    longest = Math.max(longest, length);
    setTime(header, timeAt(header, 8), length);
    setTime(media, timeAt(media, 4), track.length);
    const edits = find(data, box, 'edts', 'elst');
    // The part of the track that plays was of unknown length.
    if (edits) {
      const width = data.getUint8(edits.body) ? 20 : 12;
      const last = edits.body + 8 + (data.getUint32(edits.body + 4) - 1) * width;
      setTime(edits, last, length);
    }
    const copy = (part: Box): Uint8Array => {
      if (part.type === 'mdia' || part.type === 'minf')
        return pack(part.type, ...boxesIn(data, part.body, part.end).map(copy));
      if (part.type !== 'stbl') return bytes(part);
      const description = find(data, part, 'stsd');
      return pack('stbl', ...(description ? [bytes(description)] : []), ...tables(track));
    };
    return pack('trak', ...boxesIn(data, box.body, box.end).map(copy));
  };
  const parts = boxesIn(data, 8, data.byteLength)
    .filter(({ type }) => type !== 'mvex')
    .map((box) => (box.type === 'trak' ? copyTrack(box) : box));
  if (movie) setTime(movie, timeAt(movie, 4), longest);
  const list = pack('moov', ...parts.map((part) => (part instanceof Uint8Array ? part : bytes(part))));
  return { list, seconds: longest / movieScale };
}
