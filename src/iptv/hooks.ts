import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { bindSession } from './binding';
import { ensureLoaded } from './channels';
import { loadGuide } from './guides';
import { channelHolds } from './holds';
import { buildGroups, type ChannelGroup, channelsInGroup } from './lists';
import { providerChannelKey, resolveActive } from './merged';
import { EMPTY_NOW_NEXT, type NowNext, nowNextOf } from './nowNext';
import { ensureSlices } from './programmes/slices';
import { type ChannelSnap, EMPTY_LISTS, type IptvChannel, type IptvProvider } from './records';
import { searchChannels } from './search';
import { type ChannelData, EMPTY_DATA, useIptvStore } from './store';
import { timedSearch } from './timedSearch';
import { recentSearchesOf } from './userLists';

// What screens see of Live TV. Each hook loads what it shows.

type Id = string | null | undefined;

export const SEARCH_LIMIT = 300;
const CLOCK_MS = 15_000;
const NO_CHANNELS: readonly IptvChannel[] = [];

/** In the user's order. */
export function useProviders(): IptvProvider[] {
  bindSession();
  return useIptvStore(
    useShallow(({ providers: { order, providers } }) => order.flatMap((id) => providers[id] ?? [])),
  );
}

/** What Live TV shows: a provider, "*all", or null without any. */
export function useLiveView(): string | null {
  bindSession();
  return useIptvStore(({ activeId, providers }) => resolveActive(activeId, null, providers.order));
}

/** The provider whose films and series show; the first one while all are joined. */
export function useActiveProviderId(): string | null {
  bindSession();
  return useIptvStore(({ activeId, providers: { providers, order } }) =>
    activeId && providers[activeId] ? activeId : (order[0] ?? null),
  );
}

export function useStartWith(): string | null {
  bindSession();
  return useIptvStore(({ providers }) => providers.startWith ?? null);
}

/** The list of a provider. It is loaded, and stays in the memory, while the screen shows. */
export function useChannels(id: Id): ChannelData {
  bindSession();
  const isShown = useIsFocused();
  useEffect(() => (isShown ? channelHolds.hold() : undefined), [isShown]);
  useEffect(() => {
    if (!id || !isShown) return;
    // A TV may show Live TV for days: each time, its guide must reach on.
    void ensureLoaded(id).then(() => Promise.all([loadGuide(id, false), ensureSlices()]));
  }, [id, isShown]);
  return useIptvStore(({ data }) => (id ? data[id] : undefined) ?? EMPTY_DATA);
}

export type ChannelView = {
  groups: ChannelGroup[];
  channels: readonly IptvChannel[];
  /** False while the names of a new list are being prepared. */
  searchReady: boolean;
};

/** A group of a provider's channels or, with a query, what was found among them all. */
export function useChannelView(id: Id, group: string, query: string): ChannelView {
  const { channels, index, status } = useChannels(id);
  const known = useIptvStore(({ providers }) => (id && providers.providers[id]?.channelCount) || 0);
  const isWhole = status === 'ready' || status === 'error';
  const lists = useIptvStore((state) => (id ? state.lists[id] : undefined) ?? EMPTY_LISTS);
  const groups = buildGroups(channels, lists, isWhole ? null : known);
  const searchReady = !channels.length || !!index;
  if (!query.trim())
    return { groups, channels: channelsInGroup(channels, lists, group, isWhole), searchReady };
  const found = index
    ? timedSearch('channels', channels.length, () => searchChannels(index, query, SEARCH_LIMIT))
    : NO_CHANNELS;
  return { groups, channels: found, searchReady };
}

/** `view` is a provider or "*all". Newest first. */
export function useRecentSearches(view: Id): readonly string[] {
  const searches = useIptvStore((state) => (view ? state.searches[view] : undefined));
  return view ? (searches ?? recentSearchesOf(view)).queries : [];
}

/** What is on, and what comes next, at that time. */
export const useNowNext = (
  providerId: Id,
  channel: IptvChannel | ChannelSnap | null | undefined,
  time: number,
): NowNext =>
  useIptvStore(
    useShallow(() => (providerId && channel ? nowNextOf(providerId, channel, time) : EMPTY_NOW_NEXT)),
  );

/** The favourites of all providers, as `providerChannelKey` writes them. */
export function useFavouriteKeys(): ReadonlySet<string> {
  const lists = useIptvStore((state) => state.lists);
  return new Set(
    Object.entries(lists).flatMap(([id, { favourites }]) =>
      favourites.map((channel) => providerChannelKey(id, channel)),
    ),
  );
}

const thisMinute = () => Math.floor(Date.now() / 60_000) * 60_000;

/** The time, to the minute. */
export function useMinute(): number {
  const [minute, setMinute] = useState(thisMinute);
  useEffect(() => {
    const timer = setInterval(() => setMinute(thisMinute()), CLOCK_MS);
    return () => clearInterval(timer);
  }, []);
  return minute;
}
