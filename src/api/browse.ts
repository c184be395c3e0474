import type {
  BaseItemDto,
  BaseItemKind,
  ItemSortBy,
  QueryFiltersLegacy,
  SortOrder,
} from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId, type Query } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { keepUserData } from '@/downloads/userData';
import { withNewestPlace } from '@/outbox/newestPlace';
import { shortList, wholeBook } from './books';
import {
  DISC_ORDER,
  fetchItems,
  fetchPage,
  fetchPlaylists,
  ITEM_FIELDS,
  type ItemPage,
  itemsIn,
  LIST_OPTIONS,
  LONG_LIST,
} from './lists';
import { withPlainOverview } from './overview';

// Libraries

export const getViews = (api: ApiClient, userId: string): Promise<BaseItemDto[]> =>
  fetchItems(api, '/UserViews', { userId });

export type LibraryQuery = {
  parentId: string;
  includeItemTypes: BaseItemKind[];
  sortBy: ItemSortBy;
  sortOrder: SortOrder;
  /** "played", "unplayed"; anything else is all. */
  played: string;
  favorites: boolean;
  genres: string[];
  years: number[];
};

/** The keys that stand for a sort field of the screens, in the server's words for this list. */
function librarySort(sortBy: ItemSortBy, onlyType: BaseItemKind | undefined): string[] {
  if (sortBy === 'DatePlayed' && onlyType === 'Series') return ['SeriesDatePlayed', 'SortName'];
  // A second key undoes the shuffle where the server sorts in memory.
  return sortBy === 'SortName' || sortBy === 'Random' ? [sortBy] : [sortBy, 'SortName'];
}

export async function getLibraryPage(
  api: ApiClient,
  userId: string,
  query: LibraryQuery,
  startIndex: number,
  limit: number,
): Promise<ItemPage> {
  const { includeItemTypes, played, favorites } = query;
  const onlyType = includeItemTypes.length === 1 ? includeItemTypes[0] : undefined;
  const filters = [
    played === 'played' && 'IsPlayed',
    played === 'unplayed' && 'IsUnplayed',
    favorites && 'IsFavorite',
  ].filter((it) => it !== false);
  const request: Query = {
    userId,
    parentId: query.parentId || undefined,
    includeItemTypes,
    recursive: true,
    sortBy: librarySort(query.sortBy, onlyType),
    sortOrder: [query.sortOrder],
    filters,
    genres: query.genres,
    years: query.years,
    ...LIST_OPTIONS,
  };
  if (onlyType === 'Playlist') return fetchPlaylists(api, request);
  const fetchFrom = (start: number, count: number, only?: Query) =>
    fetchPage(
      api,
      '/Items',
      { ...request, startIndex: start, limit: count, enableTotalRecordCount: true, ...only },
      LONG_LIST,
    );
  const page = await fetchFrom(startIndex, limit);
  const { items, total } = page;
  if (!includeItemTypes.includes('PhotoAlbum') || startIndex + items.length < total) return page;
  // Photos that lie in no album come last. All photos of the library would bring those of the albums, too.
  const room = limit - items.length;
  const loose = { includeItemTypes: ['Photo'], recursive: false };
  const photos = await fetchFrom(Math.max(0, startIndex - total), Math.max(1, room), loose);
  return { items: [...items, ...photos.items.slice(0, room)], total: total + photos.total, startIndex };
}

export async function getFilters(
  api: ApiClient,
  userId: string,
  parentId: string,
  includeItemTypes: readonly BaseItemKind[],
): Promise<QueryFiltersLegacy> {
  const query = { userId, parentId: parentId || undefined, includeItemTypes };
  const filters = await api.get<QueryFiltersLegacy | null>('/Items/Filters', query);
  if (!Array.isArray(filters?.Genres)) throw unreadableError();
  return filters;
}

// Items and what belongs to them

/** What an item lies in, from its folder up to the server's root. */
export const getAncestors = (api: ApiClient, userId: string, itemId: string): Promise<BaseItemDto[]> =>
  api.get<BaseItemDto[]>(`/Items/${pathId(itemId)}/Ancestors`, { userId });

