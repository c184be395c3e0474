import type {
  DeviceProfile,
  MediaSourceInfo,
  MediaStream,
  PlaybackInfoDto,
  PlayMethod,
} from '@jellyfin/sdk/lib/generated-client/models';
import { pathId } from '@/accounts/client';
import { paramsOf, queryOf, type StreamServer, streamAddress } from './streamAddress';

export type AudioOption = { index: number; label: string; language: string | null; isDefault: boolean };
export type SubtitleOption = AudioOption & {
  isForced: boolean;
  isText: boolean;
  /** Where its text is read; null for a subtitle that only the server can draw. */
  url: string | null;
  isExternal: boolean;
};

/** Bit rates in bit/s. */
export type VideoInfo = {
  width: number;
  height: number;
  bitrate: number | null;
  frameRate: number | null;
  codec: string | null;
  range?: string | null;
};

/** What a conversion aims at, and the server's codes for why it converts. */
export type TranscodeTarget = {
  maxWidth: number | null;
  maxHeight: number | null;
  videoBitrate: number | null;
  reasons: string[];
};

/** How a title streams. Track indexes are the server's. */
export type StreamPlan = {
  url: string;
  isHls: boolean;
  playMethod: PlayMethod;
  mediaSourceId: string;
  playSessionId: string | null;
  /** Of a channel that the server has opened, and closes when the reports that name it end. */
  liveStreamId?: string | null;
  audio: AudioOption[];
  subtitles: SubtitleOption[];
  audioIndex: number | null;
  subtitleIndex: number | null;
  /** The server draws a subtitle into the picture. */
  burnedSubtitle: boolean;
  target?: TranscodeTarget;
  /** The audio codec that a conversion hands on unchanged. */
  copiedAudio?: string | null;
  original: VideoInfo | null;
  isLocal?: boolean;
  fromPeer?: boolean;
};

/** A stream of which nothing is known but its address. */
export const NO_PLAN: StreamPlan = {
  url: '',
  isHls: false,
  playMethod: 'DirectPlay',
  mediaSourceId: '',
  playSessionId: null,
  audio: [],
  subtitles: [],
  audioIndex: null,
  subtitleIndex: null,
  burnedSubtitle: false,
  original: null,
};

type Tracks = { audioIndex?: number | null; subtitleIndex?: number | null };

export const playbackInfoBody = (
  request: Tracks & {
    userId: string;
    profile: DeviceProfile;
    maxBitrate: number;
    startTicks?: number;
    mediaSourceId?: string | null;
    /** Ask for a stream that the server prepares, even when the file would play as it is. */
    forceStream?: boolean;
  },
): PlaybackInfoDto => ({
  UserId: request.userId,
  DeviceProfile: request.profile,
  MaxStreamingBitrate: request.maxBitrate,
  StartTimeTicks: request.startTicks ?? 0,
  MediaSourceId: request.mediaSourceId ?? undefined,
  AudioStreamIndex: request.audioIndex ?? undefined,
  SubtitleStreamIndex: request.subtitleIndex ?? -1,
  EnableDirectPlay: !request.forceStream,
  // Off, the server would also refuse accounts that may have files repackaged but not converted.
  EnableDirectStream: true,
  EnableTranscoding: true,
  AllowVideoStreamCopy: true,
  AllowAudioStreamCopy: true,
  AutoOpenLiveStream: true,
  AlwaysBurnInSubtitleWhenTranscoding: false,
});

export const pickSource = (
  sources: MediaSourceInfo[] | null | undefined,
  mediaSourceId?: string | null,
): MediaSourceInfo | null => sources?.find((source) => source.Id === mediaSourceId) ?? sources?.[0] ?? null;

function directPlayUrl(
  server: StreamServer,
  itemId: string,
  source: MediaSourceInfo,
  playSessionId: string | null,
): string {
  // A member of older servers; the API library no longer knows it.
  const { DirectStreamUrl } = source as { DirectStreamUrl?: string | null };
  if (DirectStreamUrl) return streamAddress(server, DirectStreamUrl);
  const container = source.Container?.split(',')[0] || 'mp4';
  const query = queryOf({
    static: 'true',
    mediaSourceId: source.Id || itemId,
    playSessionId,
    deviceId: server.deviceId,
    Tag: source.ETag,
  });
  return streamAddress(server, `/Videos/${pathId(itemId)}/stream.${container}?${query}`);
}

