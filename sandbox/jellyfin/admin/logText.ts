import { chance } from '../../seed/random';

export type Level = 'DBG' | 'INF' | 'WRN' | 'ERR';

const two = (number: number) => String(number).padStart(2, '0');
const three = (number: number) => String(number).padStart(3, '0');

/** `[2026-03-01 18:00:01.240 +00:00] [INF] [12] Source.Name: text` */
export const logLine = (at: number, level: Level, thread: number, source: string, text: string) =>
  `[${new Date(at).toISOString().replace('T', ' ').replace('Z', ' +00:00')}] [${level}] [${thread}] ${source}: ${text}\n`;

const SESSIONS = 'Emby.Server.Implementations.Session.SessionManager';
const USERS = 'Jellyfin.Server.Implementations.Users.UserManager';
const DOOR = 'Jellyfin.Api.Auth.CustomAuthenticationHandler';
const SOCKETS = 'Emby.Server.Implementations.HttpServer.WebSocketManager';
const TRANSCODES = 'MediaBrowser.MediaEncoding.Transcoding.TranscodeManager';
const FAULTS = 'Jellyfin.Api.Middleware.ExceptionMiddleware';

const USUAL: readonly [Level, string, string][] = [
  ['INF', DOOR, 'AuthenticationScheme: "CustomAuthentication" was challenged.'],
  ['INF', USERS, 'Authentication request for "family" has succeeded.'],
  [
    'INF',
    SESSIONS,
    'Playback stopped reported by app "Quorvane" "1.4.0" playing "Æther & Öl". Stopped at "1912000" ms',
  ],
  ['INF', SOCKETS, 'WS "192.168.7.31" request'],
  ['INF', SOCKETS, 'WS "192.168.7.31" closed'],
  ['DBG', TRANSCODES, 'Process exited with code 0'],
  [
    'INF',
    TRANSCODES,
    'Deleting partial stream file(s) "/cache/transcodes/5f70bf18a086007016e948b04aed3b82.m3u8"',
  ],
  [
    'WRN',
    'MediaBrowser.Providers.MediaInfo.FFProbeVideoInfo',
    'No chapters in "/media/films/Copper Sky (2016)/Copper Sky.mkv"',
  ],
  ['INF', 'Emby.Server.Implementations.Library.LibraryManager', 'Validating media library'],
];

const TRACE = `System.IO.IOException: Input/output error : '/mnt/attic/series'
   at System.IO.Enumeration.FileSystemEnumerator\`1.Init()
   at System.IO.Enumeration.FileSystemEnumerable\`1..ctor(String directory, FindTransform transform, EnumerationOptions options)
   at Emby.Server.Implementations.IO.ManagedFileSystem.GetFileSystemEntries(String path, Boolean recursive)
`;

/** An hour of a day that is over, in so many lines; one in two hundred is an error with its trace. */
const hourOf = (lines: number): string => {
  const luck = chance(`log ${lines}`);
  const text: string[] = [];
  for (let n = 0; n < lines; n++) {
    const ms = Math.floor((n / lines) * 3600_000);
    const time = `HH:${two(Math.floor(ms / 60_000))}:${two(Math.floor(ms / 1000) % 60)}.${three(ms % 1000)}`;
    const [level, source, said] =
      n % 200 === 150
        ? (['ERR', FAULTS, `Error processing request. URL "GET" "/Items/${n}".`] as const)
        : luck.pick(USUAL);
    text.push(`[YYYY-MM-DD ${time} +00:00] [${level}] [${luck.whole(1, 60)}] ${source}: ${said}\n`);
    if (level === 'ERR') text.push(TRACE);
  }
  return text.join('');
};

/** The log of a whole day, of which no more than an hour is kept. */
export const pastDay = (day: string, linesInAnHour: number) => {
  let hour: string | undefined;
  const text = () => {
    hour ??= hourOf(linesInAnHour);
    return hour;
  };
  return {
    size: () => 24 * Buffer.byteLength(text()),
    *read() {
      for (let n = 0; n < 24; n++) yield text().replace(/YYYY-MM-DD HH/g, `${day} ${two(n)}`);
    },
  };
};

/** What the converter says while it works on a file. */
export const conversionText = (id: string, name: string, path: string): string => {
  const frames = Array.from(
    { length: 40 },
    (_, n) =>
      `frame=${String(n * 140).padStart(5)} fps=276 q=-1.0 size=N/A time=00:${two(Math.floor((n * 6) / 60))}:${two((n * 6) % 60)}.12 bitrate=N/A speed=11.5x    \n`,
  );
  return `${JSON.stringify({ Protocol: 0, Id: id, Path: path, Type: 0, Container: 'mkv', Name: name, IsRemote: false })}

/usr/lib/jellyfin-ffmpeg/ffmpeg -analyzeduration 200M -probesize 1G -i file:"${path}" -map_metadata -1 -map_chapters -1 -threads 0 -map 0:0 -map 0:1 -codec:v:0 libx264 -preset veryfast -crf 23 -codec:a:0 libfdk_aac -f hls -hls_time 3 -hls_playlist_type vod -y "/cache/transcodes/${id}.m3u8"


ffmpeg version 7.1.2-Jellyfin Copyright (c) 2000-2025 the FFmpeg developers
Input #0, matroska,webm, from 'file:${path}':
Stream mapping:
  Stream #0:0 -> #0:0 (hevc (native) -> h264 (libx264))
  Stream #0:1 -> #0:1 (eac3 (native) -> aac (libfdk_aac))
Press [q] to stop, [?] for help
${frames.join('')}video:7553kB audio:4918kB subtitle:0kB other streams:0kB global headers:0kB muxing overhead: unknown
`;
};
