import type {
  CodecProfile,
  DeviceProfile,
  MediaSourceInfo,
  MediaStream,
  ProfileCondition,
  TranscodeReason,
  TranscodingProfile,
} from '@jellyfin/sdk/lib/generated-client/models';

export type Rights = { convertVideo: boolean; convertAudio: boolean; repackage: boolean };
export type Ask = {
  profile: DeviceProfile;
  maxBitrate: number;
  directPlay: boolean;
  directStream: boolean;
  /** Absent where the server doesn't look at the sound. */
  audio?: MediaStream;
  subtitle?: MediaStream;
  rights: Rights;
};
export type Decision =
  | { kind: 'direct'; container: string }
  | {
      kind: 'transcode';
      profile: TranscodingProfile;
      reasons: TranscodeReason[];
      burnSubtitle: boolean;
    }
  | { kind: 'nothing' };

const split = (list: string | null | undefined) =>
  (list ?? '')
    .split(',')
    .map((name) => name.trim().toLowerCase())
    .filter(Boolean);

/** An empty list accepts everything, a leading "-" excludes. */
const accepts = (list: string | null | undefined, value: string | null | undefined): boolean => {
  const names = split(list?.replace(/^-/, ''));
  if (!names.length) return true;
  const found = split(value).some((name) => names.includes(name));
  return list?.startsWith('-') ? !found : found;
};

/** Decides as the server does: play the file, repackage or convert it, or give up. */
export const decide = (source: MediaSourceInfo, ask: Ask): Decision => {
  const { profile, rights } = ask;
  const kind = source.MediaStreams?.some((stream) => stream.Type === 'Video') ? 'Video' : 'Audio';
  const video = source.MediaStreams?.find((stream) => stream.Type === 'Video');
  const subtitle = kind === 'Video' ? ask.subtitle : undefined;
  const burnSubtitle = subtitle !== undefined && deliveryOf(subtitle, profile) === 'Encode';

  const plays = (profile.DirectPlayProfiles ?? []).filter((one) => one.Type === kind);
  const failures = plays.map((one): TranscodeReason[] => [
    ...(accepts(one.Container, source.Container) ? [] : (['ContainerNotSupported'] as const)),
    ...(!video || accepts(one.VideoCodec, video.Codec) ? [] : (['VideoCodecNotSupported'] as const)),
    ...(!ask.audio || accepts(one.AudioCodec, ask.audio.Codec) ? [] : (['AudioCodecNotSupported'] as const)),
  ]);
  // The profile that comes nearest tells the reasons: one that takes the container before all others.
  const nearest = failures.reduce<TranscodeReason[] | undefined>(
    (best, one) => (!best || weight(one) < weight(best) ? one : best),
    undefined,
  ) ?? ['ContainerNotSupported'];
  const videoReasons = video ? conditionReasons(profile.CodecProfiles, 'Video', video) : [];
  const audioReasons = ask.audio
    ? conditionReasons(profile.CodecProfiles, kind === 'Video' ? 'VideoAudio' : 'Audio', ask.audio)
    : [];
  let reasons = [...new Set([...nearest, ...videoReasons, ...audioReasons])];
  if (burnSubtitle) reasons.push('SubtitleCodecNotSupported');
  const tooBig = (source.Bitrate ?? 40_000_000) > ask.maxBitrate;
  if (tooBig) reasons = ['ContainerBitrateExceedsLimit'];

  if (!reasons.length && ask.directPlay) {
    const match = plays[failures.findIndex((one) => one.length === 0)];
    const names = split(source.Container);
    const container = match?.Container
      ? (names.find((name) => split(match.Container).includes(name)) ?? names[0])
      : names[0];
    return { kind: 'direct', container: kind === 'Video' ? (container ?? '') : (source.Container ?? '') };
  }
  if (!reasons.length) reasons = ['DirectPlayError'];

  const copies = (one: TranscodingProfile) =>
    video !== undefined &&
    !tooBig &&
    !burnSubtitle &&
    !videoReasons.length &&
    accepts(one.VideoCodec, video.Codec);
  const candidates = (profile.TranscodingProfiles ?? []).filter(
    (one) => one.Type === kind && (one.Context ?? 'Streaming') === 'Streaming',
  );
  const target = candidates.find(copies) ?? candidates[0];
  if (!target || !mayPrepare(kind, rights)) return { kind: 'nothing' };
  // What the account may have done to the picture shows only when it streams.
  const isNamed = kind === 'Audio' || rights.convertVideo || (rights.repackage && ask.directStream);
  return { kind: 'transcode', profile: isNamed ? target : NO_FORMAT, reasons, burnSubtitle };
};

