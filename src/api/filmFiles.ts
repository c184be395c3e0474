import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { downloadedFiles } from '@/downloads/shelf';
import { serverOrLocal } from '@/net/reachability';
import { withNewestPlaces } from '@/outbox/newestPlace';
import { isInFiles, wholeOf } from './filmPlaces';
import { fetchItems } from './lists';

/** The film, which is the first, and its other files. Without the server those that are `here`: on this device. */
export async function filesOfFilm(
  api: ApiClient,
  userId: string,
  film: BaseItemDto,
  here: () => BaseItemDto[] | null = () => withNewestPlaces(userId, downloadedFiles(film.Id ?? '').slice(1)),
): Promise<BaseItemDto[]> {
  const server = () => fetchItems(api, `/Videos/${pathId(film.Id ?? '')}/AdditionalParts`, { userId });
  const later = await serverOrLocal(server, here);
  // To the server a later file has no name but the file's own.
  return [film, ...later.map((file) => ({ ...file, Name: film.Name }))];
}

/** For rows and pages: each film once, with what was seen of all its files. A server may list a later one by itself. */
export async function wholeFilms(
  api: ApiClient,
  userId: string,
  items: readonly BaseItemDto[],
): Promise<BaseItemDto[]> {
  const films = await Promise.all(
    items.map((item) => (isInFiles(item) ? filesOfFilm(api, userId, item).catch(() => [item]) : [item])),
  );
  const later = new Set(films.flatMap((files) => files.slice(1).map(({ Id }) => Id)));
  return films
    .filter(([film]) => !later.has(film?.Id))
    .flatMap((files) => (files.length > 1 ? wholeOf(files) : files));
}

export const wholeFilm = async (api: ApiClient, userId: string, item: BaseItemDto): Promise<BaseItemDto> =>
  isInFiles(item) ? ((await wholeFilms(api, userId, [item]))[0] ?? item) : item;
