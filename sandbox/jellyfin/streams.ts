import { srtText, vttText } from '../media/captions';
import { Reel } from '../media/film';
import { fragmentAt, fragmentsHead } from '../media/fragments';
import { samplesOf, waveFile } from '../media/samples';
import { transportSegment } from '../media/transport';
import { settingsOf } from './conversion';
import { cuesOf, filmOf, sendFile, soundSeed, storedFile } from './files';
import { findItem } from './items';
import { bitrateOf, fileOf, mediaStreams } from './mediaSource';
import { type Item, type MediaFile, TICKS } from './model';
import { answer, type Call, pathId, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { ServerState } from './state';

const TYPES: Record<string, string> = {
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  mkv: 'video/x-matroska',
  webm: 'video/webm',
  ts: 'video/mp2t',
  mp3: 'audio/mpeg',
  flac: 'audio/flac',
  m4a: 'audio/mp4',
  wav: 'audio/wav',
};

/** Items whose id is known are served to anybody. */
const anyItem = (state: ServerState, c: Call) => state.library.get(pathId(c)) ?? refuse(404);

const typeOf = (c: Call, file: MediaFile) => {
  const asked = /\.(\w+)$/.exec(c.req.path)?.[1] ?? file.container.split(',')[0] ?? '';
  return TYPES[asked] ?? (file.video ? 'video/mp4' : 'audio/mpeg');
};

/** A conversion over plain HTTP: from its start to its end, and no way to jump in it. */
const converted = (c: Call, item: Item, file: MediaFile): Response => {
  const isMp4 = /\.mp4$/i.test(c.req.path);
  const type = file.video ? (isMp4 ? 'video/mp4' : 'video/mp2t') : 'audio/mpeg';
  const headers = { 'Content-Type': type, 'Accept-Ranges': 'none' };
  if (c.req.method === 'HEAD') return c.body(null, 200, headers);
  const query = queryOf(c);
  const start = Math.floor((query.number('startTimeTicks') ?? 0) / TICKS);
  const settings = settingsOf(file, query);
  const whole = file.bpm
    ? waveFile(soundSeed(item), file.bpm, file.runTicks / TICKS, start)
    : storedFile(item, file);
  const reel = new Reel(filmOf(item, file), settings.size);
  // Songs start at a frame, at the latest five seconds before their end.
  let at = file.video
    ? start
    : file.bpm
      ? 0
      : Math.floor(Math.min(start, file.runTicks / TICKS - 5) / 0.024) * 192;
  const { language } = settings;
  const body = new ReadableStream<Uint8Array>(
    {
      start(controller) {
        if (isMp4 && file.video) controller.enqueue(new Uint8Array(fragmentsHead(reel, language)));
      },
      pull(controller) {
        const end = file.video ? reel.film.seconds : whole.length;
        if (at >= end) return controller.close();
        const piece = !file.video
          ? whole.read(at)
          : isMp4
            ? fragmentAt(reel, language, at)
            : transportSegment(reel, language, at, Math.min(at + 2, end));
        at += !file.video ? piece.length : isMp4 ? 1 : 2;
        controller.enqueue(new Uint8Array(piece));
      },
    },
    { highWaterMark: 0 },
  );
  return c.body(body, 200, headers);
};

/** Bare samples, without a WAV file's header. Their rate is what was asked for as the bit rate; without one ffmpeg fails. */
const samples = (c: Call, item: Item, file: MediaFile): Response => {
  const query = queryOf(c);
  const rate = query.number('audioBitRate') ?? refuse(500);
  const seconds = file.runTicks / TICKS;
  const start = Math.min((query.number('startTimeTicks') ?? 0) / TICKS, seconds - 5);
  const read = samplesOf(soundSeed(item), file.bpm, rate);
  let at = Math.round(start * rate);
  const end = Math.round(seconds * rate);
  const body = new ReadableStream<Uint8Array>(
    {
      pull(controller) {
        if (at >= end) return controller.close();
        const piece = read(at, Math.min(rate, end - at));
        at += rate;
        controller.enqueue(new Uint8Array(piece));
      },
    },
    { highWaterMark: 0 },
  );
  return c.body(body, 200, { 'Content-Type': 'audio/wav', 'Accept-Ranges': 'none' });
};

/** Files and subtitles: whoever knows the id gets them. */
export const openStreamRoutes = (routes: Routes, state: ServerState) => {
  const stream = (c: Call) => {
    const item = anyItem(state, c);
    const query = queryOf(c);
    const file = fileOf(item, query.text('mediaSourceId'));
    if (query.flag('static')) return sendFile(c, storedFile(item, file), typeOf(c, file));
    return query.text('audioCodec') === 'pcm_s16le' ? samples(c, item, file) : converted(c, item, file);
  };
  routes.get('/Videos/:id/:file{stream(?:\\.\\w+)?}', stream);
  routes.get('/Audio/:id/:file{stream(?:\\.\\w+)?}', stream);

  const subtitle = (c: Call) => {
    const item = anyItem(state, c);
    const file = fileOf(item, c.req.param('source'));
    const index = Number(c.req.param('index'));
    const format = c.req.param('file')?.split('.')[1] ?? '';
    const cues = cuesOf(item, file, index) ?? refuse(500);
    const codec = mediaStreams(file)[index]?.Codec;
    if (codec === 'PGSSUB' && format !== 'pgssub') refuse(400);
    if (codec === 'DVDSUB') refuse(404);
    const start = Number(c.req.param('start') ?? 0) / TICKS;
    const shift = queryOf(c).flag('copyTimestamps') ? 0 : start;
    const shown = cues
      .filter((cue) => cue.end > start)
      .map((cue) => ({ ...cue, start: Math.max(0, cue.start - shift), end: cue.end - shift }));
    if (format === 'srt') return c.text(srtText(shown));
    if (format === 'json' || format === 'js')
      return answer(c, {
        TrackEvents: shown.map((cue, at) => ({
          Id: String(at + 1),
          Text: cue.text,
          StartPositionTicks: cue.start * TICKS,
          EndPositionTicks: cue.end * TICKS,
        })),
      });
    return c.body(vttText(shown), 200, { 'Content-Type': 'text/vtt; charset=utf-8' });
  };
  routes.get('/Videos/:id/:source/Subtitles/:index/:file{stream\\.\\w+}', subtitle);
  routes.get('/Videos/:id/:source/Subtitles/:index/:start{\\d+}/:file{stream\\.\\w+}', subtitle);
};

/** The whole file for those with a token. */
export const streamRoutes = (routes: Routes, state: ServerState) => {
  /** The song itself when the device takes it, else as MP3. */
  routes.get('/Audio/:id/universal', (c) => {
    const { user } = c.get('caller');
    const item = findItem(state, user, pathId(c));
    const file = fileOf(item, queryOf(c).text('mediaSourceId'));
    const query = queryOf(c);
    const track = file.audio[0];
    const names = file.container.split(',');
    const plays =
      bitrateOf(file) <= (query.number('maxStreamingBitrate') ?? 8_000_000) &&
      query.list('container').some((entry) => {
        const [container, codec] = entry.toLowerCase().split('|');
        return names.includes(container ?? '') && (!codec || codec === track?.codec);
      });
    // Who may have nothing converted gets the song as it is, whatever the device can do with it.
    return plays || !user.policy.EnableAudioPlaybackTranscoding
      ? sendFile(c, storedFile(item, file), typeOf(c, file))
      : converted(c, item, file);
  });

  routes.get('/Items/:id/Download', (c) => {
    const { user } = c.get('caller');
    if (!user.policy.EnableContentDownloading) refuse(403, 'empty');
    const item = findItem(state, user, pathId(c));
    const file = item.files?.[0] ?? refuse(400);
    const name = encodeURIComponent(file.name);
    const headers = { 'Content-Disposition': `attachment; filename*=UTF-8''${name}` };
    return sendFile(c, storedFile(item, file), typeOf(c, file), headers);
  });

  routes.get('/MediaSegments/:id', (c) => {
    const item = findItem(state, c.get('caller').user, pathId(c));
    // Without kinds nothing matches; several come as repeated parameters only.
    const kinds = new URL(c.req.url).searchParams.getAll('includeSegmentTypes');
    const found = (item.segments ?? []).filter((segment) => kinds.includes(segment.kind));
    return answer(c, {
      Items: found.map((segment, at) => ({
        Id: `${item.id.slice(0, 30)}${String(at).padStart(2, '0')}`,
        ItemId: item.id,
        Type: segment.kind,
        StartTicks: segment.start,
        EndTicks: segment.end,
      })),
      TotalRecordCount: found.length,
      StartIndex: 0,
    });
  });
};
