// A server converts into an MP4 of many fragments, since it sends the film while it makes it. Such a file has no list
// of its samples, and a player can't seek in it. This writes the list to its end; the film itself stays where it is.

import { wait } from '@/basics/wait';
import type { OpenFile } from '@/platform/files';
import { type Box, boxesIn, find, long, typeAt, viewOf } from './mp4Boxes';
import { listOf, type Track } from './mp4List';

type Defaults = { duration: number; size: number; flags: number };
type ReadTrack = Track & { defaults: Defaults };

const PAUSE_EVERY = 100;
const NOT_A_KEY = 0x10000;

/**
 * Answers the film's length in seconds, which tells whether all of it arrived. Null when there was nothing to do: the
 * file is no MP4 of fragments, or it was made seekable before.
 */
export async function makeSeekable(file: OpenFile): Promise<number | null> {
  const tracks = new Map<number, ReadTrack>();
  let moov: { at: number; data: DataView } | null = null;
  let fragment: { at: number; data: DataView } | null = null;
  let end = 0;
  let fragments = 0;
  for (let at = 0; at + 8 <= file.size; at = end) {
    const head = viewOf(await file.read(at, 16));
    const type = typeAt(head, 4);
    const size = head.getUint32(0) === 1 ? long(head, 8) : head.getUint32(0);
    // What follows the film is what an earlier, interrupted try wrote.
    if (size < 8 || at + size > file.size || (moov && type === 'moov')) break;
    end = at + size;
    if (type === 'moov') {
      const data = viewOf(await file.read(at, size));
      moov = { at, data };
      for (const { body } of boxesIn(data, 8, size)
        .filter((box) => box.type === 'mvex')
        .flatMap((box) => boxesIn(data, box.body, box.end))
        .filter((box) => box.type === 'trex'))
        tracks.set(data.getUint32(body + 4), emptyTrack(data, body + 12));
      if (!tracks.size) return null;
    } else if (type === 'moof') {
      fragment = { at, data: viewOf(await file.read(at, size)) };
    } else if (type === 'mdat' && fragment) {
      // Only now: the last one's media may have been cut off.
      addFragment(fragment.data, fragment.at, tracks);
      fragment = null;
      fragments += 1;
      if (fragments % PAUSE_EVERY === 0) await wait();
    }
  }
  if (!moov || !fragments) return null;
  const { list, seconds } = listOf(moov.data, tracks);
  await file.write(end, list);
  // A full device may keep less than it took. Without the list the film would be lost by what comes now.
  const kept = await file.read(end, list.length);
  if (kept.length < list.length) throw new Error('No space left on the device');
  // From here on all that lies before the new list counts as one block of media. These 16 bytes are the whole change:
  // whenever the app is killed, the file plays.
  const block = new DataView(new ArrayBuffer(16));
  block.setUint32(0, 1);
  block.setUint32(4, 0x6d646174); // "mdat"
  block.setUint32(8, Math.floor((end - moov.at) / 2 ** 32));
  block.setUint32(12, (end - moov.at) % 2 ** 32);
  await file.write(moov.at, new Uint8Array(block.buffer));
  return seconds;
}

const emptyTrack = (data: DataView, at: number): ReadTrack => ({
  defaults: { duration: data.getUint32(at), size: data.getUint32(at + 4), flags: data.getUint32(at + 8) },
  sizes: [],
  durations: [],
  delays: [],
  keys: [],
  chunks: [],
  length: 0,
});

function addFragment(data: DataView, moofAt: number, tracks: Map<number, ReadTrack>): void {
  let next = moofAt;
  for (const part of boxesIn(data, 8, data.byteLength)) {
    if (part.type !== 'traf') continue;
    const header = find(data, part, 'tfhd');
    const track = header && tracks.get(data.getUint32(header.body + 4));
    if (!track) continue;
    const has = data.getUint32(header.body);
    let at = header.body + 8;
    const base = has & 1 ? long(data, at) : moofAt;
    at += (has & 1 ? 8 : 0) + (has & 2 ? 4 : 0);
    const given = (flag: number, otherwise: number) => {
      if (!(has & flag)) return otherwise;
      at += 4;
      return data.getUint32(at - 4);
    };
    const duration = given(8, track.defaults.duration);
    const size = given(16, track.defaults.size);
    const flags = given(32, track.defaults.flags);

    const time = find(data, part, 'tfdt');
    if (time)
      fillGap(track, data.getUint8(time.body) ? long(data, time.body + 4) : data.getUint32(time.body + 4));
    for (const run of boxesIn(data, part.body, part.end))
      if (run.type === 'trun') next = addRun(data, run, track, { duration, size, flags }, base, next);
  }
}

/** A sample lasts until the next one begins, also where the server left something out. */
function fillGap(track: Track, begins: number): void {
  const last = track.durations.length - 1;
  if (last < 0 || begins <= track.length) return;
  track.durations[last] = (track.durations[last] ?? 0) + begins - track.length;
  track.length = begins;
}

/** Answers where the next run begins, should it not say so. */
function addRun(data: DataView, run: Box, track: Track, usual: Defaults, base: number, next: number): number {
  const has = data.getUint32(run.body);
  const samples = data.getUint32(run.body + 4);
  let at = run.body + 8;
  const word = () => {
    at += 4;
    return data.getUint32(at - 4);
  };
  let place = has & 1 ? base + (word() | 0) : next;
  const first = has & 4 ? word() : null;
  if (samples) track.chunks.push({ at: place, samples });
  for (let number = 0; number < samples; number++) {
    const duration = has & 0x100 ? word() : usual.duration;
    const size = has & 0x200 ? word() : usual.size;
    const flags = has & 0x400 ? word() : number === 0 && first !== null ? first : usual.flags;
    track.durations.push(duration);
    track.sizes.push(size);
    track.delays.push(has & 0x800 ? word() | 0 : 0);
    if (!(flags & NOT_A_KEY)) track.keys.push(track.sizes.length);
    track.length += duration;
    place += size;
  }
  return place;
}
