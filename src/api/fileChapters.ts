import type { ChapterInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { find, long, typeAt, viewOf } from '@/downloads/mp4Boxes';
import { chaptersInTag } from './tagChapters';

// The chapters of an MP4 or MP3 file, of which as little as possible is read: an audiobook may have half a gigabyte.

type Place = { from: number; to: number };
type Read = (from: number, length: number) => Promise<DataView>;

const PIECE = 4096;
/** A damaged file may tell of millions. */
const MOST_CHAPTERS = 5000;

function readerOf(api: ApiClient, itemId: string): Read {
  let start = 0;
  let piece = new Uint8Array();
  return async (from, length) => {
    if (from < start || from + length > start + piece.length) {
      const last = from + Math.max(length, PIECE) - 1;
      const data = await api.get<ArrayBuffer>(
        `/Audio/${pathId(itemId)}/stream`,
        { static: true },
        { responseType: 'arraybuffer', headers: { Range: `bytes=${from}-${last}` } },
      );
      piece = new Uint8Array(data);
      start = from;
    }
    return viewOf(piece.subarray(from - start, from - start + length));
  };
}

async function findBox(read: Read, type: string, { from, to }: Place): Promise<Place | null> {
  for (let at = from; at + 8 <= to; ) {
    const head = await read(at, 16);
    const size = head.getUint32(0) === 1 ? long(head, 8) : head.getUint32(0);
    if (typeAt(head, 4) === type) return { from: at + 8, to: at + size };
    if (size < 8) break;
    at += size;
  }
  return null;
}

/** Each has its start in ticks, the length of its name, and the name. */
function chaptersIn(data: DataView): ChapterInfo[] {
  const chapters: ChapterInfo[] = [];
  // Before them: version and flags, since version 1 four bytes more, and their number.
  for (let at = data.getUint8(0) ? 9 : 5; at + 9 <= data.byteLength; ) {
    const name = new Uint8Array(data.buffer, data.byteOffset + at + 9, data.getUint8(at + 8));
    chapters.push({ StartPositionTicks: long(data, at), Name: new TextDecoder().decode(name) });
    at += 9 + name.length;
  }
  return chapters;
}

/** Of the tracks, one of texts tells chapters: how long each lasts, and its name. */
async function chapterTrack(read: Read, moov: Place): Promise<DataView | null> {
  for (let from = moov.from; ; ) {
    const track = await findBox(read, 'trak', { from, to: moov.to });
    const media = track && (await findBox(read, 'mdia', track));
    const kind = media && (await findBox(read, 'hdlr', media));
    if (!kind) return null;
    if (typeAt(await read(kind.from + 8, 4), 0) === 'text') return read(media.from, media.to - media.from);
    from = track.to;
  }
}

async function chaptersOfTrack(read: Read, media: DataView): Promise<ChapterInfo[]> {
  const all = { type: 'mdia', at: 0, body: 0, end: media.byteLength };
  /** Gives the numbers in a box by their place. */
  const numbersOf = (...path: string[]) => {
    const from = find(media, all, ...path)?.body ?? media.byteLength;
    return (at: number) => media.getUint32(from + at);
  };
  const head = numbersOf('mdhd');
  const lengths = numbersOf('minf', 'stbl', 'stts');
  const sizes = numbersOf('minf', 'stbl', 'stsz');
  const places = numbersOf('minf', 'stbl', 'stco');
  const ticks = 10_000_000 / head(head(0) >>> 24 ? 20 : 12);
  // Names that lie all over the file would take too long to read.
  const areTogether = places(4) === 1;
  const chapters: ChapterInfo[] = [];
  let [start, at] = [0, places(8)];
  for (let row = 0; row < lengths(4); row++)
    for (let left = lengths(8 + 8 * row); left > 0 && chapters.length < MOST_CHAPTERS; left--) {
      const size = sizes(4) || sizes(12 + 4 * chapters.length);
      const name = areTogether ? nameIn(await read(at, size)) : undefined;
      chapters.push({ StartPositionTicks: Math.round(start * ticks), Name: name });
      start += lengths(12 + 8 * row);
      at += size;
    }
  return chapters;
}

/** Before it stands its length. */
const nameIn = (data: DataView) =>
  new TextDecoder().decode(new Uint8Array(data.buffer, data.byteOffset + 2, data.getUint16(0)));

export async function readChapters(api: ApiClient, itemId: string): Promise<ChapterInfo[]> {
  const read = readerOf(api, itemId);
  const head = await read(0, 16);
  if (/^ID3/.test(typeAt(head, 0))) return chaptersInTag(read);
  if (typeAt(head, 4) !== 'ftyp') return [];
  const moov = await findBox(read, 'moov', { from: 0, to: Number.MAX_SAFE_INTEGER });
  const notes = moov && (await findBox(read, 'udta', moov));
  const list = notes && (await findBox(read, 'chpl', notes));
  if (list) return chaptersIn(await read(list.from, list.to - list.from));
  const track = moov && (await chapterTrack(read, moov));
  return track ? chaptersOfTrack(read, track) : [];
}
