import type { BaseItemDto, MediaType, RecommendationDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiClient } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { isNetworkError } from '@/net/reachability';
import { booksWith, shortList } from './books';
import { getSimilar } from './browse';
import { wholeFilms } from './filmFiles';
import { BEST_FIRST, fetchItems, ITEM_FIELDS, itemsIn, LIST_OPTIONS } from './lists';

// The rows of Home

export async function getResume(
  api: ApiClient,
  userId: string,
  mediaType: MediaType,
): Promise<BaseItemDto[]> {
  const begun = await fetchItems(api, '/UserItems/Resume', {
    userId,
    mediaTypes: [mediaType],
    limit: 20,
    ...LIST_OPTIONS,
    fields: [...ITEM_FIELDS, 'ParentId'],
  });
  return wholeFilms(api, userId, await booksWith(api, userId, begun));
}

/** Of one series the half watched episode counts too; the home row has another row for those. */
export async function getNextUp(api: ApiClient, userId: string, seriesId?: string): Promise<BaseItemDto[]> {
  const next = await fetchItems(api, '/Shows/NextUp', {
    userId,
    seriesId,
    limit: 20,
    enableResumable: seriesId !== undefined,
    ...LIST_OPTIONS,
  });
  if (next.length || !seriesId) return next;
  // Of a series that was seen to its end and begun again the server knows no next episode.
  return fetchItems(api, '/UserItems/Resume', {
    userId,
    parentId: seriesId,
    mediaTypes: ['Video'],
    limit: 1,
    ...LIST_OPTIONS,
  });
}

const LATEST = 20;

export async function getLatest(api: ApiClient, userId: string, parentId: string): Promise<BaseItemDto[]> {
  return shortList(api, userId, LATEST, async (limit) => {
    const query = { userId, parentId, limit, ...LIST_OPTIONS, fields: [...ITEM_FIELDS, 'ParentId'] };
    const items = itemsIn(await api.get<BaseItemDto[]>('/Items/Latest', query), query);
    // Here it counts the new episodes or songs, not what the title holds.
    return items.map(({ ChildCount: _, ...item }) => item);
  });
}

const RECOMMENDED = 12;

/**
 * The server fills every category with the same films. Where a category says which film it goes by, the
 * films like that one take their place.
 */
export async function getMovieRecommendations(api: ApiClient, userId: string): Promise<RecommendationDto[]> {
  const categories = await api.get<RecommendationDto[]>('/Movies/Recommendations', {
    userId,
    categoryLimit: 4,
    itemLimit: RECOMMENDED,
    fields: ITEM_FIELDS,
  });
  if (!Array.isArray(categories)) throw unreadableError();
  const filled = categories.map(async (category) => {
    const { CategoryId, RecommendationType: type } = category;
    if (!CategoryId || (type !== 'SimilarToRecentlyPlayed' && type !== 'SimilarToLikedItem')) return category;
    const similar = await getSimilar(api, userId, CategoryId);
    return { ...category, Items: similar.slice(0, RECOMMENDED) };
  });
  const settled = await Promise.allSettled(filled);
  // This answer is kept for half a day: what a bad line took out of it must not stay away that long.
  for (const it of settled) if (it.status === 'rejected' && isNetworkError(it.reason)) throw it.reason;
  return settled.flatMap((it) => (it.status === 'fulfilled' ? it.value : []));
}

export const getShortMoviePool = (api: ApiClient, userId: string, limit: number): Promise<BaseItemDto[]> =>
  fetchItems(api, '/Items', {
    userId,
    includeItemTypes: ['Movie'],
    recursive: true,
    filters: ['IsUnplayed'],
    ...BEST_FIRST,
    limit,
    ...LIST_OPTIONS,
  });

/** The server may give every genre the totals of the whole library: then no genre keeps counts of its own. */
export async function getVideoGenres(api: ApiClient, userId: string): Promise<BaseItemDto[]> {
  const genres = await fetchItems(api, '/Genres', {
    userId,
    includeItemTypes: ['Movie', 'Series'],
    fields: ['ItemCounts'],
    enableImages: false,
  });
  const [first, ...others] = genres;
  const alike = others.every(
    (it) => it.MovieCount === first?.MovieCount && it.SeriesCount === first?.SeriesCount,
  );
  if (!others.length || !alike) return genres;
  return genres.map(({ MovieCount, SeriesCount, ...genre }) => ({
    ...genre,
    ChildCount: (MovieCount ?? 0) + (SeriesCount ?? 0),
  }));
}

export const getGenreVideos = (
  api: ApiClient,
  userId: string,
  genreId: string,
  limit: number,
): Promise<BaseItemDto[]> =>
  fetchItems(api, '/Items', {
    userId,
    genreIds: [genreId],
    includeItemTypes: ['Movie', 'Series'],
    recursive: true,
    ...BEST_FIRST,
    limit,
    ...LIST_OPTIONS,
  });