type WithStreams = Pick<MediaSourceInfo, 'MediaStreams'>;

const streamsOf = ({ MediaStreams }: WithStreams, type: MediaStream['Type']) =>
  (MediaStreams ?? []).flatMap((stream) =>
    stream.Type === type && typeof stream.Index === 'number' ? [{ ...stream, Index: stream.Index }] : [],
  );

const optionOf = (stream: MediaStream & { Index: number }, place: number): AudioOption => ({
  index: stream.Index,
  label:
    stream.DisplayTitle ||
    stream.Title ||
    stream.Language ||
    `${stream.Type === 'Audio' ? 'Track' : 'Subtitle'} ${place + 1}`,
  language: stream.Language ?? null,
  isDefault: !!stream.IsDefault,
});

export const trackOptions = (source: WithStreams, type: 'Audio' | 'Subtitle'): AudioOption[] =>
  streamsOf(source, type).map(optionOf);
export const audioOptions = (source: WithStreams): AudioOption[] => trackOptions(source, 'Audio');

const subtitleOptions = (server: StreamServer, source: MediaSourceInfo): SubtitleOption[] =>
  streamsOf(source, 'Subtitle').map((stream, i) => {
    const isText = stream.IsTextSubtitleStream !== false;
    return {
      ...optionOf(stream, i),
      isForced: !!stream.IsForced,
      isText,
      url: subtitleUrl(server, source, stream, isText),
      isExternal: !!stream.IsExternal,
    };
  });

function subtitleUrl(
  server: StreamServer,
  { Id, IsInfiniteStream }: MediaSourceInfo,
  stream: MediaStream,
  isText: boolean,
): string | null {
  if (stream.DeliveryMethod === 'External' && stream.DeliveryUrl)
    return streamAddress(server, stream.DeliveryUrl);
  // The server names no address for styled subtitles (ASS), yet gives their text when asked.
  if (!isText || !Id || IsInfiniteStream) return null;
  const id = pathId(Id);
  return streamAddress(server, `/Videos/${id}/${id}/Subtitles/${stream.Index}/0/Stream.vtt`);
}

/**
 * Whether the server prepares a stream. To an account that may not have files repackaged it names one of no format, which
 * begins at 0 wherever it is cut, and can't be sought in.
 */
export const isConverted = ({ TranscodingUrl, TranscodingSubProtocol }: MediaSourceInfo): boolean =>
  !!TranscodingUrl &&
  (TranscodingSubProtocol?.toLowerCase() === 'hls' || /\.m3u8(\?|$)/i.test(TranscodingUrl));

/** Why the server converts the picture, and not only the sound or the container. */
const PICTURE_REASON = /^(Video|Subtitle|Interlaced|Anamorphic|RefFrames|ContainerBitrate|UnknownVideo)/;

