import type { MediaType } from '@jellyfin/sdk/lib/generated-client/models';
import { useQueries, useQuery } from '@tanstack/react-query';
import { type ApiAccess, useApi } from '@/accounts/session';
import { queryKeys } from './cache';
import { nextOnDevice, orDevice } from './deviceCopies';
import {
  getGenreVideos,
  getLatest,
  getMovieRecommendations,
  getNextUp,
  getResume,
  getShortMoviePool,
  getVideoGenres,
} from './home';
import { type BrowseRow, useBrowseRows } from './searchHooks';

const HOUR = 60 * 60_000;

export function useResume(mediaType: MediaType) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.resume(scope, mediaType),
    queryFn: () => getResume(api, userId, mediaType),
  });
}

export function useNextUp(seriesId?: string) {
  const { api, userId, scope } = useApi();
  const queryKey = queryKeys.nextUp(scope, seriesId);
  const find = () => {
    const next = seriesId ? nextOnDevice(scope, { Id: seriesId, Type: 'Series' }) : null;
    return next && [next];
  };
  return useQuery({
    queryKey,
    ...orDevice(queryKey, userId, () => getNextUp(api, userId, seriesId), find),
  });
}

const latestQuery = ({ api, userId, scope }: ApiAccess, parentId: string) => ({
  queryKey: queryKeys.latest(scope, parentId),
  queryFn: () => getLatest(api, userId, parentId),
});

export const useLatest = (parentId: string) => useQuery(latestQuery(useApi(), parentId));

export function useMovieRecommendations(enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.recommendations(scope),
    queryFn: () => getMovieRecommendations(api, userId),
    staleTime: 12 * HOUR,
    enabled,
  });
}

export function useShortMoviePool(limit: number, enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.shortMovies(scope),
    queryFn: () => getShortMoviePool(api, userId, limit),
    staleTime: HOUR,
    enabled,
  });
}

export function useVideoGenres(enabled = true) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.videoGenres(scope),
    queryFn: () => getVideoGenres(api, userId),
    staleTime: 24 * HOUR,
    enabled,
  });
}

/** The day is part of the key: a new day asks anew. */
export function useGenreOfDayItems(day: string, genreId: string | undefined, limit: number) {
  const { api, userId, scope } = useApi();
  return useQuery({
    queryKey: queryKeys.genreOfDay(scope, day, genreId ?? ''),
    queryFn: () => getGenreVideos(api, userId, genreId ?? '', limit),
    staleTime: 6 * HOUR,
    enabled: !!genreId,
  });
}

const ANY_TITLE: BrowseRow = {
  key: 'any',
  title: '',
  query: {
    types: ['Movie', 'Series', 'Video', 'MusicVideo', 'Audio', 'AudioBook', 'Book', 'Photo'],
    sortBy: ['SortName'],
    sortOrder: ['Ascending'],
    limit: 1,
  },
};

/** Whether it's known that the server has none; these are the libraries whose latest titles are shown. */
export function useHasNoTitles(parentIds: readonly string[]): boolean {
  const access = useApi();
  const hasNoLatest = useQueries({
    queries: parentIds.map((parentId) => latestQuery(access, parentId)),
    combine: (answers) => answers.every(({ data }) => data?.length === 0),
  });
  // What was watched doesn't count as new any more.
  const { data } = useBrowseRows('any', [ANY_TITLE], hasNoLatest);
  return hasNoLatest && data?.length === 0;
}
