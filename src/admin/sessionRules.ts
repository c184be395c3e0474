import type { BaseItemDto, SessionInfoDto, TranscodingInfo } from '@jellyfin/sdk/lib/generated-client/models';
import { byAlphabet } from '@/basics/alphabet';
import { obeys } from '@/remote/sessions';
import { episodeLabel, joined } from '@/ui/format';
import { formatBitrate, timeOf } from './formats';

const METHOD_LABELS: Record<string, string | undefined> = {
  DirectPlay: 'Direct Play',
  DirectStream: 'Direct Stream',
  Transcode: 'Transcode',
};

const REASON_LABELS: Record<string, string | undefined> = {
  ContainerNotSupported: 'Container not supported',
  VideoCodecNotSupported: 'Video codec not supported',
  AudioCodecNotSupported: 'Audio codec not supported',
  SubtitleCodecNotSupported: 'Subtitle format not supported',
  AudioIsExternal: 'Audio is in a separate file',
  SecondaryAudioNotSupported: 'Second audio track not supported',
  VideoProfileNotSupported: 'Video profile not supported',
  VideoLevelNotSupported: 'Video level not supported',
  VideoResolutionNotSupported: 'Video resolution not supported',
  VideoBitDepthNotSupported: 'Video bit depth not supported',
  VideoFramerateNotSupported: 'Frame rate not supported',
  RefFramesNotSupported: 'Reference frames not supported',
  AnamorphicVideoNotSupported: 'Anamorphic video not supported',
  InterlacedVideoNotSupported: 'Interlaced video not supported',
  AudioChannelsNotSupported: 'Audio channels not supported',
  AudioProfileNotSupported: 'Audio profile not supported',
  AudioSampleRateNotSupported: 'Audio sample rate not supported',
  AudioBitDepthNotSupported: 'Audio bit depth not supported',
  ContainerBitrateExceedsLimit: 'Bitrate is above the limit',
  VideoBitrateNotSupported: 'Video bitrate not supported',
  AudioBitrateNotSupported: 'Audio bitrate not supported',
  UnknownVideoStreamInfo: 'Unknown video stream',
  UnknownAudioStreamInfo: 'Unknown audio stream',
  DirectPlayError: 'Direct Play failed',
  VideoRangeTypeNotSupported: 'HDR type not supported',
  VideoCodecTagNotSupported: 'Video codec tag not supported',
  StreamCountExceedsLimit: 'Too many streams',
  VideoRotationNotSupported: 'Video rotation not supported',
};

/** A reason that came with a newer server is told by its own name. */
const reasonLabel = (reason: string) => REASON_LABELS[reason] ?? reason.replace(/([a-z])([A-Z])/g, '$1 $2');

/** Names what the server converts for a player; it seldom tells. */
export function encodingOf({ DeviceId: deviceId, PlayState }: SessionInfoDto) {
  const { PlaySessionId: playSessionId } = { ...PlayState } as { PlaySessionId?: string };
  return deviceId && playSessionId ? { deviceId, playSessionId } : null;
}

/** What shows of a session's playback. */
type SessionPlayInfo = {
  method: string | null;
  isTranscode: boolean;
  /** Why the server converts. */
  reasons: string | null;
  bitrate: string | null;
  /** From 0 to 1. */
  progress: number | null;
  paused: boolean;
  detail: string | null;
  transcodePercent: number | null;
};

function bitrateOf(item: BaseItemDto, sourceId: string | null | undefined): number | null | undefined {
  const sources = item.MediaSources ?? [];
  const source = sources.find(({ Id }) => Id === sourceId) ?? sources[0];
  // Sessions of today's servers carry no sources.
  return source?.Bitrate ?? item.MediaStreams?.reduce((sum, { BitRate }) => sum + (BitRate ?? 0), 0);
}

const conversion = (kind: string, codec: string | null | undefined, isDirect: boolean | undefined) =>
  codec && (isDirect ? `${kind} ${codec.toUpperCase()} (direct)` : `${kind} → ${codec.toUpperCase()}`);

function conversions(info: TranscodingInfo): string | null {
  const hardware = info.HardwareAccelerationType;
  const text = joined(
    conversion('Video', info.VideoCodec, info.IsVideoDirect),
    conversion('Audio', info.AudioCodec, info.IsAudioDirect),
    hardware && hardware !== 'none' && `HW ${hardware}`,
  );
  return text || null;
}

export function sessionPlayInfo(session: SessionInfoDto): SessionPlayInfo {
  const { NowPlayingItem: item, PlayState: state, TranscodingInfo: info } = session;
  const told = state?.PlayMethod;
  const converts = !!info && !(info.IsVideoDirect && info.IsAudioDirect);
  // An idle session can keep the record of an old conversion.
  const isTranscode = !!item && (told ? told === 'Transcode' : converts);
  const method = told ?? (info && (isTranscode ? 'Transcode' : 'DirectStream'));
  const runTime = item?.RunTimeTicks ?? 0;
  const converted = isTranscode ? info : null;
  const percent = converted?.CompletionPercentage;
  return {
    method: method ? (METHOD_LABELS[method] ?? method) : null,
    isTranscode,
    reasons: converted?.TranscodeReasons?.map(reasonLabel).join(', ') || null,
    bitrate: formatBitrate(info?.Bitrate ?? (item && bitrateOf(item, state?.MediaSourceId))),
    progress: runTime > 0 ? Math.min(1, Math.max(0, (state?.PositionTicks ?? 0) / runTime)) : null,
    paused: state?.IsPaused === true,
    detail: converted ? conversions(converted) : null,
    transcodePercent: percent == null ? null : Math.round(percent),
  };
}

/** What the administrator of that id can do about a session. */
export function powersOver(session: SessionInfoDto, userId: string) {
  const command =
    !!session.NowPlayingItem && session.SupportsMediaControl !== false && obeys(session, userId);
  return {
    command,
    stopTranscode: sessionPlayInfo(session).isTranscode && (command || !!encodingOf(session)),
    message: session.SupportsRemoteControl !== false,
  };
}

const placeOf = ({ UserName, DeviceName, Id }: SessionInfoDto) => `${UserName} ${DeviceName} ${Id}`;

/**
 * Who plays comes first, by name: each second counts as activity of theirs, and their cards would change places under the
 * finger. Of the others the latest active come first.
 */
export const sortSessions = (sessions: readonly SessionInfoDto[]): SessionInfoDto[] =>
  [...sessions].sort((a, b) => {
    if (a.NowPlayingItem && b.NowPlayingItem) return byAlphabet(placeOf(a), placeOf(b));
    if (a.NowPlayingItem || b.NowPlayingItem) return a.NowPlayingItem ? -1 : 1;
    const [timeA, timeB] = [timeOf(a.LastActivityDate), timeOf(b.LastActivityDate)];
    return timeA === null || timeB === null ? 0 : timeB - timeA;
  });

/** The two lines that name what plays. */
export function playingTitles(item: BaseItemDto): { title: string; subtitle: string | null } {
  const { Type, Name, SeriesName, Album, AlbumArtist, Artists, ProductionYear } = item;
  if (Type === 'Episode')
    return { title: SeriesName || Name || 'Episode', subtitle: joined(episodeLabel(item), Name) || null };
  if (Type === 'Audio')
    return { title: Name || 'Track', subtitle: joined(AlbumArtist || Artists?.[0], Album) || null };
  return { title: Name || 'Item', subtitle: ProductionYear ? String(ProductionYear) : null };
}
