import { isObject } from '@/basics/guards';
import { channelsWhenLoaded, ensureLoaded, refresh } from '../channels';
import { IptvError } from '../errors';
import { readSecrets, xtreamLogin } from '../secrets';
import { iptvState, providerById } from '../store';
import { MAX_JSON_BYTES, transport } from '../transport';
import { parseXtreamAuth, xtreamApiUrl } from '../xtream';
import { allFile, categoriesFile, categoryFile, infoFile, isNamedList } from './cacheFiles';
import { seasonsFromEpisodes } from './episodes';
import { given } from './fields';
import { loadPiece, once } from './pieces';
import { EMPTY_M3U_VOD, type M3uVod, type VodInfo, type VodKind, type VodTitle } from './records';
import {
  catalogueKey,
  categoryKey,
  EMPTY_ALL,
  EMPTY_CATEGORIES,
  EMPTY_INFO,
  EMPTY_LIST,
  infoKey,
  patchVod,
  vodState,
} from './store';
import { buildTitleIndex } from './titleSearch';
import {
  parseSeriesInfo,
  parseSeriesList,
  parseVodCategories,
  parseVodInfo,
  parseVodStreams,
} from './xtreamTitles';

// The films and series that a provider offers.

export const ALL_CATEGORY = '*';
const STALE_CATALOGUE_MS = 86_400_000;
const STALE_INFO_MS = 7 * STALE_CATALOGUE_MS;

const isXtream = (id: string) => providerById(id)?.kind === 'xtream';

// Asking an Xtream server

function requestTo(id: string, action: string, query?: Record<string, string>) {
  const provider = providerById(id);
  const login = provider && xtreamLogin(provider, readSecrets(id));
  if (!login) throw new IptvError('denied');
  return {
    url: xtreamApiUrl(login, action, query),
    options: { userAgent: provider.userAgent, maxBytes: MAX_JSON_BYTES },
  };
}

async function ask(id: string, action: string, query?: Record<string, string>): Promise<unknown> {
  const { url, options } = requestTo(id, action, query);
  return transport.json(url, options);
}

/** Providers without films have any empty value to say so. One that refuses the account answers as to a sign-in. */
function listIn(answer: unknown): unknown[] {
  if (Array.isArray(answer)) return answer;
  if (!isObject(answer) || !Object.keys(answer).length) return [];
  const auth = parseXtreamAuth(answer);
  if (!auth.ok) throw new IptvError(auth.reason);
  return [];
}

async function askTitles(id: string, kind: VodKind, query?: Record<string, string>): Promise<VodTitle[]> {
  const { url, options } = requestTo(id, kind === 'film' ? 'get_vod_streams' : 'get_series', query);
  const parse = kind === 'film' ? parseVodStreams : parseSeriesList;
  const known = new Set<number>();
  const titles: VodTitle[] = [];
  for await (const piece of transport.items(url, options))
    for (const title of parse(listIn(piece), known)) titles.push(title);
  return titles;
}

// Playlists hold their films and series themselves

async function playlistVod(id: string): Promise<M3uVod> {
  if (!vodState().m3u[id] && iptvState().data[id]?.status !== 'ready') {
    await ensureLoaded(id);
    if (iptvState().data[id]?.status === 'loading') await channelsWhenLoaded(id);
  }
  return vodState().m3u[id] ?? EMPTY_M3U_VOD;
}

/** What is there now, and needs no asking. */
const ready = <T>(data: T) => ({
  status: 'ready' as const,
  data,
  error: null,
  refreshing: false,
  savedAt: Date.now(),
});

// Loading. None of these fails: the outcome stands in the store.

export function loadCategories(id: string, kind: VodKind, forced = false): Promise<void> {
  const key = catalogueKey(id, kind);
  const patch = (change: Partial<typeof EMPTY_CATEGORIES>) =>
    patchVod('categories', key, EMPTY_CATEGORIES, change);
  return once(id, `cats:${key}`, forced, async () => {
    if (isXtream(id))
      return loadPiece(
        id,
        {
          file: categoriesFile(kind),
          staleMs: STALE_CATALOGUE_MS,
          fits: isNamedList,
          ask: async () =>
            parseVodCategories(
              listIn(await ask(id, kind === 'film' ? 'get_vod_categories' : 'get_series_categories')),
            ),
          toShow: (categories) => categories,
          entry: () => vodState().categories[key],
          patch,
        },
        forced,
      );
    const { filmCategories, seriesCategories } = await playlistVod(id);
    if (providerById(id)) patch(ready(kind === 'film' ? filmCategories : seriesCategories));
  });
}

