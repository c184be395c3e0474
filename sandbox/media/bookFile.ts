import type { VirtualFile } from './filmFile';
import { box, mp4Head } from './mp4';
import { filmSound, soundFramesUntil } from './sound';

type Chapter = { name: string; start: number };

const u64 = (value: number) => {
  const out = Buffer.alloc(8);
  out.writeBigUInt64BE(BigInt(value));
  return out;
};

const chapterList = (chapters: readonly Chapter[]) =>
  box(
    'chpl',
    [1, 0, 0, 0, 0, 0, 0, 0, chapters.length],
    ...chapters.flatMap(({ name, start }) => {
      const text = Buffer.from(name);
      return [u64(start), [text.length], text];
    }),
  );

/** An audiobook in one MP4 file, which alone knows its chapters. */
export const bookFile = (seconds: number, chapters: readonly Chapter[]): VirtualFile => {
  const { frames, size } = filmSound('eng');
  const loop = Buffer.concat(frames);
  const count = soundFramesUntil(seconds);
  const headFor = (start: number) =>
    mp4Head(
      [
        {
          kind: 'sound',
          id: 1,
          language: 'eng',
          sizes: size,
          count,
          runs: [1, count],
          chunks: u64(start),
        },
      ],
      seconds,
      count * size,
      box('udta', chapterList(chapters)),
    );
  const head = headFor(headFor(0).length);
  return {
    length: head.length + count * size,
    read: (at) => (at < head.length ? head.subarray(at) : loop.subarray((at - head.length) % loop.length)),
  };
};