export async function getItem(api: ApiClient, userId: string, itemId: string): Promise<BaseItemDto> {
  const item = await api.get<BaseItemDto | null>(`/Items/${pathId(itemId)}`, { userId });
  if (!item?.Id) throw unreadableError();
  // The server may remember the heart from a list of artists, which has none.
  if (item.Type === 'MusicArtist' && !item.UserData?.IsFavorite) {
    const query = { userId, ids: [item.Id], filters: ['IsFavorite'] };
    const [liked] = await fetchItems(api, '/Items', query).catch(() => []);
    if (liked) return asLiked(item);
  }
  const newest = withNewestPlace(userId, withPlainOverview(await wholeBook(api, userId, item)));
  keepUserData(userId, [newest]);
  return newest;
}

export const asLiked = (item: BaseItemDto): BaseItemDto => ({
  ...item,
  UserData: { ...item.UserData, IsFavorite: true } as BaseItemDto['UserData'],
});

export const getSeasons = (api: ApiClient, userId: string, seriesId: string): Promise<BaseItemDto[]> =>
  fetchItems(api, `/Shows/${pathId(seriesId)}/Seasons`, { userId, ...LIST_OPTIONS });

export const getEpisodes = (
  api: ApiClient,
  userId: string,
  seriesId: string,
  seasonId: string,
): Promise<BaseItemDto[]> =>
  fetchItems(api, `/Shows/${pathId(seriesId)}/Episodes`, {
    seasonId,
    userId,
    ...LIST_OPTIONS,
    fields: [...ITEM_FIELDS, 'Overview'],
  });

export type ChildrenKind =
  'tracks' | 'playlist' | 'artistAlbums' | 'artistAppearsOn' | 'artistSongs' | 'personItems' | 'items';

const NEWEST_ALBUMS = {
  includeItemTypes: ['MusicAlbum'],
  recursive: true,
  sortBy: ['ProductionYear', 'SortName'],
  sortOrder: ['Descending', 'Ascending'],
} satisfies Query;

const CHILDREN: Record<Exclude<ChildrenKind, 'playlist'>, (parentId: string) => Query> = {
  tracks: (parentId) => ({
    parentId,
    mediaTypes: ['Audio'],
    recursive: true,
    sortBy: DISC_ORDER,
  }),
  artistAlbums: (id) => ({ albumArtistIds: [id], ...NEWEST_ALBUMS }),
  artistAppearsOn: (id) => ({ contributingArtistIds: [id], ...NEWEST_ALBUMS, limit: 50 }),
  artistSongs: (id) => ({
    artistIds: [id],
    includeItemTypes: ['Audio', 'AudioBook'],
    recursive: true,
    sortBy: ['PlayCount', 'SortName'],
    sortOrder: ['Descending', 'Ascending'],
  }),
  personItems: (id) => ({
    personIds: [id],
    includeItemTypes: ['Movie', 'Series'],
    recursive: true,
    sortBy: ['PremiereDate', 'SortName'],
    sortOrder: ['Descending', 'Ascending'],
  }),
  items: (parentId) => ({ parentId, sortBy: ['PremiereDate', 'SortName'] }),
};

const ARTIST_SONGS = 20;

/** In their order; with a limit only the first ones. */
export async function getChildren(
  api: ApiClient,
  userId: string,
  parentId: string,
  kind: ChildrenKind,
  limit?: number,
): Promise<BaseItemDto[]> {
  if (kind === 'playlist')
    return fetchItems(api, `/Playlists/${pathId(parentId)}/Items`, { userId, limit, ...LIST_OPTIONS });
  const query: Query = { userId, limit, ...CHILDREN[kind](parentId), ...LIST_OPTIONS };
  if (kind !== 'artistSongs') return fetchItems(api, '/Items', query);
  return shortList(api, userId, ARTIST_SONGS, (most) =>
    fetchItems(api, '/Items', { ...query, limit: most, fields: [...ITEM_FIELDS, 'ParentId'] }),
  );
}

export async function getLocalTrailers(
  api: ApiClient,
  userId: string,
  itemId: string,
): Promise<BaseItemDto[]> {
  const query = { userId };
  return itemsIn((await api.get(`/Items/${pathId(itemId)}/LocalTrailers`, query)) ?? [], query);
}

export const getSimilar = (api: ApiClient, userId: string, itemId: string): Promise<BaseItemDto[]> =>
  shortList(api, userId, 16, (limit) => {
    const query = { userId, limit, fields: [...ITEM_FIELDS, 'ParentId'] };
    return fetchItems(api, `/Items/${pathId(itemId)}/Similar`, query);
  });
