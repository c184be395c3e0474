import { box, movieBoxes, u32 } from '../../sandbox/media/mp4';

const FRAGMENT_S = 10;

/** What a server sends while it converts a film, with a picture of four bytes every ten seconds. */
export function convertedFilm(seconds: number): Uint8Array {
  const track = { kind: 'video', id: 1, size: { width: 640, height: 360 }, rate: 1 } as const;
  const nothing = { keys: [], sizes: 0, count: 0, runs: [], chunks: Buffer.alloc(0) };
  const extra = box('mvex', box('trex', u32(0, 1, 1, FRAGMENT_S, 4, 0)));
  const moof = (at: number, lasts: number, size: number): Buffer =>
    box(
      'moof',
      box(
        'traf',
        box('tfhd', u32(0x20000, 1)),
        box('tfdt', u32(0, at)),
        box('trun', u32(0x101, 1, size + 8, lasts)),
      ),
    );
  const fragments = [];
  for (let at = 0; at < seconds; at += FRAGMENT_S) {
    const lasts = Math.min(FRAGMENT_S, seconds - at);
    fragments.push(moof(at, lasts, moof(at, lasts, 0).length), box('mdat', u32(at)));
  }
  return new Uint8Array(Buffer.concat([movieBoxes([{ ...track, ...nothing }], 0, extra), ...fragments]));
}
