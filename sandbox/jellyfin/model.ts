import type {
  BaseItemKind,
  CollectionType,
  ExtraType,
  ImageType,
  MediaSegmentType,
  MediaType,
  PersonKind,
  UserConfiguration,
  UserPolicy,
} from '@jellyfin/sdk/lib/generated-client/models';
import type { Look } from '../art/look';

export const TICKS = 10_000_000;
export const MINUTE = 60 * TICKS;
export const EMPTY_ID = '0'.repeat(32);

/** How an item's pictures are drawn, and which it has. */
export type Art = {
  style:
    | 'film'
    | 'series'
    | 'episode'
    | 'album'
    | 'book'
    | 'artist'
    | 'person'
    | 'genre'
    | 'library'
    | 'photo';
  look: Look;
  seed: string;
  title: string;
  line?: string;
  has: readonly ImageType[];
};

export type VideoTrack = {
  codec: 'h264' | 'hevc' | 'av1' | 'mpeg2video';
  width: number;
  height: number;
  bitrate: number;
  fps: number;
  profile: string;
  level: number;
  depth: 8 | 10;
  range: 'SDR' | 'HDR10' | 'DOVIWithHDR10' | 'HLG';
  interlaced?: boolean;
};
export type AudioTrack = {
  codec: 'aac' | 'ac3' | 'eac3' | 'mp3' | 'flac' | 'opus' | 'alac';
  language?: string;
  channels: number;
  bitrate: number;
  isDefault?: boolean;
  title?: string;
};
export type SubtitleTrack = {
  codec: 'subrip' | 'ass' | 'PGSSUB' | 'DVDSUB' | 'webvtt';
  language?: string;
  isDefault?: boolean;
  isForced?: boolean;
  isHearingImpaired?: boolean;
  isExternal?: boolean;
  title?: string;
};

/** One file of an item. `id` is the item's own for its main version. */
export type MediaFile = {
  id: string;
  name: string;
  container: string;
  runTicks: number;
  video?: VideoTrack;
  audio: AudioTrack[];
  subtitles: SubtitleTrack[];
  /** Beats a minute of a song that is made for it. */
  bpm?: number;
};

export type Credit = { id: string; name: string; kind: PersonKind; role?: string };
export type Segment = { kind: MediaSegmentType; start: number; end: number };
export type Chapter = { name: string; start: number };

export type Item = {
  id: string;
  type: BaseItemKind;
  name: string;
  sortName: string;
  mediaType: MediaType;
  folder: boolean;
  /** When it was added, in milliseconds. */
  added: number;
  parentId?: string;
  libraryId?: string;
  art?: Art;

  originalTitle?: string;
  overview?: string;
  taglines?: string[];
  genres?: string[];
  tags?: string[];
  studios?: string[];
  credits?: Credit[];
  providers?: Record<string, string>;
  rated?: string;
  /** What counts for limits where it has no rating of its own. */
  ratedAs?: string;
  score?: number;
  criticScore?: number;
  year?: number;
  premiere?: number;
  ended?: number;
  runTicks?: number;
  index?: number;
  parentIndex?: number;
  status?: 'Continuing' | 'Ended';
  airDays?: ('Monday' | 'Tuesday' | 'Wednesday' | 'Thursday' | 'Friday')[];

  seriesId?: string;
  seasonId?: string;
  albumId?: string;
  /** The album's name in the file, where there is no album of that name. */
  album?: string;
  artists?: string[];
  albumArtist?: string;

  files?: MediaFile[];
  /** Further files of a film that comes in parts. */
  partIds?: string[];
  chapters?: Chapter[];
  segments?: Segment[];
  /** The words follow from the song's name and length. */
  lyrics?: 'timed' | 'plain' | 'words';
  trickplay?: boolean;
  /** An episode that the server knows of but has no file for. */
  missing?: boolean;

  extra?: ExtraType;
  ownerId?: string;
  trailerIds?: string[];
  featureIds?: string[];
  remoteTrailers?: { name?: string; url: string }[];

  collectionType?: CollectionType;
  /** Members of a collection or a playlist, in order. */
  entries?: string[];
  playlist?: { ownerId: string; open: boolean; shares: { userId: string; canEdit: boolean }[] };
};

export type UserData = {
  position: number;
  playCount: number;
  favorite: boolean;
  played: boolean;
  lastPlayed?: number;
  audioIndex?: number;
  subtitleIndex?: number;
};

export type User = {
  id: string;
  name: string;
  password: string;
  policy: UserPolicy;
  configuration: UserConfiguration;
  lastActivity?: number;
  lastLogin?: number;
  image?: { type: string; data: Buffer; tag: string };
};

export type Client = { client: string; device: string; deviceId: string; version: string };
export type Token = Client & { token: string; userId: string; created: number };
