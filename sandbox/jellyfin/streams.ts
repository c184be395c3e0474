import type { TranscodeReason } from '@jellyfin/sdk/lib/generated-client/models';
import { srtText, vttText } from '../media/captions';
import { Reel } from '../media/film';
import { fragmentAt, fragmentsHead } from '../media/fragments';
import { samplesOf, waveFile } from '../media/samples';
import { transportSegment } from '../media/transport';
import type { Encodings } from './encodings';
import { cuesOf, filmOf, sendFile, sizeOf, soundSeed, storedFile } from './files';
import { readId } from './ids';
import { findItem } from './items';
import { bitrateOf, mediaStreams, versionsOf } from './mediaSource';
import { type Item, type MediaFile, TICKS, type User } from './model';
import { answer, type Call, pathId, Query, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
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

const fileOf = (item: Item, sourceId: string | undefined): MediaFile => {
  const files = item.files ? versionsOf(item) : refuse(404);
  return (sourceId ? files.find((file) => file.id === readId(sourceId)) : files[0]) ?? refuse(400);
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

type Settings = {
  size: { width: number; height: number };
  copied: boolean;
  copiesSound: boolean;
  language?: string;
  burnt?: number;
};

/** Greatest width for a bit rate, in Mbit/s. */
const WIDTHS: [number, number][] = [
  [0.365, 416],
  [0.73, 640],
  [1.1, 768],
  [3, 960],
  [6, 1280],
  [13.5, 1920],
  [28, 2560],
  [50, 3840],
];

/** Of an account that may not have videos converted the picture is copied, whether the device can show it or not. */
const settingsOf = (file: MediaFile, query: Query, user?: User): Settings => {
  const source = sizeOf(file);
  const streams = mediaStreams(file);
  const sound =
    streams.find((stream) => stream.Index === query.number('audioStreamIndex')) ??
    streams.find((stream) => stream.Type === 'Audio');
  const burning =
    (query.text('subtitleMethod') ?? 'Encode') === 'Encode' ? query.number('subtitleStreamIndex') : undefined;
  const mayConvert = user?.policy.EnableVideoPlaybackTranscoding !== false;
  const burnt = mayConvert && burning !== undefined && burning >= 0 ? burning : undefined;
  const rate = query.number('videoBitrate') ?? 50_000_000;
  const accepted = query.list('videoCodec');
  const copied =
    !mayConvert ||
    (burnt === undefined &&
      query.flag('allowVideoStreamCopy') !== false &&
      rate >= (file.video?.bitrate ?? 0) &&
      (!accepted.length || accepted.includes(file.video?.codec ?? '')));
  const sounds = query.list('audioCodec');
  const copiesSound =
    query.flag('allowAudioStreamCopy') !== false &&
    (sounds.includes('copy') || sounds.includes(sound?.Codec ?? ''));
  const more = { copied, copiesSound, language: sound?.Language ?? undefined, burnt };
  if (copied) return { size: source, ...more };
  const mbit = rate / 1e6;
  const worth = mbit * (mbit <= 0.5 ? 4 : mbit <= 1 ? 3 : mbit <= 2 ? 2.5 : mbit <= 3 ? 2 : 1);
  const allowed =
    rate < (file.video?.bitrate ?? 0) ? (WIDTHS.find(([most]) => worth <= most)?.[1] ?? 3840) : 3840;
  // This machine's pictures are raw, so nothing above 1080 lines is converted.
  const width = Math.min(source.width, allowed, query.number('maxWidth') ?? 1920, 1920);
  return { size: { width, height: Math.round((width * source.height) / source.width / 2) * 2 }, ...more };
};

/** HLS, and the whole file for those with a token. */
export const streamRoutes = (
  routes: Routes,
  state: ServerState,
  encodings: Encodings,
  sessions: Sessions,
) => {
  const playlist = (text: string, c: Call) =>
    c.body(text, 200, { 'Content-Type': 'application/vnd.apple.mpegurl' });
  const rawQuery = (c: Call) => c.req.url.slice(c.req.url.indexOf('?') + 1);

  /** The inner address carries the query of the outer one, with the real choice of sound. */
  routes.get('/Videos/:id/master.m3u8', (c) => {
    const { user } = c.get('caller');
    const item = findItem(state, user, pathId(c));
    const query = queryOf(c);
    const file = fileOf(item, query.text('mediaSourceId') ?? refuse(400));
    const { size, copied, copiesSound } = settingsOf(file, query, user);
    const rate = copied
      ? bitrateOf(file)
      : Math.min(query.number('videoBitrate') ?? 8_000_000, 8_000_000) + 192_000;
    const lines = [
      '#EXTM3U',
      `#EXT-X-STREAM-INF:BANDWIDTH=${rate},AVERAGE-BANDWIDTH=${rate},VIDEO-RANGE=SDR,CODECS="avc1.640029,mp4a.40.2",RESOLUTION=${size.width}x${size.height},FRAME-RATE=24`,
      `main.m3u8?${rawQuery(c).replace(/(^|&)AudioCodec=[^&]*/i, `$1AudioCodec=${copiesSound ? 'copy' : 'aac'}`)}`,
    ];
    return playlist(`${lines.join('\n')}\n`, c);
  });

  const pieceLength = (query: Query, copied: boolean) => query.number('segmentLength') ?? (copied ? 6 : 3);

  routes.get('/Videos/:id/main.m3u8', (c) => {
    const { user } = c.get('caller');
    const item = findItem(state, user, pathId(c));
    const query = queryOf(c);
    const file = fileOf(item, query.text('mediaSourceId') ?? refuse(400));
    const length = pieceLength(query, settingsOf(file, query, user).copied);
    const { seconds } = filmOf(item, file);
    const lines = [
      '#EXTM3U',
      '#EXT-X-PLAYLIST-TYPE:VOD',
      '#EXT-X-VERSION:3',
      `#EXT-X-TARGETDURATION:${length}`,
      '#EXT-X-MEDIA-SEQUENCE:0',
    ];
    for (let at = 0, start = 0; start < seconds; at++, start += length) {
      const lasts = Math.min(length, seconds - start);
      lines.push(
        `#EXTINF:${lasts.toFixed(6)}, nodesc`,
        `hls1/main/${at}.ts?${rawQuery(c)}&runtimeTicks=${start * TICKS}&actualSegmentLengthTicks=${lasts * TICKS}`,
      );
    }
    return playlist(`${lines.join('\n')}\n#EXT-X-ENDLIST\n`, c);
  });

  routes.get('/Videos/:id/hls1/:list/:file{\\d+\\.ts}', (c) => {
    const { user } = c.get('caller');
    const item = findItem(state, user, pathId(c));
    const query = queryOf(c);
    const start = query.number('runtimeTicks') ?? refuse(400);
    const lasts = query.number('actualSegmentLengthTicks') ?? refuse(400);
    if ((query.number('startTimeTicks') ?? 0) > 0) refuse(400);
    const file = fileOf(item, query.text('mediaSourceId'));
    // A running transcode keeps the settings it began with.
    const playSession = query.text('playSessionId');
    const running = new Query(encodings.start(playSession, c.req.url));
    state.admin.logs.converts(item, playSession);
    const { size, language, burnt, copied, copiesSound } = settingsOf(file, running, user);
    const isFirst = encodings.startsWith(playSession, start, start + lasts);
    if (isFirst)
      sessions.converts(c.get('caller').token.deviceId, {
        info: {
          AudioCodec: copiesSound ? file.audio[0]?.codec : 'aac',
          VideoCodec: copied ? file.video?.codec : 'h264',
          Container: 'ts',
          IsVideoDirect: copied,
          IsAudioDirect: copiesSound,
          Bitrate: (running.number('videoBitrate') ?? 0) + (running.number('audioBitrate') ?? 0),
          Framerate: 264,
          Width: size.width,
          Height: size.height,
          AudioChannels: 2,
          HardwareAccelerationType: 'none',
          TranscodeReasons: running.list('transcodeReasons') as TranscodeReason[],
        },
        at: state.now(),
        position: start,
        runTicks: item.runTicks ?? 0,
      });
    const cues = burnt === undefined ? null : cuesOf(item, file, burnt);
    const caption = cues
      ? (second: number) =>
          cues
            .find((cue) => cue.start <= second && cue.end > second)
            ?.text.replace(/\n|<[^>]*>|\{[^}]*\}/g, ' ')
      : undefined;
    const segment = transportSegment(
      new Reel(filmOf(item, file), size, caption),
      language,
      Math.floor(start / TICKS),
      Math.floor((start + lasts) / TICKS),
      // Beside a picture that is made anew, sound that is handed on begins at the file's key frame before.
      isFirst && copiesSound && !copied,
    );
    return c.body(new Uint8Array(segment), 200, { 'Content-Type': 'video/mp2t', 'Accept-Ranges': 'bytes' });
  });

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
