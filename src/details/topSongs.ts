import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { savedName } from '@/downloads/links';

const TOP_SONGS_MAX = 20;

/** Two songs of the same name by the same artist are one. */
const keyOf = ({ Name, Artists, AlbumArtist }: BaseItemDto) =>
  [savedName(Name ?? ''), Artists?.[0] ?? AlbumArtist ?? '']
    .map((text) => text.trim().toLowerCase())
    .join('\0');

/** The catalog's order, with the library's own copies in place of the catalog's songs; more of the library's fill up. */
export function mergeTopSongs(
  catalog: readonly BaseItemDto[] | null | undefined,
  library: readonly BaseItemDto[],
  max = TOP_SONGS_MAX,
): BaseItemDto[] {
  if (!catalog?.length) return library.slice(0, max);
  const owned = new Map<string, BaseItemDto>();
  for (const song of library) if (!owned.has(keyOf(song))) owned.set(keyOf(song), song);
  const taken = new Set<string>();
  const merged: BaseItemDto[] = [];
  for (const song of [...catalog.map((song) => owned.get(keyOf(song)) ?? song), ...library]) {
    const key = keyOf(song);
    if (merged.length === max || !song.Id || taken.has(song.Id) || taken.has(key)) continue;
    merged.push(song);
    taken.add(song.Id).add(key);
  }
  return merged;
}
