import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useSessionStore } from '@/accounts/session';
import { getLaterBookParts } from '@/api/books';
import { getItem } from '@/api/browse';
import { isBookOfParts, isSong } from '@/api/itemTypes';
import { getAudioTracks, getInstantMix } from '@/api/songs';
import { downloadedChildren } from '@/downloads/shelf';
import { serverOrLocal } from '@/net/reachability';
import { playContext } from '@/playback/context';
import type { PlayRequest } from '@/playback/players';
import { shuffled } from '@/playback/shuffled';
import { placeInBook } from './places';

// Which songs a pick means.

const CONTAINERS: (string | undefined)[] = [
  'MusicAlbum',
  'MusicArtist',
  'Playlist',
  'MusicGenre',
  'Genre',
  'Folder',
  'CollectionFolder',
];

export const holdsSongs = (item: BaseItemDto) => CONTAINERS.includes(item.Type) || isBookOfParts(item);
export const canQueue = (item: BaseItemDto) => !!item.Id && isSong(item);

/** `start`: the place in the list to begin with. `context`: what the list comes from. */
export async function listOf(request: PlayRequest) {
  const { item, list, index, queue, shuffle, startPositionTicks } = request;
  const context = request.context ?? null;
  if (list?.length && !isBookOfParts(item)) {
    const place = index ?? list.findIndex(({ Id }) => Id === item.Id);
    return { list, start: Math.max(0, place), context };
  }
  if (holdsSongs(item)) {
    const songs = await tracksOf(item, shuffle);
    const goesOn = isBookOfParts(item) && startPositionTicks === undefined;
    return { list: songs, start: goesOn ? placeInBook(songs) : 0, context: item };
  }
  return { list: [item, ...(queue ?? (await restOfBook(item)))], start: 0, context };
}

async function restOfBook(item: BaseItemDto): Promise<BaseItemDto[]> {
  if (item.Type !== 'AudioBook' || !useSessionStore.getState().session) return [];
  const { api, scope } = playContext();
  try {
    // Most lists don't tell where an item lies.
    const part = item.ParentId ? item : await getItem(api, scope.userId, item.Id ?? '');
    return await getLaterBookParts(api, scope.userId, part);
  } catch {
    return []; // the part itself still plays
  }
}

export async function tracksOf(item: BaseItemDto, shuffle?: boolean): Promise<BaseItemDto[]> {
  if (!holdsSongs(item)) return [item];
  const local = () => downloadedChildren(item.Id);
  if (!useSessionStore.getState().session) return local() ?? [];
  const { api, scope } = playContext();
  return serverOrLocal(() => getAudioTracks(api, scope.userId, item, { shuffle }), local);
}

/** Of a song without genres the server makes a mix of all its libraries: its artist's own songs fit better. */
export async function mixOf(seed: BaseItemDto): Promise<BaseItemDto[]> {
  const { api, scope } = playContext();
  const artist = seed.AlbumArtists?.[0] ?? seed.ArtistItems?.[0];
  const isKnown = seed.Type !== 'Audio' || !artist || !!seed.Genres?.length;
  if (isKnown || (await getItem(api, scope.userId, seed.Id ?? '')).Genres?.length)
    return getInstantMix(api, scope.userId, seed);
  return shuffled(await getAudioTracks(api, scope.userId, { Id: artist.Id, Type: 'MusicArtist' }));
}
