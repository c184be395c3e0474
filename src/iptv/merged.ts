import { MAX_RECENTS } from './lists';
import { ALL_PROVIDERS, type ChannelLists, type ChannelSnap, type IptvChannel } from './records';
import type { RankedHit } from './search';

// Views that join the channels of several providers.

export type ProviderChannel = {
  key: string;
  providerId: string;
  /** A copy while the provider's list isn't loaded. */
  channel: IptvChannel | ChannelSnap;
};

export const providerChannelKey = (providerId: string, channelId: string): string =>
  `${providerId}|${channelId}`;

export function splitProviderChannelKey(key: string): { providerId: string; channelId: string } | null {
  const at = key.indexOf('|');
  return at > 0 && at < key.length - 1
    ? { providerId: key.slice(0, at), channelId: key.slice(at + 1) }
    : null;
}

export const asProviderChannel = (
  providerId: string,
  channel: IptvChannel | ChannelSnap,
): ProviderChannel => ({ key: providerChannelKey(providerId, channel.id), providerId, channel });

type ListsOf = (providerId: string) => ChannelLists;
/** "not loaded" while the provider's list isn't there; undefined when the list has no such channel. */
export type LoadedChannel = (
  providerId: string,
  channelId: string,
) => IptvChannel | undefined | typeof NOT_LOADED;
export const NOT_LOADED = 'not loaded';

function found(lists: ChannelLists, loaded: LoadedChannel, providerId: string, id: string) {
  const channel = loaded(providerId, id);
  const shown = channel === NOT_LOADED ? lists.snaps[id] : channel;
  return shown ? [asProviderChannel(providerId, shown)] : [];
}

export const mergedFavourites = (
  providerIds: readonly string[],
  listsOf: ListsOf,
  loaded: LoadedChannel,
): ProviderChannel[] =>
  providerIds.flatMap((providerId) => {
    const lists = listsOf(providerId);
    return lists.favourites.flatMap((id) => found(lists, loaded, providerId, id));
  });

export const mergedRecents = (
  providerIds: readonly string[],
  listsOf: ListsOf,
  loaded: LoadedChannel,
): ProviderChannel[] =>
  providerIds
    .flatMap((providerId) => {
      const lists = listsOf(providerId);
      return lists.recents.flatMap(({ id, at }) =>
        found(lists, loaded, providerId, id).map((entry) => ({ entry, at })),
      );
    })
    .sort((a, b) => b.at - a.at)
    .slice(0, MAX_RECENTS)
    .map(({ entry }) => entry);

/** The hits of each provider, given in the order of the providers, by their rank. */
export const mergeSearchHits = (
  found: readonly { providerId: string; hits: readonly RankedHit[] }[],
  limit: number,
): ProviderChannel[] =>
  found
    .flatMap(({ providerId, hits }) => hits.map((hit) => ({ providerId, ...hit })))
    .sort((a, b) => a.step - b.step)
    .slice(0, limit)
    .map(({ providerId, channel }) => asProviderChannel(providerId, channel));

/** Their lists must be loaded before favourites and recents can show. */
export const providersMissingSnaps = (providerIds: readonly string[], listsOf: ListsOf): string[] =>
  providerIds.filter((providerId) => {
    const { favourites, recents, snaps } = listsOf(providerId);
    return favourites.some((id) => !snaps[id]) || recents.some(({ id }) => !snaps[id]);
  });

// The providers themselves

const plain = (name: string) => name.trim().toLowerCase();

export function uniqueProviderName(name: string, others: readonly string[]): string {
  const taken = new Set(others.map(plain));
  const wanted = name.trim();
  let unique = wanted;
  for (let count = 2; taken.has(plain(unique)); count++) unique = `${wanted} ${count}`;
  return unique;
}

/** The same list when nothing moved. */
export function moveInOrder(order: readonly string[], id: string, step: number): readonly string[] {
  const from = order.indexOf(id);
  const other = order[from + step];
  if (from < 0 || other === undefined) return order;
  return order.map((one) => (one === id ? other : one === other ? id : one));
}

export function resolveActive(
  startWith: string | null | undefined,
  saved: string | null,
  order: readonly string[],
): string | null {
  const usable = (id: string | null | undefined) =>
    !!id && (id === ALL_PROVIDERS ? order.length > 1 : order.includes(id));
  return [startWith, saved].find(usable) ?? order[0] ?? null;
}
