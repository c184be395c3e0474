// What the app keeps of Live TV. Times in ms since 1970.

export const PROVIDERS_SCHEMA_VERSION = 1;
export const CHANNELS_SCHEMA_VERSION = 1;
export const LISTS_SCHEMA_VERSION = 2;
export const GUIDE_SCHEMA_VERSION = 1;

/** The view that joins all providers, where an id of one could stand. */
export const ALL_PROVIDERS = '*all';

export type IptvKind = 'xtream' | 'm3u';

export type IptvProvider = {
  /** Begins with "sh_" when an administrator shared it. */
  id: string;
  kind: IptvKind;
  name: string;
  /** The base address of an Xtream server. */
  server: string | null;
  userAgent: string | null;
  hasGuide: boolean;
  createdAt: number;
  updatedAt: number;
  /** When its list was downloaded last. */
  refreshedAt: number | null;
  /** Live channels only. */
  channelCount: number;
  /** The administrator who shared it. The user can't change such a provider. */
  sharedBy?: { userId: string; name: string };
};

/** All providers of a user. */
export type ProviderSnapshot = {
  schemaVersion: number;
  providers: Readonly<Record<string, IptvProvider>>;
  order: readonly string[];
  /** What Live TV opens with: a provider, "*all", or whatever was used last. */
  startWith?: string | null;
};

/** Kept in the device's secure store. */
export type ProviderSecrets = {
  username?: string;
  password?: string;
  playlistUrl?: string;
  guideUrl?: string;
  /** The guide that the playlist itself names. */
  playlistGuideUrl?: string;
};

export type IptvChannel = {
  id: string;
  name: string;
  /** Empty when it is in none. */
  group: string;
  /** Of channels from playlists. */
  url?: string;
  /** Of channels from Xtream servers. */
  streamId?: number;
  logo?: string;
  number?: number;
  epgId?: string;
  userAgent?: string;
  archiveDays?: number;
};

/** Enough to show a favourite or recent channel before its list is loaded. */
export type ChannelSnap = Pick<
  IptvChannel,
  'id' | 'name' | 'group' | 'logo' | 'number' | 'epgId' | 'streamId'
>;

export type ChannelLists = {
  schemaVersion: number;
  /** Newest first. */
  favourites: readonly string[];
  recents: readonly { id: string; at: number }[];
  snaps: Readonly<Record<string, ChannelSnap>>;
};

/** The last downloaded list, films and series of a playlist included. */
export type ChannelsFile = {
  schemaVersion: number;
  providerId: string;
  savedAt: number;
  channels: IptvChannel[];
};

export type Programme = { start: number; stop: number; title: string; description?: string };

/** A few hours of programmes, by the guide's own channel ids and in order of their start. */
export type IptvGuide = {
  schemaVersion: number;
  from: number;
  to: number;
  channels: Readonly<Record<string, readonly Programme[]>>;
};

/** Which guide id a channel without one goes by: lower-cased name to id. */
export type GuideNames = Readonly<Record<string, string>>;

export type RecentSearches = { schemaVersion: number; queries: readonly string[] };

/** A programme of the index, its title prepared for searching. */
export type SlicedProgramme = { guideId: string; start: number; stop: number; title: string; folded: string };
export type ProgrammeSlice = { from: number; to: number; programmes: readonly SlicedProgramme[] };

/**
 * A record whose keys come from outside. Without a prototype, "constructor" and "__proto__" are keys like any other.
 */
export const dictionary = <T>(...parts: Readonly<Record<string, T>>[]): Record<string, T> =>
  Object.assign(Object.create(null), ...parts);

/** The same without one key. */
export function without<T>(record: Readonly<Record<string, T>>, key: string): Record<string, T> {
  const rest = dictionary(record);
  delete rest[key];
  return rest;
}

export const EMPTY_PROVIDERS: ProviderSnapshot = {
  schemaVersion: PROVIDERS_SCHEMA_VERSION,
  providers: dictionary(),
  order: [],
};
export const EMPTY_LISTS: ChannelLists = {
  schemaVersion: LISTS_SCHEMA_VERSION,
  favourites: [],
  recents: [],
  snaps: dictionary(),
};
