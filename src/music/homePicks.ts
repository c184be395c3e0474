import type { BaseItemDto, NameGuidPair } from '@jellyfin/sdk/lib/generated-client/models';
import { byAlphabet } from '@/basics/alphabet';

// What the home of a music library picks out of the songs that are played most.

type Items = readonly BaseItemDto[] | undefined;

/** Songs that the server is asked for. */
export const PLAY_POOL_SIZE = 200;
const MAX_MIXES = 6;
const MAX_REDISCOVER = 12;
const REDISCOVER_AFTER_DAYS = 60;
const MUSIC_GENRE_ROW_MAX = 24;
const DAY_MS = 24 * 60 * 60_000;

const playsOf = ({ UserData }: BaseItemDto) => Math.max(1, UserData?.PlayCount ?? 0);

export type MixSeed = { id: string; kind: 'artist' | 'genre'; name: string };

/** The most played artists or genres of the songs. */
function ranked(
  songs: readonly BaseItemDto[],
  kind: MixSeed['kind'],
  of: (song: BaseItemDto) => NameGuidPair[] | null | undefined,
): MixSeed[] {
  const tally = new Map<string, { seed: MixSeed; plays: number }>();
  for (const song of songs)
    for (const { Id: id, Name } of of(song) ?? []) {
      const name = Name?.trim();
      if (!id || !name) continue;
      const known = tally.get(id) ?? { seed: { id, kind, name }, plays: 0 };
      known.plays += playsOf(song);
      tally.set(id, known);
    }
  return [...tally.values()]
    .sort((a, b) => b.plays - a.plays || byAlphabet(a.seed.name, b.seed.name))
    .map(({ seed }) => seed);
}

/** What mixes start from: the artist played most, the genre played most, the second artist and so on. */
export function mixSeeds(songs: Items, max = MAX_MIXES): MixSeed[] {
  const artists = ranked(songs ?? [], 'artist', ({ ArtistItems }) => ArtistItems);
  const genres = ranked(songs ?? [], 'genre', ({ GenreItems }) => GenreItems);
  const all = Array.from({ length: Math.max(artists.length, genres.length) }, (_, rank) => [
    artists[rank],
    genres[rank],
  ]);
  return all
    .flat()
    .filter((seed) => seed !== undefined)
    .slice(0, Math.max(0, max));
}

/** Albums that were played a lot, but not for a while. */
export function rediscoverAlbumIds(songs: Items, now: number): string[] {
  const albums = new Map<string, { id: string; plays: number; last: number }>();
  for (const song of songs ?? []) {
    const { AlbumId: id, UserData } = song;
    if (!id) continue;
    const album = albums.get(id) ?? { id, plays: 0, last: 0 };
    album.plays += playsOf(song);
    album.last = Math.max(album.last, Date.parse(UserData?.LastPlayedDate ?? '') || 0);
    albums.set(id, album);
  }
  const before = now - REDISCOVER_AFTER_DAYS * DAY_MS;
  return [...albums.values()]
    .filter(({ last }) => last > 0 && last < before)
    .sort((a, b) => b.plays - a.plays || a.last - b.last)
    .slice(0, MAX_REDISCOVER)
    .map(({ id }) => id);
}

const songsIn = ({ SongCount, ChildCount }: BaseItemDto) => SongCount ?? ChildCount ?? 0;

/** The largest first. */
export const topMusicGenres = (genres: Items): BaseItemDto[] =>
  (genres ?? [])
    .filter(({ Id, Name }) => !!Id && !!Name?.trim())
    .sort((a, b) => songsIn(b) - songsIn(a) || byAlphabet(a.Name, b.Name))
    .slice(0, MUSIC_GENRE_ROW_MAX);

/** The first section that shows something. */
export const firstFilled = (ids: readonly string[], filled: ReadonlySet<string>): string | undefined =>
  ids.find((id) => filled.has(id));
