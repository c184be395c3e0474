import type { ChapterInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { long, typeAt, viewOf } from '@/downloads/mp4Boxes';

// The chapters of an MP4 file, of which as little as possible is read: an audiobook may have half a gigabyte.

type Place = { from: number; to: number };
type Read = (from: number, length: number) => Promise<DataView>;

const PIECE = 4096;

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

export async function readChapters(api: ApiClient, itemId: string): Promise<ChapterInfo[]> {
  const read = readerOf(api, itemId);
  if (typeAt(await read(0, 16), 4) !== 'ftyp') return [];
  let place: Place | null = { from: 0, to: Number.MAX_SAFE_INTEGER };
  for (const type of ['moov', 'udta', 'chpl']) place = place && (await findBox(read, type, place));
  return place ? chaptersIn(await read(place.from, place.to - place.from)) : [];
}
