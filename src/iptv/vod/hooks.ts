import { useEffect } from 'react';
import { bindSession } from '../binding';
import { useIptvStore } from '../store';
import { timedSearch } from '../timedSearch';
import {
  ALL_CATEGORY,
  findTitle,
  loadAll,
  loadCategories,
  loadCategory,
  loadInfo,
  refreshCatalogue,
} from './catalogue';
import { EMPTY_VOD_LISTS } from './lists';
import { forgetPosition, toggleFavouriteTitle, vodListsOf } from './playing';
import type { VodKind, VodLists, VodTitle } from './records';
import {
  catalogueKey,
  categoryKey,
  EMPTY_ALL,
  EMPTY_CATEGORIES,
  EMPTY_INFO,
  EMPTY_LIST,
  infoKey,
  useVodStore,
  type VodEntry,
} from './store';
import { searchTitles } from './titleSearch';

// What screens see of films and series. Each hook loads what it shows.

type Id = string | null | undefined;

/** With another login it is another one: what shows is then loaded anew. */
const useProvider = (id: Id) => useIptvStore(({ providers }) => (id ? providers.providers[id] : undefined));

export function useVodCategories(id: Id, kind: VodKind): typeof EMPTY_CATEGORIES {
  bindSession();
  const provider = useProvider(id);
  useEffect(() => {
    if (provider) void loadCategories(provider.id, kind);
  }, [provider, kind]);
  return useVodStore(({ categories }) => (id && categories[catalogueKey(id, kind)]) || EMPTY_CATEGORIES);
}

const useAll = (id: Id, kind: VodKind) =>
  useVodStore(({ all }) => (id && all[catalogueKey(id, kind)]) || EMPTY_ALL);

/** `ALL_CATEGORY` holds every title of the kind. */
export function useVodCategory(id: Id, kind: VodKind, category: string): VodEntry<readonly VodTitle[]> {
  bindSession();
  const provider = useProvider(id);
  useEffect(() => {
    if (provider) void loadCategory(provider.id, kind, category);
  }, [provider, kind, category]);
  const all = useAll(id, kind);
  const list = useVodStore(({ lists }) => (id && lists[categoryKey(id, kind, category)]) || EMPTY_LIST);
  return category === ALL_CATEGORY ? { ...all, data: all.data.titles } : list;
}

export function useVodSearch(
  id: Id,
  kind: VodKind,
  query: string,
): { status: VodEntry<unknown>['status']; error: string | null; results: VodTitle[] } {
  bindSession();
  const isAsked = query.trim() !== '';
  const provider = useProvider(id);
  useEffect(() => {
    if (provider && isAsked) void loadAll(provider.id, kind);
  }, [provider, kind, isAsked]);
  const { status, error, data } = useAll(id, kind);
  const { index } = data;
  const results =
    isAsked && index ? timedSearch(kind, index.titles.length, () => searchTitles(index, query)) : [];
  return { status, error, results };
}

export function useVodInfo(id: Id, kind: VodKind, titleId: Id): typeof EMPTY_INFO {
  bindSession();
  const provider = useProvider(id);
  useEffect(() => {
    if (provider && titleId) void loadInfo(provider.id, kind, titleId);
  }, [provider, kind, titleId]);
  return useVodStore(({ info }) => (id && titleId && info[infoKey(id, kind, titleId)]) || EMPTY_INFO);
}

/** Found in whatever is loaded. */
export const useVodTitle = (id: Id, kind: VodKind, titleId: Id): VodTitle | null =>
  useVodStore(() => (id && titleId ? findTitle(id, kind, titleId) : null));

/** Loads all titles of the kind while one is looked for. */
export function useEnsureTitle(id: Id, kind: VodKind, needed: boolean): VodEntry<unknown>['status'] {
  const provider = useProvider(id);
  useEffect(() => {
    if (provider && needed) void loadAll(provider.id, kind);
  }, [provider, kind, needed]);
  return useAll(id, kind).status;
}

export function useVodLists(id: Id): VodLists {
  bindSession();
  useEffect(() => {
    if (id) vodListsOf(id);
  }, [id]);
  return useVodStore(({ vodLists }) => (id && vodLists[id]) || EMPTY_VOD_LISTS);
}

/** Does the provider offer films, and series? */
export function useVodKinds(id: Id): Record<VodKind, boolean> {
  const isXtream = useIptvStore(({ providers }) => !!id && providers.providers[id]?.kind === 'xtream');
  const vod = useVodStore(({ m3u }) => (id ? m3u[id] : undefined));
  return { film: isXtream || !!vod?.films.length, series: isXtream || !!vod?.series.length };
}

/** What a screen may do with films and series. */
export const vod = {
  refresh: refreshCatalogue,
  toggleFavourite: toggleFavouriteTitle,
  forget: forgetPosition,
  reloadInfo: (id: string, kind: VodKind, titleId: string): Promise<void> =>
    loadInfo(id, kind, titleId, true),
};
