import { create } from 'zustand';
import { storage } from '@/accounts/stores';
import { keep, kept } from '@/settings/keep';
import { dictionary } from '../records';
import { placeOf } from '../store';
import { migrateVodLists } from './lists';
import type { M3uVod, VodCategory, VodInfo, VodKind, VodLists, VodTitle } from './records';

// Films and series of the signed-in user's providers. Like the store of the channels, it changes nothing in place.

/** Titles with their names prepared for searching. */
export type TitleIndex = { titles: readonly VodTitle[]; folded: readonly string[] };

/** One piece of a catalogue. */
export type VodEntry<T> = {
  status: 'idle' | 'loading' | 'ready' | 'error';
  data: T;
  error: string | null;
  /** A newer copy is on its way while this one shows. */
  refreshing: boolean;
  savedAt: number;
};
export type AllTitles = { titles: readonly VodTitle[]; index: TitleIndex | null };

const empty = <T>(data: T): VodEntry<T> => ({
  status: 'idle',
  data,
  error: null,
  refreshing: false,
  savedAt: 0,
});
export const EMPTY_CATEGORIES = empty<readonly VodCategory[]>([]);
export const EMPTY_LIST = empty<readonly VodTitle[]>([]);
export const EMPTY_ALL = empty<AllTitles>({ titles: [], index: null });
export const EMPTY_INFO = empty<VodInfo | null>(null);

type ByKey<T> = Readonly<Record<string, T>>;
export type VodState = {
  categories: ByKey<typeof EMPTY_CATEGORIES>;
  lists: ByKey<typeof EMPTY_LIST>;
  all: ByKey<typeof EMPTY_ALL>;
  info: ByKey<typeof EMPTY_INFO>;
  m3u: ByKey<M3uVod>;
  vodLists: ByKey<VodLists>;
  /** A title plays, and its place in the lists changes every few seconds. */
  isWatching: boolean;
};
/** The sections that hold catalogue pieces. */
export type VodSectionName = 'categories' | 'lists' | 'all' | 'info';

const nothing = (): VodState => ({
  categories: dictionary(),
  lists: dictionary(),
  all: dictionary(),
  info: dictionary(),
  m3u: dictionary(),
  vodLists: dictionary(),
  isWatching: false,
});

export const useVodStore = create<VodState>()(nothing);
export const vodState = useVodStore.getState;
export const setVodState = (patch: Partial<VodState>): void => useVodStore.setState(patch);
export const resetVodState = (): void => setVodState(nothing());

export const catalogueKey = (id: string, kind: VodKind): string => `${id}:${kind}`;
export const categoryKey = (id: string, kind: VodKind, categoryId: string): string =>
  `${id}:${kind}:${categoryId}`;
export const infoKey = categoryKey;

export function patchVod<Name extends VodSectionName>(
  section: Name,
  key: string,
  emptyEntry: VodState[Name][string],
  patch: Partial<VodState[Name][string]>,
): void {
  const entries = vodState()[section] as ByKey<object>;
  setVodState({ [section]: dictionary(entries, { [key]: { ...(entries[key] ?? emptyEntry), ...patch } }) });
}

export function setM3uVod(id: string, vod: M3uVod | null): void {
  const m3u = dictionary(vodState().m3u);
  if (vod) m3u[id] = vod;
  else if (id in m3u) delete m3u[id];
  else return;
  setVodState({ m3u });
}

const listsKey = (id: string) => `iptv.vod.${placeOf(id)}`;

export const loadVodLists = (id: string): VodLists => kept(listsKey(id), migrateVodLists);
export const showVodLists = (id: string, lists: VodLists): void =>
  setVodState({ vodLists: dictionary(vodState().vodLists, { [id]: lists }) });
export const saveVodLists = (id: string, lists: VodLists): void => keep(listsKey(id), lists);

/** Takes away the entries of a provider, or of one kind of its titles. */
export function dropEntries(prefix: string, sections: readonly (keyof VodState)[]): void {
  for (const section of sections) {
    const entries = Object.entries(vodState()[section] as ByKey<object>);
    const kept = entries.filter(([key]) => key !== prefix && !key.startsWith(`${prefix}:`));
    if (kept.length < entries.length) setVodState({ [section]: dictionary(Object.fromEntries(kept)) });
  }
}

export function removeVodData(id: string): void {
  storage.remove(listsKey(id));
  dropEntries(id, ['categories', 'lists', 'all', 'info', 'm3u', 'vodLists']);
}
