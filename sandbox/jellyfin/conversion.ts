import { sizeOf } from './files';
import { mediaStreams } from './mediaSource';
import type { MediaFile, User } from './model';
import type { Query } from './request';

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
export const settingsOf = (file: MediaFile, query: Query, user?: User): Settings => {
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