export function loadAll(id: string, kind: VodKind, forced = false): Promise<void> {
  const key = catalogueKey(id, kind);
  const patch = (change: Partial<typeof EMPTY_ALL>) => patchVod('all', key, EMPTY_ALL, change);
  return once(id, `all:${key}`, forced, async () => {
    if (isXtream(id))
      return loadPiece(
        id,
        {
          file: allFile(kind),
          staleMs: STALE_CATALOGUE_MS,
          fits: isNamedList,
          ask: () => askTitles(id, kind),
          toShow: async (titles: VodTitle[]) => ({ titles, index: await buildTitleIndex(titles) }),
          entry: () => vodState().all[key],
          patch,
        },
        forced,
      );
    const { films, series } = await playlistVod(id);
    const titles = kind === 'film' ? films : series;
    const shown = vodState().all[key];
    if (shown?.status === 'ready' && shown.data.titles === titles) return;
    const index = await buildTitleIndex(titles);
    if (providerById(id)) patch(ready({ titles, index }));
  });
}

export function loadCategory(id: string, kind: VodKind, category: string, forced = false): Promise<void> {
  if (category === ALL_CATEGORY) return loadAll(id, kind, forced);
  const key = categoryKey(id, kind, category);
  const patch = (change: Partial<typeof EMPTY_LIST>) => patchVod('lists', key, EMPTY_LIST, change);
  const all = () => vodState().all[catalogueKey(id, kind)];
  return once(id, `list:${key}`, forced, async () => {
    if (isXtream(id) && (forced || all()?.status !== 'ready'))
      return loadPiece(
        id,
        {
          file: categoryFile(kind, category),
          staleMs: STALE_CATALOGUE_MS,
          fits: isNamedList,
          ask: () => askTitles(id, kind, { category_id: category }),
          toShow: (titles) => titles,
          entry: () => vodState().lists[key],
          patch,
        },
        forced,
      );
    if (!isXtream(id)) await loadAll(id, kind);
    const titles = all()?.data.titles.filter(({ categoryId }) => categoryId === category);
    if (providerById(id)) patch(ready(titles ?? []));
  });
}

export function loadInfo(id: string, kind: VodKind, titleId: string, forced = false): Promise<void> {
  const key = infoKey(id, kind, titleId);
  const patch = (change: Partial<typeof EMPTY_INFO>) => patchVod('info', key, EMPTY_INFO, change);
  return once(id, `info:${key}`, forced, async () => {
    if (isXtream(id))
      return loadPiece(
        id,
        {
          file: infoFile(kind, titleId),
          staleMs: STALE_INFO_MS,
          fits: (data) => isObject(data) && (kind === 'film' || Array.isArray(data.seasons)),
          ask: () => askInfo(id, kind, titleId),
          toShow: (info): VodInfo | null => info,
          entry: () => vodState().info[key],
          patch,
        },
        forced,
      );
    await playlistVod(id);
    const title = findTitle(id, kind, titleId);
    if (!providerById(id)) return;
    if (title) patch(ready(playlistInfo(title)));
    else patch({ status: 'error', data: null, error: 'This title is not in the list any more.' });
  });
}

async function askInfo(id: string, kind: VodKind, titleId: string): Promise<VodInfo> {
  if (kind === 'film') return parseVodInfo(await ask(id, 'get_vod_info', { vod_id: titleId })) ?? {};
  const name = findTitle(id, kind, titleId)?.name;
  const info = parseSeriesInfo(await ask(id, 'get_series_info', { series_id: titleId }), name);
  if (!info) throw new IptvError('answer');
  return info;
}

const playlistInfo = ({ episodes, poster, year, ext }: VodTitle): VodInfo =>
  episodes ? given({ seasons: seasonsFromEpisodes(episodes), poster, year }) : given({ ext });

/** Asks for everything of a kind again that was loaded, or should have been. */
export async function refreshCatalogue(id: string, kind: VodKind): Promise<void> {
  const key = catalogueKey(id, kind);
  const tell = (change: Partial<typeof EMPTY_CATEGORIES>) => {
    if (providerById(id)) patchVod('categories', key, EMPTY_CATEGORIES, change);
  };
  if (!isXtream(id)) {
    tell({ refreshing: true });
    await refresh(id);
  }
  const categories = Object.keys(vodState().lists).flatMap((one) =>
    one.startsWith(`${key}:`) ? one.slice(key.length + 1) : [],
  );
  await Promise.all([
    loadCategories(id, kind, true),
    ['ready', 'error'].includes(vodState().all[key]?.status ?? '') && loadAll(id, kind, true),
    ...categories.map((category) => loadCategory(id, kind, category, true)),
  ]);
  const failed = isXtream(id) ? null : iptvState().data[id]?.error;
  if (failed) tell({ error: failed });
}

/** Looks in everything that is loaded. */
export function findTitle(id: string, kind: VodKind, titleId: string): VodTitle | null {
  const { all, lists, m3u } = vodState();
  const key = catalogueKey(id, kind);
  const places = [
    all[key]?.data.titles,
    ...Object.entries(lists).flatMap(([one, entry]) => (one.startsWith(`${key}:`) ? [entry.data] : [])),
    kind === 'film' ? m3u[id]?.films : m3u[id]?.series,
  ];
  for (const titles of places) {
    const title = titles?.find((one) => one.id === titleId);
    if (title) return title;
  }
  return null;
}