/** Throws a text for the user when the server offers no stream. */
export function planStream(
  server: StreamServer,
  itemId: string,
  source: MediaSourceInfo,
  playSessionId: string | null,
  wanted: Tracks = {},
): StreamPlan {
  const audio = audioOptions(source);
  const audioIndex = wanted.audioIndex ?? source.DefaultAudioStreamIndex ?? audio[0]?.index ?? null;
  const subtitleIndex = (wanted.subtitleIndex ?? -1) < 0 ? null : (wanted.subtitleIndex ?? null);
  const common = {
    mediaSourceId: source.Id || itemId,
    playSessionId,
    liveStreamId: source.LiveStreamId,
    audio,
    subtitles: subtitleOptions(server, source),
    audioIndex,
    subtitleIndex,
    original: originalVideo(source),
  };
  const { TranscodingUrl } = source;
  if (source.SupportsDirectPlay || (source.SupportsDirectStream && !TranscodingUrl))
    return {
      ...common,
      url: directPlayUrl(server, itemId, source, playSessionId),
      isHls: false,
      playMethod: source.SupportsDirectPlay ? 'DirectPlay' : 'DirectStream',
      burnedSubtitle: false,
    };
  if (!TranscodingUrl || !isConverted(source))
    throw new Error('The server cannot stream this file to this device.');
  const params = paramsOf(TranscodingUrl);
  const target = transcodeTarget(TranscodingUrl);
  // Sound that is handed on begins at the key frame before, up to 10 s early: the player then counts from there, and the
  // picture comes late, or never.
  const encodesPicture =
    params.has('subtitlestreamindex') || target.reasons.some((reason) => PICTURE_REASON.test(reason));
  const url = streamAddress(
    server,
    encodesPicture ? `${TranscodingUrl}&allowAudioStreamCopy=false` : TranscodingUrl,
  );
  const codec = source.MediaStreams?.find(
    (it) => it.Type === 'Audio' && it.Index === audioIndex,
  )?.Codec?.toLowerCase();
  const codecs = params.get('audiocodec')?.toLowerCase().split(',');
  return {
    ...common,
    url,
    isHls: true,
    playMethod: 'Transcode',
    burnedSubtitle: params.has('subtitlestreamindex'),
    target,
    copiedAudio: !encodesPicture && codec && codecs?.includes(codec) ? codec : null,
  };
}

export function transcodeTarget(transcodingUrl: string): TranscodeTarget {
  const params = paramsOf(transcodingUrl);
  const number = (name: string) => {
    const value = Number(params.get(name));
    return Number.isFinite(value) && value > 0 ? value : null;
  };
  return {
    maxWidth: number('maxwidth'),
    maxHeight: number('maxheight'),
    videoBitrate: number('videobitrate'),
    reasons: (params.get('transcodereasons') ?? '')
      .split(',')
      .map((reason) => reason.trim())
      .filter(Boolean),
  };
}

function originalVideo(source: MediaSourceInfo): VideoInfo | null {
  const stream = source.MediaStreams?.find(({ Type }) => Type === 'Video');
  if (!stream?.Width || !stream.Height) return null;
  return {
    width: stream.Width,
    height: stream.Height,
    bitrate: stream.BitRate ?? source.Bitrate ?? null,
    frameRate: stream.RealFrameRate ?? stream.AverageFrameRate ?? null,
    codec: stream.Codec ?? null,
    range: stream.VideoRangeType ?? null,
  };
}

/** What is heard and read of one file, in the numbers of another of the same film. Null where it has no such track. */
export function tracksAsIn(
  { audio, subtitles, audioIndex, subtitleIndex }: StreamPlan,
  other: StreamPlan,
): Pick<StreamPlan, 'audioIndex' | 'subtitleIndex'> {
  type Option = AudioOption & { isForced?: boolean };
  const same = (all: Option[], index: number | null, others: Option[]) => {
    const chosen = all.find((option) => option.index === index);
    const alike = others.filter(
      ({ language, isForced }) => language === chosen?.language && isForced === chosen.isForced,
    );
    return (alike.find(({ label }) => label === chosen?.label) ?? alike[0])?.index ?? null;
  };
  return {
    audioIndex: same(audio, audioIndex, other.audio),
    subtitleIndex: same(subtitles, subtitleIndex, other.subtitles),
  };
}

/** The track that a file sounds in by itself. */
export const usualAudio = (audio: AudioOption[]): AudioOption | undefined =>
  audio.find((option) => option.isDefault) ?? audio[0];

/** A player that takes the file's own default track needs another stream for any other one. */
export function audioSwitchNeedsStream(
  { playMethod, audio }: Pick<StreamPlan, 'playMethod' | 'audio'>,
  audioIndex: number | null,
): boolean {
  if (playMethod === 'Transcode') return true;
  const usual = usualAudio(audio);
  return !!usual && usual.index !== audioIndex;
}

/** After such a stream fails, the device may still play it with its Dolby sound converted. */
export const dolbyAudioFallback = ({ isHls, isLocal, copiedAudio }: StreamPlan): boolean =>
  isHls && !isLocal && (copiedAudio === 'ac3' || copiedAudio === 'eac3');
