import { useIsFocused } from 'expo-router';
import { useEffect, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { bindSession } from './binding';
import { ensureAllLoaded, ensureLoaded } from './channels';
import { loadGuide, wantsList } from './guides';
import { channelHolds } from './holds';
import { SEARCH_LIMIT, useMinute } from './hooks';
import { channelById } from './lists';
import {
  type LoadedChannel,
  mergedFavourites,
  mergedRecents,
  mergeSearchHits,
  NOT_LOADED,
  type ProviderChannel,
  providersMissingSnaps,
} from './merged';
import {
  channelsByGuideId,
  isProgrammeQuery,
  type ProgrammeHit,
  searchProgrammes,
} from './programmes/search';
import { ensureSlices, programmeIndexEnabled } from './programmes/slices';
import { ALL_PROVIDERS, dictionary, EMPTY_LISTS, type GuideNames, type IptvChannel } from './records';
import { searchChannelsRanked } from './search';
import { type IptvState, iptvState, loadLists, setIptvState, useIptvStore } from './store';
import { timedSearch } from './timedSearch';
import { createPauses } from './transport';

// Hooks for the views that join all providers.

type Merged = { favourites: ProviderChannel[]; recents: ProviderChannel[] };
const NOTHING: Merged = { favourites: [], recents: [] };

const loadedIn =
  (data: IptvState['data']): LoadedChannel =>
  (providerId, id) => {
    const list = data[providerId];
    return list?.status === 'ready' ? channelById(list.channels, id) : NOT_LOADED;
  };

/** Favourites and recently watched channels of all providers. They show before their lists are loaded. */
export function useMergedLists(enabled: boolean): Merged {
  bindSession();
  const order = useIptvStore(({ providers }) => providers.order);
  const lists = useIptvStore((state) => state.lists);
  const data = useIptvStore((state) => state.data);
  const listsOf = (id: string) => lists[id] ?? EMPTY_LISTS;

  useEffect(() => {
    const known = iptvState().lists;
    const missing = enabled ? order.filter((id) => !known[id]) : [];
    if (!missing.length) return;
    const loaded = Object.fromEntries(missing.map((id) => [id, loadLists(id)]));
    setIptvState({ lists: dictionary(known, loaded) });
  }, [enabled, order]);
  useEffect(() => {
    if (!enabled) return;
    for (const id of providersMissingSnaps(order, (one) => lists[one] ?? EMPTY_LISTS)) void ensureLoaded(id);
  }, [enabled, order, lists]);

  if (!enabled) return NOTHING;
  const loaded = loadedIn(data);
  return {
    favourites: mergedFavourites(order, listsOf, loaded),
    recents: mergedRecents(order, listsOf, loaded),
  };
}

/** The guides of the providers whose channels show together. Their lists are read only where a guide is over. */
export function useMergedGuides(shown: readonly ProviderChannel[]): void {
  const isShown = useIsFocused();
  const ids = [...new Set(shown.map(({ providerId }) => providerId))].join(' ');
  useEffect(() => {
    if (isShown && ids) void loadGuides(ids.split(' '));
  }, [ids, isShown]);
}

async function loadGuides(ids: readonly string[]): Promise<void> {
  for (const id of ids) {
    await loadGuide(id, false);
    // The list brings its guide along.
    if (wantsList(id)) await ensureLoaded(id);
  }
  await ensureSlices();
}

/** Loads all lists and keeps them while something is searched for. */
function useAllLists(active: boolean): void {
  useEffect(() => {
    if (!active) return;
    void ensureAllLoaded();
    return channelHolds.hold();
  }, [active]);
}

const NO_RESULTS: { results: ProviderChannel[]; loading: boolean } = { results: [], loading: false };

export function useMergedSearch(enabled: boolean, query: string): typeof NO_RESULTS {
  bindSession();
  const active = enabled && query.trim() !== '';
  useAllLists(active);
  const order = useIptvStore(({ providers }) => providers.order);
  const data = useIptvStore((state) => state.data);
  if (!active) return NO_RESULTS;
  const size = order.reduce((sum, id) => sum + (data[id]?.index?.channels.length ?? 0), 0);
  const results = timedSearch('merged', size, () =>
    mergeSearchHits(
      order.map((providerId) => {
        const index = data[providerId]?.index;
        return { providerId, hits: index ? searchChannelsRanked(index, query, SEARCH_LIMIT) : [] };
      }),
      SEARCH_LIMIT,
    ),
  );
  const loading = order.some((id) => {
    const { status = 'idle', index = null } = data[id] ?? {};
    return status === 'idle' || status === 'loading' || (status === 'ready' && !index);
  });
  return { results, loading };
}

// Programmes that are on now or start soon

type ByGuideId = ReadonlyMap<string, readonly IptvChannel[]>;
const known = new WeakMap<
  readonly IptvChannel[],
  { names: GuideNames | undefined; byId: Promise<ByGuideId> }
>();

/** Built once for each list and the names in its guide. */
function byGuideId(channels: readonly IptvChannel[], names: GuideNames | undefined): Promise<ByGuideId> {
  const last = known.get(channels);
  if (last && last.names === names) return last.byId;
  const byId = channelsByGuideId(channels, names, createPauses());
  known.set(channels, { names, byId });
  return byId;
}

type Tables = ReadonlyMap<string, ByGuideId>;
const NO_TABLES: Tables = new Map();

/** By provider. Too much for a screen that draws: they come soon after the search has begun. */
function useGuideTables(
  active: boolean,
  { data, guideNames }: Pick<IptvState, 'data' | 'guideNames'>,
): Tables {
  const [tables, setTables] = useState(NO_TABLES);
  useEffect(() => {
    if (!active) return;
    let isOver = false;
    const lists = Object.entries(data).filter(([, { status }]) => status === 'ready');
    const made = lists.map(
      async ([id, { channels }]) => [id, await byGuideId(channels, guideNames[id])] as const,
    );
    void Promise.all(made).then((entries) => {
      if (!isOver) setTables(new Map(entries));
    });
    return () => {
      isOver = true;
    };
  }, [active, data, guideNames]);
  return tables;
}

const NO_HITS: ProgrammeHit[] = [];

/** `view` is a provider or "*all". */
export function useProgrammeSearch(view: string | null | undefined, query: string): ProgrammeHit[] {
  bindSession();
  const minute = useMinute();
  const active = !!view && programmeIndexEnabled() && isProgrammeQuery(query);
  const order = useIptvStore(({ providers }) => providers.order);
  const { programmeSlices, data, guideNames } = useIptvStore(
    useShallow((state) => ({
      programmeSlices: state.programmeSlices,
      data: state.data,
      guideNames: state.guideNames,
    })),
  );
  useEffect(() => {
    if (!active) return;
    void ensureSlices(minute);
    void (view === ALL_PROVIDERS ? ensureAllLoaded() : ensureLoaded(view));
  }, [active, view, minute]);
  useEffect(() => (active ? channelHolds.hold() : undefined), [active]);
  const tables = useGuideTables(active, { data, guideNames });

  if (!active) return NO_HITS;
  const sources = order.flatMap((providerId) => {
    const programmes = programmeSlices[providerId]?.programmes;
    const channels = tables.get(providerId);
    const isAsked = view === ALL_PROVIDERS || view === providerId;
    return isAsked && programmes?.length && channels?.size ? [{ providerId, programmes, channels }] : [];
  });
  if (!sources.length) return NO_HITS;
  const size = sources.reduce((sum, { programmes }) => sum + programmes.length, 0);
  return timedSearch('programmes', size, () => searchProgrammes(sources, query, minute));
}
