import type { MediaSourceInfo, MediaStream } from '@jellyfin/sdk/lib/generated-client/models';
import { md5, readId } from './ids';
import { type Item, type MediaFile, type SubtitleTrack, TICKS } from './model';
import { refuse } from './request';
import type { ServerState } from './state';

const LANGUAGES: Record<string, string> = {
  eng: 'English',
  deu: 'German',
  fra: 'French',
  spa: 'Spanish',
  jpn: 'Japanese',
};
const CHANNELS: Record<number, string> = { 1: 'mono', 2: 'stereo', 6: '5.1' };

export const bitrateOf = (file: MediaFile) =>
  (file.video?.bitrate ?? 0) + file.audio.reduce((sum, track) => sum + track.bitrate, 0);

const isText = (track: SubtitleTrack) => !['PGSSUB', 'DVDSUB'].includes(track.codec);

/** Subtitle files beside it come first and move all numbers on; then what the file holds: picture, sound, subtitles. */
export const mediaStreams = (file: MediaFile): MediaStream[] => {
  const streams: MediaStream[] = [];
  const add = (stream: MediaStream) => streams.push({ ...stream, Index: streams.length });
  const common = {
    TimeBase: '1/1000',
    VideoRange: 'Unknown',
    VideoRangeType: 'Unknown',
    AudioSpatialFormat: 'None',
    IsInterlaced: false,
    IsAVC: false,
    IsForced: false,
    IsHearingImpaired: false,
    IsExternal: false,
    IsTextSubtitleStream: false,
    SupportsExternalStream: false,
    Level: 0,
  } as const;

  const addSubtitle = (track: SubtitleTrack) =>
    add({
      ...common,
      Type: 'Subtitle',
      Codec: track.codec,
      Language: track.language,
      Title: track.title,
      DisplayTitle: [
        track.title ?? (track.language && LANGUAGES[track.language]),
        track.isDefault && 'Default',
        track.isForced && 'Forced',
        track.isHearingImpaired && 'Hearing Impaired',
        track.codec.toUpperCase(),
        track.isExternal && 'External',
      ]
        .filter(Boolean)
        .join(' - '),
      LocalizedUndefined: 'Undefined',
      LocalizedDefault: 'Default',
      LocalizedForced: 'Forced',
      LocalizedExternal: 'External',
      LocalizedHearingImpaired: 'Hearing Impaired',
      IsDefault: track.isDefault ?? false,
      IsForced: track.isForced ?? false,
      IsHearingImpaired: track.isHearingImpaired ?? false,
      IsExternal: track.isExternal ?? false,
      IsTextSubtitleStream: isText(track),
      SupportsExternalStream: isText(track),
      Path: track.isExternal ? `/media/${file.name}.${track.language}.srt` : undefined,
    });
  for (const track of file.subtitles) if (track.isExternal) addSubtitle(track);

  const { video } = file;
  if (video) {
    const dolby = video.range.startsWith('DOVI');
    add({
      ...common,
      Type: 'Video',
      Codec: video.codec,
      Language: undefined,
      VideoRange: video.range === 'SDR' ? 'SDR' : 'HDR',
      VideoRangeType: video.range,
      VideoDoViTitle: dolby ? 'Dolby Vision Profile 8.1 (HDR10)' : undefined,
      DisplayTitle: `${sizeName(video.width)} ${video.codec.toUpperCase()} ${dolby ? 'Dolby Vision' : video.range}`,
      IsInterlaced: video.interlaced ?? false,
      IsAVC: video.codec === 'h264',
      BitRate: video.bitrate,
      BitDepth: video.depth,
      RefFrames: 1,
      IsDefault: true,
      Width: video.width,
      Height: video.height,
      AverageFrameRate: video.fps,
      RealFrameRate: video.fps,
      ReferenceFrameRate: video.fps,
      Profile: video.profile,
      Level: video.level,
      AspectRatio: '16:9',
      PixelFormat: video.depth === 10 ? 'yuv420p10le' : 'yuv420p',
      IsAnamorphic: false,
    });
  }
  for (const track of file.audio) {
    const layout = CHANNELS[track.channels];
    add({
      ...common,
      Type: 'Audio',
      Codec: track.codec,
      Language: track.language,
      Title: track.title,
      DisplayTitle: [
        track.title,
        track.language && LANGUAGES[track.language],
        track.codec === 'eac3'
          ? 'Dolby Digital+'
          : track.codec === 'ac3'
            ? 'Dolby Digital'
            : track.codec.toUpperCase(),
        layout === 'stereo' ? 'Stereo' : layout,
        track.isDefault && 'Default',
      ]
        .filter(Boolean)
        .join(' - '),
      LocalizedDefault: 'Default',
      LocalizedExternal: 'External',
      ChannelLayout: layout,
      BitRate: track.bitrate,
      Channels: track.channels,
      SampleRate: 48_000,
      IsDefault: track.isDefault ?? false,
      Profile: track.codec === 'aac' ? 'LC' : undefined,
    });
  }
  for (const track of file.subtitles) if (!track.isExternal) addSubtitle(track);
  return streams;
};

