import type { BaseItemDto, ItemSortBy, SortOrder } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiClient, Query } from '@/accounts/client';
import { withFolders } from './books';
import { asLiked } from './browse';
import { fetchItems, fetchPage, fetchPlaylists, ITEM_FIELDS, type ItemPage, LIST_OPTIONS } from './lists';

/** Genres carry no user data, and the request for them takes no such option. */
const OF_GENRES = { enableUserData: undefined };

// The pages of a music library

export type MusicTabKind =
  'albums' | 'artists' | 'authors' | 'genres' | 'playlists' | 'songs' | 'liked' | 'audiobooks';

export type MusicOptions = { sortBy: ItemSortBy; sortOrder: SortOrder; favorites: boolean };
export const DEFAULT_MUSIC_OPTIONS: MusicOptions = {
  sortBy: 'SortName',
  sortOrder: 'Ascending',
  favorites: false,
};

/** By its sort name a file stands at its number: the first ones of all books, then all second ones. */
const BOOK_SORTS: Partial<Record<ItemSortBy, ItemSortBy[]>> = { SortName: ['Album', 'SortName'] };

const SONG_SORTS: Partial<Record<ItemSortBy, ItemSortBy[]>> = {
  SortName: ['Name'],
  Name: ['Name'],
  Album: ['Album', 'SortName'],
  Artist: ['Artist', 'Album', 'SortName'],
};

/** Only the first key follows the wanted order. */
export function musicSort(
  tab: MusicTabKind,
  sortBy: ItemSortBy,
  sortOrder: SortOrder,
): { sortBy: ItemSortBy[]; sortOrder: SortOrder[] } {
  const songs = tab === 'songs' || tab === 'liked';
  const own = songs ? SONG_SORTS : tab === 'audiobooks' ? BOOK_SORTS : {};
  const general: ItemSortBy[] = sortBy === 'SortName' ? [sortBy] : [sortBy, songs ? 'Name' : 'SortName'];
  const keys = own[sortBy] ?? general;
  return { sortBy: keys, sortOrder: keys.map((_, i) => (i ? 'Ascending' : sortOrder)) };
}

export async function getMusicPage(
  api: ApiClient,
  userId: string,
  parentId: string,
  tab: MusicTabKind,
  startIndex: number,
  limit: number,
  options: MusicOptions = DEFAULT_MUSIC_OPTIONS,
): Promise<ItemPage> {
  const { favorites } = options;
  const list: Query = {
    userId,
    ...LIST_OPTIONS,
    ...musicSort(tab, options.sortBy, options.sortOrder),
  };
  const paging = { parentId, startIndex, limit, enableTotalRecordCount: true };
  const isFavorite = favorites || undefined;
  const filters = favorites || tab === 'liked' ? ['IsFavorite'] : undefined;
  const items = (includeItemTypes: string[], more?: Query) =>
    fetchPage(api, '/Items', { ...list, ...paging, filters, includeItemTypes, recursive: true, ...more });
  switch (tab) {
    case 'artists':
    case 'authors': {
      const fields = [...ITEM_FIELDS, 'ItemCounts'];
      const page = await fetchPage(api, '/Artists/AlbumArtists', { ...list, ...paging, isFavorite, fields });
      return isFavorite ? { ...page, items: page.items.map(asLiked) } : page;
    }
    case 'genres':
      return fetchPage(api, '/Genres', { ...list, ...paging, isFavorite, ...OF_GENRES });
    case 'playlists':
      return fetchPlaylists(api, { ...list, filters, mediaTypes: ['Audio'], recursive: true });
    case 'songs':
    case 'liked':
      return items(['Audio']);
    case 'audiobooks': {
      // A heart for a book of several files is its folder's.
      const types = ['AudioBook', 'MusicAlbum', ...(favorites ? ['Folder'] : [])];
      const page = await items(types, { fields: [...ITEM_FIELDS, 'ParentId'] });
      return { ...page, items: await withFolders(api, userId, page.items) };
    }
    default:
      return items(['MusicAlbum']);
  }
}

// The rows of a music library

export type PlayedOrder = 'recent' | 'most';

export const getPlayedSongs = (
  api: ApiClient,
  userId: string,
  parentId: string,
  order: PlayedOrder,
): Promise<BaseItemDto[]> =>
  fetchItems(api, '/Items', {
    userId,
    parentId,
    includeItemTypes: ['Audio', 'AudioBook'],
    recursive: true,
    filters: ['IsPlayed'],
    sortBy: order === 'recent' ? ['DatePlayed', 'SortName'] : ['PlayCount', 'DatePlayed'],
    sortOrder: ['Descending', 'Descending'],
    limit: 20,
    ...LIST_OPTIONS,
  });

export type MusicShelf =
  'playPool' | 'newReleases' | 'favouriteAlbums' | 'favouriteArtists' | 'playlists' | 'genres';

export async function getMusicShelf(
  api: ApiClient,
  userId: string,
  parentId: string,
  shelf: MusicShelf,
  limit = 24,
): Promise<BaseItemDto[]> {
  const row = { userId, parentId, limit, ...LIST_OPTIONS };
  switch (shelf) {
    case 'playPool':
      return fetchItems(api, '/Items', {
        ...row,
        includeItemTypes: ['Audio'],
        recursive: true,
        filters: ['IsPlayed'],
        sortBy: ['PlayCount', 'DatePlayed'],
        sortOrder: ['Descending', 'Descending'],
        fields: [...ITEM_FIELDS, 'Genres'],
      });
    case 'newReleases':
      return fetchItems(api, '/Items', {
        ...row,
        includeItemTypes: ['MusicAlbum'],
        recursive: true,
        sortBy: ['PremiereDate', 'ProductionYear', 'SortName'],
        sortOrder: ['Descending', 'Descending', 'Ascending'],
      });
    case 'favouriteAlbums':
      return fetchItems(api, '/Items', {
        ...row,
        includeItemTypes: ['MusicAlbum'],
        recursive: true,
        isFavorite: true,
        sortBy: ['SortName'],
      });
    case 'favouriteArtists': {
      const query = { ...row, isFavorite: true, sortBy: ['SortName'] };
      return (await fetchItems(api, '/Artists/AlbumArtists', query)).map(asLiked);
    }
    case 'playlists': {
      const { items } = await fetchPlaylists(api, {
        userId,
        mediaTypes: ['Audio'],
        recursive: true,
        sortBy: ['DateCreated', 'SortName'],
        sortOrder: ['Descending', 'Ascending'],
        ...LIST_OPTIONS,
      });
      return items.slice(0, limit);
    }
    case 'genres':
      return fetchItems(api, '/Genres', {
        ...row,
        ...OF_GENRES,
        fields: [...ITEM_FIELDS, 'ItemCounts'],
      });
  }
}

export const getGenreItems = (
  api: ApiClient,
  userId: string,
  parentId: string | undefined,
  genreId: string,
): Promise<BaseItemDto[]> =>
  fetchItems(api, '/Items', {
    userId,
    parentId: parentId || undefined,
    genreIds: [genreId],
    includeItemTypes: ['MusicAlbum'],
    recursive: true,
    sortBy: ['SortName'],
    ...LIST_OPTIONS,
  });
