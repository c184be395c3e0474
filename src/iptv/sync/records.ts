import type { StampedMap } from '@/sync/stamped';
import type {
  ChannelLists,
  ChannelSnap,
  IptvKind,
  IptvProvider,
  ProviderSecrets,
  ProviderSnapshot,
} from '../records';
import { dictionary } from '../records';
import type { VodLists, VodPosition } from '../vod/records';

// What follows a user from device to device, and what each device notes about it. Stamps are in ms since 1970; the
// later one wins.

export const SYNC_SCHEMA_VERSION = 1;
export const SYNC_META_SCHEMA_VERSION = 1;

type ById<T> = Readonly<Record<string, T>>;

/** The login. The guide that a playlist names itself is found by each device. */
export type SyncedSecrets = Pick<ProviderSecrets, 'username' | 'password' | 'playlistUrl' | 'guideUrl'>;

export type SyncedProvider = {
  kind: IptvKind;
  name: string;
  server: string | null;
  userAgent: string | null;
  /** Of two with the same login the older one stays. */
  createdAt: number;
  secrets: SyncedSecrets;
};

export type SyncSettings = {
  /** When the user last changed the order. */
  at: number;
  order: readonly string[];
  /** When the user last changed what Live TV opens with. */
  startAt: number;
  startWith: string | null;
};

/** Kept among the user's display preferences on the server. Shared providers have their lists in it, no record. */
export type SyncBlob = {
  schemaVersion: number;
  providers: StampedMap<SyncedProvider>;
  settings: SyncSettings;
  favourites: ById<StampedMap<ChannelSnap>>;
  /** Stamped with the time when the channel was watched. */
  recents: ById<StampedMap<ChannelSnap>>;
  positions: ById<StampedMap<VodPosition>>;
  /** Removed providers whose login another one has: what was theirs is now the other one's. */
  folded: ById<string>;
  /** How much of it stays on the devices because it is too long. */
  leftOut: number;
};
export type ListKind = 'favourites' | 'recents' | 'positions';

export type Stamps = StampedMap<never>;

/** What this device knew of the user's things when it last looked, and when each was changed. */
export type SyncMeta = {
  schemaVersion: number;
  /** False before the first look. */
  seeded: boolean;
  /** Something here must still reach the server. */
  dirty: boolean;
  /** The hash of the server's record when device and server last said the same. */
  agreedOn: string | null;
  providers: Stamps;
  providerHashes: ById<string>;
  settings: SyncSettings;
} & Record<ListKind, ById<Stamps>>;

/** What the device has of its user. */
export type LocalSyncState = {
  providers: ProviderSnapshot;
  secrets: ById<ProviderSecrets>;
  lists: ById<ChannelLists>;
  vod: ById<VodLists>;
};

export const EMPTY_META: SyncMeta = {
  schemaVersion: SYNC_META_SCHEMA_VERSION,
  seeded: false,
  dirty: false,
  agreedOn: null,
  providers: dictionary(),
  providerHashes: dictionary(),
  settings: { at: 0, order: [], startAt: 0, startWith: null },
  favourites: dictionary(),
  recents: dictionary(),
  positions: dictionary(),
};

const SYNCED_SECRETS = ['username', 'password', 'playlistUrl', 'guideUrl'] as const;

export function syncedSecrets(secrets: ProviderSecrets): SyncedSecrets {
  const synced: SyncedSecrets = {};
  for (const field of SYNCED_SECRETS) if (secrets[field]) synced[field] = secrets[field];
  return synced;
}

/** Without its login a provider is of use to nobody. A device restored from a backup has lost them all. */
export const hasLogin = (kind: IptvKind, { username, password, playlistUrl }: SyncedSecrets): boolean =>
  kind === 'xtream' ? !!username && !!password : !!playlistUrl;

/** Null while its login is missing here. */
export function syncedProvider(
  { kind, name, server, userAgent, createdAt }: IptvProvider,
  secrets: ProviderSecrets = {},
): SyncedProvider | null {
  const login = syncedSecrets(secrets);
  return hasLogin(kind, login) ? { kind, name, server, userAgent, createdAt, secrets: login } : null;
}

export const ownIds = ({ order, providers }: ProviderSnapshot): string[] =>
  order.filter((id) => providers[id] && !providers[id].sharedBy);
