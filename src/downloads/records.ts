import type { BaseItemDto, UserItemDataDto } from '@jellyfin/sdk/lib/generated-client/models';

// What the app keeps of each download. Records are saved as they stand here: their names are the stored form.

export const DOWNLOAD_SCHEMA_VERSION = 3;

export type DownloadState =
  | 'queued'
  /** Media of an extension whose server still makes the file; asked again at `retryAt`. */
  | 'preparing'
  | 'downloading'
  | 'paused'
  | 'failed'
  | 'completed';

export type ExtensionSource = {
  kind: 'extension';
  extId: string;
  mediaId: string;
  /** The owner as "<serverId>.<userId>": nobody else sees it. */
  account: string;
  /** Where the extension describes the download. */
  download: string;
  title: string;
  option?: string;
  subtitle?: string;
  imageUrl?: string;
  container?: string;
  label?: string;
  playback?: string;
  duration?: number;
  bytes?: number;
  /** In seconds, like `duration`. */
  position?: number;
  report?: { url: string; intervalSeconds: number };
};
export type DownloadSource = { kind: 'jellyfin' } | ExtensionSource;

/** The shelf that a finished download stands on. */
export type DownloadGroup = { id: string; name: string; type: 'Series' | 'MusicAlbum' | 'Single' };

export type SavedImages = { primary?: string; backdrop?: string };
export type SavedSubtitle = {
  /** The server's number of the stream. */
  index: number;
  label: string;
  language: string | null;
  isDefault: boolean;
  isForced: boolean;
  file: string;
};

/** Times are milliseconds since 1970; names of files are those inside `dir`. */
export type DownloadRecord = {
  schemaVersion: number;
  itemId: string;
  source: DownloadSource;
  serverId: string;
  /** Empty in records of the first version. */
  userId: string;
  kind: 'video' | 'audio';
  /** What shows of the item without the server. Places and marks in it are those of `userId`. */
  item: BaseItemDto;
  /** Those of others who use the same server. */
  others?: Readonly<Record<string, UserItemDataDto>>;
  group: DownloadGroup;
  /** The place in the group. */
  sort: number;
  state: DownloadState;
  bytesTotal: number | null;
  bytesDone: number;
  /** Bytes per second. */
  speed: number;
  progressAt: number | null;
  /** Failures in a row. */
  attempts: number;
  retryAt: number | null;
  error: string | null;
  /** Below the app's documents folder. */
  dir: string;
  /** Empty until the server was asked. */
  mediaFile: string;
  mediaSourceId: string;
  /** The stored file itself, or a conversion. */
  method: 'original' | 'transcode';
  /** The greatest height asked for; 0 for any. */
  quality: number;
  images: SavedImages;
  subtitles: SavedSubtitle[];
  hasLyrics: boolean;
  /** The place in the queue. */
  order: number;
  createdAt: number;
  completedAt: number | null;
  /** By which the server knows whether its file is still the one that was begun. */
  validator?: string | null;
  prepare?: { since: number; progress: number | null };
  /** Of a finished one: its pictures, subtitles or lyrics couldn't all be had, and are asked for again. */
  incomplete?: true;
};

const unbegun = {
  schemaVersion: DOWNLOAD_SCHEMA_VERSION,
  state: 'queued',
  bytesTotal: null,
  bytesDone: 0,
  speed: 0,
  progressAt: null,
  attempts: 0,
  retryAt: null,
  error: null,
  mediaFile: '',
  method: 'original',
  quality: 0,
  images: {},
  subtitles: [],
  hasLyrics: false,
  completedAt: null,
} satisfies Partial<DownloadRecord>;

/** Of a download that has yet to begin, unless told otherwise. */
export const newRecord = (
  own: Omit<DownloadRecord, keyof typeof unbegun | 'mediaSourceId'> & Partial<DownloadRecord>,
): DownloadRecord => ({ ...unbegun, mediaSourceId: own.itemId, ...own });

/** A container that was downloaded as a whole. Each member has a record of its own. */
export type DownloadCollection = Pick<DownloadRecord, 'userId' | 'item' | 'others'> & {
  id: string;
  serverId: string;
  type: string;
  name: string;
  itemIds: string[];
  images: SavedImages;
  dir: string;
  createdAt: number;
};

export type DownloadRecords = Readonly<Record<string, DownloadRecord>>;
export type DownloadCollections = Readonly<Record<string, DownloadCollection>>;

export const FILE_MISSING = 'The downloaded file is missing';

export const isFileMissing = ({ state, error }: DownloadRecord): boolean =>
  state === 'failed' && error === FILE_MISSING;

export const isExtensionRecord = (record: DownloadRecord): boolean => record.source?.kind === 'extension';

/** From 0 to 1. */
export function fraction({ state, bytesDone, bytesTotal }: DownloadRecord): number {
  if (state === 'completed') return 1;
  return bytesTotal && bytesTotal > 0 ? Math.min(1, Math.max(0, bytesDone / bytesTotal)) : 0;
}
