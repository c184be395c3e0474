import { bookFile } from '../media/bookFile';
import { type Cue, cuesFor } from '../media/captions';
import { type Film, Reel } from '../media/film';
import { filmFile, padded, type VirtualFile } from '../media/filmFile';
import type { Size } from '../media/h264';
import { waveFile } from '../media/samples';
import { songFile } from '../media/sound';
import { bytesOf, mediaStreams } from './mediaSource';
import { type Item, type MediaFile, TICKS } from './model';
import type { Call } from './request';

/** What the files of items hold, whatever their records say: films are H.264 with AAC, songs are MP3 or WAV. */
export const filmOf = (item: Item, file: MediaFile): Film => ({
  name: item.name,
  art: item.art,
  seconds: Math.max(1, Math.floor(file.runTicks / TICKS)),
});

export const sizeOf = (file: MediaFile): Size => ({
  width: file.video?.width ?? 1280,
  height: file.video?.height ?? 720,
});

const open = new Map<string, VirtualFile>();

/** Songs of an album sound alike. */
export const soundSeed = (item: Item) => item.albumId ?? item.id;

export const storedFile = (item: Item, file: MediaFile): VirtualFile => {
  const seconds = file.runTicks / TICKS;
  if (file.bpm) return waveFile(soundSeed(item), file.bpm, seconds);
  if (item.chapters && !file.video) return bookFile(seconds, item.chapters);
  if (!file.video) return songFile(soundSeed(item), seconds);
  const known = open.get(file.id);
  if (known) return known;
  const film = filmFile(
    new Reel(filmOf(item, file), sizeOf(file)),
    file.audio.map((track) => track.language),
  );
  const made = padded(film, bytesOf(file));
  for (const old of [...open.keys()].slice(0, -7)) open.delete(old);
  open.set(file.id, made);
  return made;
};

/** The lines of a subtitle; null when the stream is none. */
export const cuesOf = (item: Item, file: MediaFile, index: number): Cue[] | null => {
  const stream = mediaStreams(file).find((one) => one.Index === index);
  if (stream?.Type !== 'Subtitle') return null;
  const cues = cuesFor(item.id, stream.Language ?? undefined, file.runTicks / TICKS, stream.IsForced);
  if (stream.Codec !== 'ass') return cues;
  // Styled files keep their marks when they are turned into plain text.
  return cues.map((cue, at) => (at % 5 === 2 ? { ...cue, text: `{\\an8}${cue.text}` } : cue));
};

const CHANGED_AT = 'Sun, 01 Jun 2025 20:00:00 GMT';

/** Answers with a file or the asked part of it. */
export const sendFile = (
  c: Call,
  file: VirtualFile,
  type: string,
  more: Record<string, string> = {},
): Response => {
  // Of a file that has changed since, whoever goes on gets all anew.
  const isSame = [undefined, CHANGED_AT].includes(c.req.header('If-Range'));
  const range = isSame ? /^bytes=(\d*)-(\d*)$/.exec(c.req.header('Range') ?? '') : null;
  const from = range ? (range[1] ? Number(range[1]) : Math.max(0, file.length - Number(range[2]))) : 0;
  const to = Math.min(range?.[1] && range[2] ? Number(range[2]) : file.length - 1, file.length - 1);
  const headers = {
    'Content-Type': type,
    'Accept-Ranges': 'bytes',
    'Last-Modified': CHANGED_AT,
    ...more,
  };
  if (from > to) return c.body(null, 416, { ...headers, 'Content-Range': `bytes */${file.length}` });
  const sent = {
    ...headers,
    'Content-Length': String(to + 1 - from),
    ...(range ? { 'Content-Range': `bytes ${from}-${to}/${file.length}` } : {}),
  };
  const status = range ? 206 : 200;
  return c.req.method === 'HEAD'
    ? c.body(null, status, sent)
    : c.body(bytes(file, from, to + 1), status, sent);
};

/** Reads as fast as the other side takes it. */
const bytes = (file: VirtualFile, from: number, to: number): ReadableStream<Uint8Array> => {
  let at = from;
  return new ReadableStream<Uint8Array>(
    {
      pull(controller) {
        if (at >= to) return controller.close();
        const piece = file.read(at).subarray(0, Math.min(to - at, 1_000_000));
        at += piece.length;
        controller.enqueue(new Uint8Array(piece));
      },
    },
    { highWaterMark: 0 },
  );
};
