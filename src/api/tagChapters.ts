import type { ChapterInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { typeAt } from '@/downloads/mp4Boxes';

// The chapters that an MP3 file tells in the tag at its head: a row of frames, each with its type, size and two flags.

const HEAD = 10;
const TICKS_IN_MS = 10_000;

/** Seven bits of each byte count. */
const shortAt = (data: DataView, at: number) =>
  [0, 1, 2, 3].reduce((size, place) => size * 128 + data.getUint8(at + place), 0);

/** Before a text stands how it is written: 0 Latin, 1 and 2 in two bytes for each letter, 3 as usual. */
function textAt(data: DataView, at: number, size: number): string {
  const bytes = new Uint8Array(data.buffer, data.byteOffset + at + 1, size - 1);
  const encoding = data.getUint8(at);
  if (encoding === 3) return new TextDecoder().decode(bytes).replace(/\0/g, '');
  const turned = encoding === 1 && bytes[0] === 0xff;
  const codes = encoding
    ? Array.from({ length: bytes.length >> 1 }, (_, letter) => data.getUint16(at + 1 + 2 * letter, turned))
    : bytes;
  return String.fromCharCode(...codes).replace(/[\0\uFEFF]/g, '');
}

export async function chaptersInTag(
  read: (from: number, length: number) => Promise<DataView>,
): Promise<ChapterInfo[]> {
  const tag = await read(0, HEAD);
  const sizeAt = (data: DataView, at: number) =>
    tag.getUint8(3) > 3 ? shortAt(data, at) : data.getUint32(at);
  const end = HEAD + shortAt(tag, 6);
  const chapters: ChapterInfo[] = [];
  for (let at = HEAD; at + HEAD < end; ) {
    const frame = await read(at, HEAD);
    const size = sizeAt(frame, 4);
    if (!size) break;
    if (typeAt(frame, 0) === 'CHAP') {
      // A picture may follow the name.
      const chapter = await read(at + HEAD, Math.min(size, 1000));
      let start = 1;
      while (chapter.getUint8(start - 1)) start += 1;
      // Four numbers for start and end, and then the name in a frame of its own.
      const name = start + 16;
      const isNamed = name + HEAD < size && typeAt(chapter, name) === 'TIT2';
      chapters.push({
        StartPositionTicks: chapter.getUint32(start) * TICKS_IN_MS,
        Name: isNamed ? textAt(chapter, name + HEAD, sizeAt(chapter, name + 4)) : undefined,
      });
    }
    at += HEAD + size;
  }
  return chapters;
}
