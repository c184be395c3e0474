import { create } from 'zustand';
import type { AccountScope } from '@/accounts/book';
import { storage, writeJson } from '@/accounts/stores';
import { keep, keepText, kept } from '@/settings/keep';
import { hashText } from '@/sync/stamped';
import { migrateLists, migrateProviders } from './readers';
import {
  ALL_PROVIDERS,
  type ChannelLists,
  dictionary,
  EMPTY_PROVIDERS,
  type GuideNames,
  type IptvChannel,
  type IptvGuide,
  type IptvProvider,
  type ProgrammeSlice,
  type ProviderSnapshot,
  type RecentSearches,
} from './records';
import { providersKey } from './saved';
import { type ChannelSearchIndex, migrateRecentSearches } from './search';

// Live TV of the signed-in user. Every change puts new values in the place of old ones: what is the same object is
// unchanged.

export type ChannelData = {
  status: 'idle' | 'loading' | 'ready' | 'error';
  /** Live channels only. */
  channels: readonly IptvChannel[];
  /** Null until it is built. */
  index: ChannelSearchIndex | null;
  error: string | null;
  /** A list that shows is being downloaded again. */
  refreshing: boolean;
};

export type GuideStatus = 'idle' | 'loading' | 'ready' | 'error';
type ById<T> = Readonly<Record<string, T>>;

export type IptvState = {
  /** Whose state it is; null while nobody is signed in. */
  scope: string | null;
  providers: ProviderSnapshot;
  /** The view of Live TV: a provider, "*all" or none. */
  activeId: string | null;
  data: ById<ChannelData>;
  lists: ById<ChannelLists>;
  guides: ById<IptvGuide>;
  guideNames: ById<GuideNames>;
  guideStatus: ById<GuideStatus>;
  searches: ById<RecentSearches>;
  programmeSlices: ById<ProgrammeSlice>;
};

export const EMPTY_DATA: ChannelData = {
  status: 'idle',
  channels: [],
  index: null,
  error: null,
  refreshing: false,
};

/** What belongs to a user and is loaded as it is needed. */
export const nothingLoaded = (): Omit<IptvState, 'scope' | 'providers' | 'activeId'> => ({
  data: dictionary(),
  lists: dictionary(),
  guides: dictionary(),
  guideNames: dictionary(),
  guideStatus: dictionary(),
  searches: dictionary(),
  programmeSlices: dictionary(),
});

export const useIptvStore = create<IptvState>()(() => ({
  scope: null,
  providers: EMPTY_PROVIDERS,
  activeId: null,
  ...nothingLoaded(),
}));

export const iptvState = useIptvStore.getState;
export const setIptvState = (patch: Partial<IptvState>): void => useIptvStore.setState(patch);

type Section = {
  [Name in keyof IptvState]: IptvState[Name] extends ById<unknown> ? Name : never;
}[Exclude<keyof IptvState, 'scope' | 'activeId' | 'providers'>];

/** Puts one provider's entry into a section of the state. */
export function setEntry<Name extends Section>(
  section: Name,
  id: string,
  value: IptvState[Name][string],
): void {
  setIptvState({ [section]: dictionary(iptvState()[section] as ById<unknown>, { [id]: value }) });
}

export function patchData(id: string, patch: Partial<ChannelData>): void {
  setEntry('data', id, { ...(iptvState().data[id] ?? EMPTY_DATA), ...patch });
}

export const providerById = (id: string): IptvProvider | null => iptvState().providers.providers[id] ?? null;

/** Tells one user's state from another's. */
export const scopeId = ({ serverId, userId }: AccountScope): string => `${serverId}:${userId}`;

/**
 * The name under which this device keeps what belongs to a provider. A shared provider has the same id for all
 * with whom it is shared, and the view that joins all has one for everybody: theirs go by the user too. Ids come
 * from other devices, so one that is no plain name is written so that it can lead nowhere.
 */
export function placeOf(id: string, scope = iptvState().scope): string {
  const name = /^[\w-]+$/.test(id) || id === ALL_PROVIDERS ? id : `x${hashText(id)}`;
  const common = id.startsWith('sh_') || id === ALL_PROVIDERS;
  return common && scope ? `${name}.${scope.replace(':', '.')}` : name;
}

// What is stored

const activeKey = ({ serverId, userId }: AccountScope) => `iptv.active.${serverId}.${userId}`;
const listsKey = (id: string) => `iptv.lists.${placeOf(id)}`;
const searchesKey = (id: string) => `iptv.searches.${placeOf(id)}`;

export const loadProviders = (scope: AccountScope): ProviderSnapshot =>
  kept(providersKey(scope), migrateProviders);
export const saveProviders = (scope: AccountScope, snapshot: ProviderSnapshot): void =>
  writeJson(providersKey(scope), snapshot);

export const loadActive = (scope: AccountScope): string | null => storage.getString(activeKey(scope)) ?? null;
export function saveActive(scope: AccountScope, id: string | null): void {
  if (id) keepText(activeKey(scope), id);
  else storage.remove(activeKey(scope));
}

export const loadLists = (id: string): ChannelLists => kept(listsKey(id), migrateLists);
export const saveLists = (id: string, lists: ChannelLists): void => keep(listsKey(id), lists);
export function removeLists(id: string): void {
  storage.remove(listsKey(id));
  storage.remove(searchesKey(id));
}

export const loadSearches = (id: string): RecentSearches => kept(searchesKey(id), migrateRecentSearches);
export const saveSearches = (id: string, searches: RecentSearches): void => keep(searchesKey(id), searches);
