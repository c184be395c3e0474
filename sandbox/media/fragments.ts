import { RATE, type Reel, SHOT } from './film';
import { box, movieBoxes, u32 } from './mp4';
import { filmSound, SOUND_FRAME, soundFramesUntil } from './sound';

/**
 * A film as a server sends it while it converts: MP4 in fragments of a second, with no list of what follows. Pictures are
 * track 1, the sound is track 2.
 */
export const fragmentsHead = (reel: Reel, language: string | undefined): Buffer => {
  const nothing = { sizes: 0, count: 0, runs: [], chunks: Buffer.alloc(0) };
  return movieBoxes(
    [
      { kind: 'video', id: 1, size: reel.size, rate: RATE, keys: [], ...nothing },
      { kind: 'sound', id: 2, language, ...nothing },
    ],
    0,
    box(
      'mvex',
      box('trex', u32(0, 1, 1, 1, 0, 0x10000)),
      box('trex', u32(0, 2, 1, SOUND_FRAME, filmSound(language).size, 0)),
    ),
  );
};

export const fragmentAt = (reel: Reel, language: string | undefined, second: number): Buffer => {
  const pictures = Array.from({ length: RATE }, (_, picture) => {
    const frame = reel.frame(second, picture, (second % SHOT) * RATE + picture);
    return Buffer.concat([u32(frame.length), frame]);
  });
  const sound = filmSound(language);
  const [from, to] = [soundFramesUntil(second), soundFramesUntil(second + 1)];
  const heard = Array.from(
    { length: to - from },
    (_, at) => sound.frames[(from + at) % sound.frames.length] as Buffer,
  );
  const shown = Buffer.concat(pictures);

  const moof = (size: number): Buffer => {
    const first = second % SHOT ? 0x10000 : 0;
    return box(
      'moof',
      box('mfhd', u32(0, second + 1)),
      box(
        'traf',
        box('tfhd', u32(0x20000, 1)),
        box('tfdt', u32(0, second * RATE)),
        // Where the pictures begin, what the first one is, and the size of each.
        box('trun', u32(0x205, RATE, size + 8, first, ...pictures.map(({ length }) => length))),
      ),
      box(
        'traf',
        box('tfhd', u32(0x20000, 2)),
        box('tfdt', u32(0, from * SOUND_FRAME)),
        box('trun', u32(1, heard.length, size + 8 + shown.length)),
      ),
    );
  };
  return Buffer.concat([moof(moof(0).length), box('mdat', shown, ...heard)]);
};
