import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { byAlphabet } from '@/basics/alphabet';
import { counted, joined } from '@/ui/format';

/** Most genres in Home's row. */
export const GENRE_ROW_MAX = 24;

export const isNamed = ({ Id, Name }: BaseItemDto): boolean => !!Id && !!Name?.trim();

/** How many films and shows a genre has. */
export const genreSize = ({ MovieCount, SeriesCount, ChildCount }: BaseItemDto): number =>
  MovieCount == null && SeriesCount == null ? (ChildCount ?? 0) : (MovieCount ?? 0) + (SeriesCount ?? 0);

/** The largest first. */
export const browseGenres = (genres: readonly BaseItemDto[] | undefined, limit?: number): BaseItemDto[] =>
  (genres ?? [])
    .filter((genre) => isNamed(genre) && genreSize(genre) > 0)
    .sort((a, b) => genreSize(b) - genreSize(a) || byAlphabet(a.Name, b.Name))
    .slice(0, limit);

const plain = (name: string) => name.trim().toLowerCase();

export function inGenre(items: readonly BaseItemDto[], genre: string): BaseItemDto[] {
  const wanted = plain(genre);
  return items.filter(({ Genres }) => !wanted || !!Genres?.some((name) => plain(name) === wanted));
}

/** "1 movie · 3 shows" */
export const genreCount = ({ MovieCount, SeriesCount }: BaseItemDto): string | undefined =>
  joined(MovieCount && counted(MovieCount, 'movie'), SeriesCount && counted(SeriesCount, 'show')) ||
  undefined;
