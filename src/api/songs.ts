import type { BaseItemDto, LyricDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { describeError, unreadableError } from '@/accounts/errors';
import { filesOfBook, withCover } from './books';
import { isBookByFile, isBookOfParts } from './itemTypes';
import { DISC_ORDER, fetchItems, ITEM_FIELDS, LIST_OPTIONS, LONG_LIST } from './lists';

// Songs to play

/** `shuffle`: of a genre too big to be had whole, any part instead of its first albums. */
type SongChoice = { shuffle?: boolean };

/** The songs of anything that holds songs. A genre has its library as its parent, if it was opened in one. */
export async function getAudioTracks(
  api: ApiClient,
  userId: string,
  item: BaseItemDto,
  { shuffle }: SongChoice = {},
): Promise<BaseItemDto[]> {
  if (isBookByFile(item)) return withCover(item, await filesOfBook(api, userId, item));
  const id = item.Id ?? '';
  const details = { userId, ...LIST_OPTIONS, fields: [...ITEM_FIELDS, 'MediaSources', 'Chapters', 'Genres'] };
  const songs = { ...details, includeItemTypes: ['Audio'], recursive: true, limit: 500 };
  switch (isBookOfParts(item) ? 'Folder' : item.Type) {
    case 'Audio':
    case 'AudioBook':
      return [item];
    case 'Playlist': {
      const entries = await fetchItems(api, `/Playlists/${pathId(id)}/Items`, details, LONG_LIST);
      return entries.filter((entry) => entry.MediaType === 'Audio');
    }
    case 'MusicArtist':
      return fetchItems(api, '/Items', {
        ...songs,
        includeItemTypes: ['Audio', 'AudioBook'],
        artistIds: [id],
        sortBy: ['ProductionYear', 'Album', ...DISC_ORDER],
        sortOrder: ['Descending', 'Ascending', 'Ascending', 'Ascending', 'Ascending'],
      });
    case 'MusicGenre':
    case 'Genre':
      return fetchItems(api, '/Items', {
        ...songs,
        parentId: item.ParentId || undefined,
        genreIds: [id],
        sortBy: shuffle ? ['Random'] : ['Album', ...DISC_ORDER],
      });
    default: {
      const files = await fetchItems(
        api,
        '/Items',
        { ...details, parentId: id, recursive: true, mediaTypes: ['Audio'], sortBy: DISC_ORDER },
        LONG_LIST,
      );
      return isBookOfParts(item) ? withCover(item, files) : files;
    }
  }
}

/** What the server is to be told of, to change a title: a book that shares its folder is only its files to it. */
export const toldItems = async (api: ApiClient, userId: string, item: BaseItemDto): Promise<BaseItemDto[]> =>
  isBookByFile(item) ? getAudioTracks(api, userId, item) : [item];

function mixPath({ Type, Id }: BaseItemDto): string {
  const id = pathId(Id ?? '');
  switch (Type) {
    case 'MusicArtist':
      return `/Artists/${id}/InstantMix`;
    case 'MusicAlbum':
      return `/Albums/${id}/InstantMix`;
    case 'Playlist':
      return `/Playlists/${id}/InstantMix`;
    case 'Audio':
      return `/Songs/${id}/InstantMix`;
    default:
      return `/Items/${id}/InstantMix`;
  }
}

export async function getInstantMix(
  api: ApiClient,
  userId: string,
  seed: BaseItemDto,
): Promise<BaseItemDto[]> {
  const query = { userId, limit: 100, ...LIST_OPTIONS, fields: [...ITEM_FIELDS, 'MediaSources'] };
  const mix =
    seed.Type === 'MusicGenre' || seed.Type === 'Genre'
      ? await fetchItems(api, '/MusicGenres/InstantMix', { id: seed.Id, ...query })
      : await fetchItems(api, mixPath(seed), query);
  return mix.filter((item) => item.MediaType === 'Audio' || item.Type === 'Audio');
}

/** Only an item that says so has none. */
export function mayHaveLyrics(item: BaseItemDto): boolean {
  const streams = [item, ...(item.MediaSources ?? [])].flatMap(({ MediaStreams }) => MediaStreams ?? []);
  return streams.some(({ Type }) => Type === 'Lyric') || item.HasLyrics !== false;
}

export async function getLyrics(api: ApiClient, itemId: string): Promise<LyricDto | null> {
  try {
    const lyrics = await api.get<LyricDto | null>(`/Audio/${pathId(itemId)}/Lyrics`);
    if (!Array.isArray(lyrics?.Lyrics)) throw unreadableError();
    return lyrics;
  } catch (error) {
    if (describeError(error).kind === 'notFound') return null;
    throw error;
  }
}
