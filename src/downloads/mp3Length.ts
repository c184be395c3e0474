import { wait } from '@/basics/wait';
import type { OpenFile } from '@/platform/files';
import { viewOf } from './mp4Boxes';

// An MP3 file is nothing but a row of short frames, each with a head of four bytes. Their number tells how long it
// plays, also where the file was cut off.

const PIECE_BYTES = 256 * 1024;
const HEAD_BYTES = 4;
const RATES = [44_100, 48_000, 32_000];
/** In kbit/s, by the number in the head: of MPEG 1, and of the versions for lower rates. */
const KBITS = [0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320];
const LOW_KBITS = [0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160];

/** Null for what is no head of a frame. */
function frameOf(head: number): { bytes: number; seconds: number } | null {
  const version = (head >>> 19) & 3;
  const isLayer3 = ((head >>> 17) & 3) === 1;
  const fullRate = RATES[(head >>> 10) & 3];
  const isFull = version === 3;
  const kbits = (isFull ? KBITS : LOW_KBITS)[(head >>> 12) & 15];
  if (head >>> 21 !== 0x7ff || version === 1 || !isLayer3 || !fullRate || !kbits) return null;
  const rate = isFull ? fullRate : fullRate / (version === 2 ? 2 : 4);
  const samples = isFull ? 1152 : 576;
  return {
    bytes: Math.floor((samples * kbits * 125) / rate) + ((head >>> 9) & 1),
    seconds: samples / rate,
  };
}

/** Texts and pictures may stand before the first frame. */
async function startOf(file: OpenFile): Promise<number> {
  const tag = await file.read(0, 10);
  if (!/^ID3/.test(String.fromCharCode(...tag))) return 0;
  // Seven bits of each byte count.
  return tag.slice(6).reduce((size, byte) => size * 128 + byte, 0) + tag.length;
}

/** In seconds; null when it is no MP3 file. */
export async function mp3Length(file: OpenFile): Promise<number | null> {
  let seconds = 0;
  for (let from = await startOf(file); from + HEAD_BYTES <= file.size; ) {
    const data = viewOf(await file.read(from, PIECE_BYTES));
    let at = 0;
    while (at + HEAD_BYTES <= data.byteLength) {
      const frame = frameOf(data.getUint32(at));
      // A server may send the song as it is: in any file there is something that looks like frames.
      if (!frame && !seconds) return null;
      at += frame?.bytes ?? 1;
      seconds += frame?.seconds ?? 0;
    }
    if (!at) break;
    from += at;
    await wait();
  }
  return seconds || null;
}
