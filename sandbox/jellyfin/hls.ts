import type { TranscodeReason } from '@jellyfin/sdk/lib/generated-client/models';
import { Reel, SHOT } from '../media/film';
import { transportSegment } from '../media/transport';
import { settingsOf } from './conversion';
import type { Encodings } from './encodings';
import { cuesOf, filmOf } from './files';
import { findItem } from './items';
import { bitrateOf, fileOf } from './mediaSource';
import { TICKS } from './model';
import { type Call, pathId, Query, queryOf, refuse } from './request';
import type { Routes } from './routes';
import type { Sessions } from './sessions';
import type { ServerState } from './state';

/** Films converted while they play, in pieces of some seconds. */
export const hlsRoutes = (routes: Routes, state: ServerState, encodings: Encodings, sessions: Sessions) => {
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
    const from = Math.floor(start / TICKS);
    const segment = transportSegment(
      new Reel(filmOf(item, file), size, caption),
      language,
      // A picture that is handed on begins at a key frame, wherever the list has the piece begin.
      isFirst && copied ? from - (from % SHOT) : from,
      Math.floor((start + lasts) / TICKS),
      // Beside a picture that is made anew, sound that is handed on begins at the file's key frame before.
      isFirst && copiesSound && !copied,
    );
    return c.body(new Uint8Array(segment), 200, { 'Content-Type': 'video/mp2t', 'Accept-Ranges': 'bytes' });
  });
};
