import { describeError } from '@/accounts/errors';
import { ticksToSeconds } from '@/api/ticks';
import { mp3Length } from '@/downloads/mp3Length';
import { find, long, typeAt, viewOf } from '@/downloads/mp4Boxes';
import type { DownloadRecord } from '@/downloads/records';
import { makeSeekable } from '@/downloads/seekableMp4';
import { type OpenFile, openFile, remove, sizeOf } from '@/platform/files';
import { isCutShort } from '@/playback/cutShort';
import { extrasOf } from './late';

// What is left to do once all bytes of a file are there. After a restart it is all done again.

const TOO_SHORT = 'The server stopped converting this file too early';

/** Films hold subtitles and sounds that may last longer than the picture. */
const FILM_TOLERANCE_S = 30;

export const isMp4 = ({ kind, mediaFile }: DownloadRecord) => kind === 'video' && /\.mp4$/i.test(mediaFile);
const isConvertedSong = ({ method, mediaFile }: DownloadRecord) =>
  method === 'transcode' && /\.mp3$/i.test(mediaFile);
/** How much a conversion comes to is a guess until the end, but the file itself says how long it plays. */
export const tellsLength = (record: DownloadRecord) => isMp4(record) || isConvertedSong(record);

/** Gives what the record is to know of its files. Throws a text for the user. */
export async function finish(
  record: DownloadRecord,
): Promise<Partial<DownloadRecord> & { bytesDone: number }> {
  const path = `${record.dir}/${record.mediaFile}`;
  if (!record.mediaFile || !(await sizeOf(path))) throw new Error('The file is empty');
  const seconds = isMp4(record)
    ? await seekable(path)
    : isConvertedSong(record)
      ? await withFile(path, mp3Length)
      : null;
  if (seconds !== null && isBroken(record, seconds)) {
    await remove(path);
    throw new Error(TOO_SHORT);
  }
  const extras = await extrasOf({ ...record, images: {}, subtitles: [], hasLyrics: false });
  return { ...extras, bytesDone: await sizeOf(path) };
}

const isBroken = ({ method, item, kind }: DownloadRecord, seconds: number): boolean =>
  method === 'transcode' &&
  isCutShort(seconds, ticksToSeconds(item.RunTimeTicks), kind === 'video' ? FILM_TOLERANCE_S : undefined);

/** Lets a player seek in the film, and gives its length in seconds; null when the file is beyond that. */
export async function seekable(path: string): Promise<number | null> {
  try {
    return (await withFile(path, makeSeekable)) ?? (await withFile(path, secondsOf));
  } catch (error) {
    console.warn('[downloads] could not make the file seekable:', describeError(error).title);
    return null;
  }
}

async function withFile<T>(path: string, work: (file: OpenFile) => Promise<T>): Promise<T> {
  const file = await openFile(path);
  try {
    return await work(file);
  } finally {
    await file.close();
  }
}

/** The length that the film's own head names. */
async function secondsOf(file: OpenFile): Promise<number | null> {
  for (let at = 0; at + 16 <= file.size; ) {
    const head = viewOf(await file.read(at, 16));
    const size = head.getUint32(0) === 1 ? long(head, 8) : head.getUint32(0);
    if (size < 8) return null;
    if (typeAt(head, 4) === 'moov') {
      const data = viewOf(await file.read(at, size));
      const movie = find(data, { type: 'moov', at: 0, body: 8, end: data.byteLength }, 'mvhd');
      if (!movie) return null;
      const isLong = data.getUint8(movie.body) === 1;
      const scaleAt = movie.body + (isLong ? 20 : 12);
      const length = isLong ? long(data, scaleAt + 4) : data.getUint32(scaleAt + 4);
      return length / data.getUint32(scaleAt);
    }
    at += size;
  }
  return null;
}