/** A video needs any of the rights, whichever it is. */
export const mayPrepare = (kind: 'Video' | 'Audio', rights: Rights): boolean =>
  rights.convertAudio || (kind === 'Video' && (rights.convertVideo || rights.repackage));

/** A stream that begins at 0 wherever it is cut, and in which nobody can jump. */
const NO_FORMAT: TranscodingProfile = { Type: 'Video', Protocol: 'http' };

const weight = (reasons: readonly TranscodeReason[]) =>
  reasons.reduce(
    (sum, reason) =>
      sum + (reason === 'ContainerNotSupported' ? 4 : reason === 'VideoCodecNotSupported' ? 2 : 1),
    0,
  );

const TEXT = ['subrip', 'srt', 'mov_text', 'webvtt', 'vtt'];

/** How a subtitle reaches the device. Styled text never becomes a plain file by itself. */
export const deliveryOf = (
  stream: MediaStream,
  profile: DeviceProfile,
): 'External' | 'Embed' | 'Hls' | 'Encode' => {
  const codec = stream.Codec?.toLowerCase() ?? '';
  for (const method of ['External', 'Hls', 'Embed'] as const)
    for (const one of profile.SubtitleProfiles ?? []) {
      if (one.Method !== method) continue;
      const format = one.Format?.toLowerCase() ?? '';
      if (format === codec || (TEXT.includes(codec) && TEXT.includes(format))) return method;
    }
  return 'Encode';
};

type Known = string | number | boolean | null | undefined;
const PROPERTIES: Record<string, { read: (stream: MediaStream) => Known; reason: TranscodeReason }> = {
  VideoProfile: { read: (stream) => stream.Profile, reason: 'VideoProfileNotSupported' },
  VideoRangeType: { read: (stream) => stream.VideoRangeType, reason: 'VideoRangeTypeNotSupported' },
  VideoLevel: { read: (stream) => stream.Level, reason: 'VideoLevelNotSupported' },
  VideoBitDepth: { read: (stream) => stream.BitDepth, reason: 'VideoBitDepthNotSupported' },
  VideoBitrate: { read: (stream) => stream.BitRate, reason: 'VideoBitrateNotSupported' },
  VideoFramerate: { read: (stream) => stream.AverageFrameRate, reason: 'VideoFramerateNotSupported' },
  RefFrames: { read: (stream) => stream.RefFrames, reason: 'RefFramesNotSupported' },
  Width: { read: (stream) => stream.Width, reason: 'VideoResolutionNotSupported' },
  Height: { read: (stream) => stream.Height, reason: 'VideoResolutionNotSupported' },
  IsInterlaced: { read: (stream) => stream.IsInterlaced, reason: 'InterlacedVideoNotSupported' },
  IsAnamorphic: { read: (stream) => stream.IsAnamorphic, reason: 'AnamorphicVideoNotSupported' },
  AudioChannels: { read: (stream) => stream.Channels, reason: 'AudioChannelsNotSupported' },
  AudioBitrate: { read: (stream) => stream.BitRate, reason: 'AudioBitrateNotSupported' },
  AudioSampleRate: { read: (stream) => stream.SampleRate, reason: 'AudioSampleRateNotSupported' },
  AudioBitDepth: { read: (stream) => stream.BitDepth, reason: 'AudioBitDepthNotSupported' },
  AudioProfile: { read: (stream) => stream.Profile, reason: 'AudioProfileNotSupported' },
};

const conditionReasons = (
  profiles: readonly CodecProfile[] | null | undefined,
  type: CodecProfile['Type'],
  stream: MediaStream,
): TranscodeReason[] =>
  (profiles ?? [])
    .filter((one) => one.Type === type && accepts(one.Codec, stream.Codec))
    .flatMap((one) => one.Conditions ?? [])
    .flatMap((condition) => {
      const property = PROPERTIES[condition.Property ?? ''];
      return !property || holds(condition, property.read(stream)) ? [] : [property.reason];
    });

/** An unknown value passes unless it is required, and it is required when nobody says otherwise. */
const holds = (condition: ProfileCondition, known: Known): boolean => {
  const wanted = condition.Value ?? '';
  if (known === undefined || known === null || known === '') return condition.IsRequired === false;
  const value = String(known).toLowerCase();
  switch (condition.Condition) {
    case 'NotEquals':
      return value !== wanted.toLowerCase();
    case 'LessThanEqual':
      return Number(known) <= Number(wanted);
    case 'GreaterThanEqual':
      return Number(known) >= Number(wanted);
    case 'EqualsAny':
      return wanted.toLowerCase().split('|').includes(value);
    default:
      return value === wanted.toLowerCase();
  }
};