const sizeName = (width: number) =>
  width >= 3840 ? '4K' : width >= 1920 ? '1080p' : width >= 1280 ? '720p' : 'SD';

export const bytesOf = (file: MediaFile) => Math.round((bitrateOf(file) / 8) * (file.runTicks / TICKS));

/** How the file's name ends. Some formats go by several names. */
export const extensionOf = ({ container, video }: MediaFile, type: Item['type']) =>
  container.includes(',') ? (video ? 'mp4' : type === 'AudioBook' ? 'm4b' : 'm4a') : container;

/** The versions of an item, the sharpest first. */
export const versionsOf = ({ files = [] }: Item): MediaFile[] =>
  [...files].sort((a, b) => (b.video?.width ?? 0) - (a.video?.width ?? 0));

/** The source as it is stored, before any device was asked about. */
export const mediaSourceDto = (_state: ServerState, item: Item, file: MediaFile): MediaSourceInfo => ({
  Protocol: 'File',
  Id: file.id,
  Path: `/media/${file.name}.${extensionOf(file, item.type)}`,
  Type: file === item.files?.[0] ? 'Default' : 'Grouping',
  Container: item.type === 'AudioBook' ? extensionOf(file, item.type) : file.container,
  Size: bytesOf(file),
  Name: file.name,
  IsRemote: false,
  ETag: md5(`etag ${file.id}`),
  RunTimeTicks: file.runTicks,
  ReadAtNativeFramerate: false,
  IgnoreDts: false,
  IgnoreIndex: false,
  GenPtsInput: false,
  SupportsTranscoding: true,
  SupportsDirectStream: true,
  SupportsDirectPlay: true,
  IsInfiniteStream: false,
  UseMostCompatibleTranscodingProfile: false,
  RequiresOpening: false,
  RequiresClosing: false,
  RequiresLooping: false,
  SupportsProbing: true,
  VideoType: file.video && 'VideoFile',
  MediaStreams: mediaStreams(file),
  MediaAttachments: [],
  Formats: [],
  Bitrate: bitrateOf(file),
  RequiredHttpHeaders: {},
  TranscodingSubProtocol: 'http',
  DefaultAudioStreamIndex: defaultAudio(file),
  HasSegments: (item.segments?.length ?? 0) > 0,
});

const defaultAudio = (file: MediaFile) => {
  const sound = mediaStreams(file).filter((stream) => stream.Type === 'Audio');
  return (sound.find((stream) => stream.IsDefault) ?? sound[0])?.Index;
};

export const fileOf = (item: Item, sourceId: string | undefined): MediaFile => {
  const files = item.files ? versionsOf(item) : refuse(404);
  return (sourceId ? files.find((file) => file.id === readId(sourceId)) : files[0]) ?? refuse(400);
};
