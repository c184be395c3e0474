import type { BaseItemDto, BaseItemKind } from '@jellyfin/sdk/lib/generated-client/models';
import { keepPreviousData, useInfiniteQuery, useQuery } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import { useApi } from '@/accounts/session';
import { filesOfBook } from './books';
import { loadAnew, queryKeys, scopeKey } from './cache';
import { pageOrDevice } from './deviceCopies';
import { getItemsByIds } from './lists';
import {
  DEFAULT_MUSIC_OPTIONS,
  getGenreItems,
  getMusicPage,
  getMusicShelf,
  getPlayedSongs,
  type MusicOptions,
  type MusicShelf,
  type MusicTabKind,
  type PlayedOrder,
} from './music';
import { getOnDemandArtistTop, getOnDemandHome } from './onDemand';
import { distinctPages, loadPage, nextPage } from './pages';

const ONDEMAND_LIMIT = 20;
const HALF_HOUR = 30 * 60_000;
const SIX_HOURS = 6 * 60 * 60_000;

/** Of what can be taken along as it stands there. */
const TAB_TYPES: Partial<Record<MusicTabKind, BaseItemKind[]>> = {
  albums: ['MusicAlbum'],
  songs: ['Audio'],
  playlists: ['Playlist'],
  audiobooks: ['AudioBook'],
};

/** The pages hold no item twice, so their items can be joined as they are. */
export function useMusicTab(
  libraryId: string | undefined,
  tab: MusicTabKind,
  options: MusicOptions = DEFAULT_MUSIC_OPTIONS,
) {
  const { api, userId, scope } = useApi();
  return useInfiniteQuery({
    queryKey: queryKeys.music(scope, libraryId ?? '', tab, options),
    queryFn: (context) =>
      pageOrDevice(context, TAB_TYPES[tab] ?? [], options.favorites, () =>
        loadPage(context, (start, limit) =>
          getMusicPage(api, userId, libraryId ?? '', tab, start, limit, options),
        ),
      ),
    initialPageParam: 0,
    getNextPageParam: nextPage,
    select: distinctPages,
    enabled: !!libraryId,
    // Loaded again it would be shuffled anew.
    ...(options.sortBy === 'Random' && { staleTime: 'static' as const }),
  });
}

/** For a list that was sorted by chance, also when it was before. */
export const shuffleMusic = (scope: AccountScope, libraryId: string, tab: MusicTabKind): void =>
  loadAnew({
    queryKey: [...scopeKey(scope), 'music', libraryId, tab],
    predicate: ({ queryKey }) => (queryKey[6] as MusicOptions | undefined)?.sortBy === 'Random',
  });

export function usePlayedSongs(libraryId: string | undefined, order: PlayedOrder) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.played(scope, libraryId ?? '', order),
    queryFn: () => getPlayedSongs(api, userId, libraryId ?? '', order),
    enabled: !!libraryId,
  });
}

export function useMusicShelf(
  libraryId: string | undefined,
  shelf: MusicShelf,
  limit?: number,
  enabled = true,
) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.musicHome(scope, libraryId ?? '', shelf, limit?.toString()),
    queryFn: () => getMusicShelf(api, userId, libraryId ?? '', shelf, limit),
    enabled: enabled && !!libraryId,
    // An undefined time would put aside the usual one.
    ...(shelf === 'genres' && { staleTime: SIX_HOURS }),
  });
}

export function useMusicItemsByIds(libraryId: string, shelf: string, ids: readonly string[], enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.musicHome(scope, libraryId, shelf, ids.join(',')),
    queryFn: () => getItemsByIds(api, userId, ids),
    placeholderData: keepPreviousData,
    enabled: enabled && ids.length > 0,
  });
}

export function useGenreItems(libraryId?: string, genreId?: string) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.children(scope, `${libraryId ?? ''}:${genreId ?? ''}`, 'genre'),
    queryFn: () => getGenreItems(api, userId, libraryId, genreId ?? ''),
    enabled: !!genreId,
  });
}

/** The data is null where the server has no such plugin. */
export function useOnDemandHome(enabled = true) {
  const { api, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.onDemandHome(scope),
    queryFn: () => getOnDemandHome(api, ONDEMAND_LIMIT),
    staleTime: HALF_HOUR,
    enabled,
  });
}

export function useOnDemandArtistTop(artistId?: string) {
  const { api, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.onDemandArtistTop(scope, artistId ?? ''),
    queryFn: () => getOnDemandArtistTop(api, artistId ?? '', ONDEMAND_LIMIT),
    staleTime: HALF_HOUR,
    enabled: !!artistId,
  });
}

/** All files of the book that this one is of. */
export function useBookFiles(file: BaseItemDto, enabled: boolean) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.children(scope, file.Id ?? '', 'bookFiles'),
    queryFn: () => filesOfBook(api, userId, file),
    enabled,
  });
}
