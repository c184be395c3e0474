import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { ApiClient } from '@/accounts/client';
import { filesOfFilm } from '@/api/filmFiles';
import { fileLeft, isInFiles } from '@/api/filmPlaces';
import { isAudioItem, isBookOfParts, SONG_TYPES } from '@/api/itemTypes';
import { resolvePlayable } from '@/api/playback';
import { getAudioTracks } from '@/api/songs';
import { secondsToTicks } from '@/api/ticks';
import { audioState } from '@/audio/store';
import type { PlayRequest } from '@/playback/players';
import { shuffled } from '@/playback/shuffled';
import { playerState } from '@/playback/store';

// What a pick becomes as the list of a group.

export type NewQueue = { items: readonly BaseItemDto[]; index: number; startTicks: number };
export type Account = { api: ApiClient; userId: string };

const MOST = 500;
const BEFORE_PICK = 100;

const withId = (items: readonly BaseItemDto[]) => items.filter(({ Id }) => Id);
const placeTicks = ({ UserData }: BaseItemDto = {}) => UserData?.PlaybackPositionTicks ?? 0;

/** Of a long list the part around the pick. */
function aroundPick({ items, index, startTicks }: NewQueue): NewQueue {
  const first = Math.max(0, index - BEFORE_PICK);
  return { items: items.slice(first, first + MOST), index: index - first, startTicks };
}

export async function queueOfRequest(account: Account, request: PlayRequest): Promise<NewQueue> {
  return aroundPick(isAudioItem(request.item) ? await music(account, request) : await film(account, request));
}

async function music({ api, userId }: Account, request: PlayRequest): Promise<NewQueue> {
  const { item, shuffle, startPositionTicks: startTicks = 0 } = request;
  const list = withId(request.list ?? []);
  if (list.length) {
    const place = request.index ?? list.findIndex(({ Id }) => Id === item.Id);
    // What stood before the pick in a list with gaps.
    const index = request.list?.slice(0, Math.max(0, place)).filter(({ Id }) => Id).length ?? 0;
    return shuffle ? { items: shuffled(list), index: 0, startTicks } : { items: list, index, startTicks };
  }
  const isSong = SONG_TYPES.includes(item.Type) && !isBookOfParts(item);
  const songs = withId(
    isSong ? [item, ...(request.queue ?? [])] : await getAudioTracks(api, userId, item, { shuffle }),
  );
  return { items: shuffle ? shuffled(songs) : songs, index: 0, startTicks };
}

async function film({ api, userId }: Account, request: PlayRequest): Promise<NewQueue> {
  const { item, queue = [], startPositionTicks } = request;
  const playable = await resolvePlayable(api, userId, item);
  if (!playable?.Id) return { items: [], index: 0, startTicks: 0 };
  const files = isInFiles(playable) ? await filesOfFilm(api, userId, playable) : [playable];
  const index = startPositionTicks === undefined ? fileLeft(files) : 0;
  const rest = withId(queue).filter(({ Id }) => Id !== playable.Id);
  return { items: [...files, ...rest], index, startTicks: startPositionTicks ?? placeTicks(files[index]) };
}

/** Where it plays here already, it goes on from there. */
export async function queueOfItem(account: Account, item: BaseItemDto): Promise<NewQueue> {
  if (isAudioItem(item)) return queueOfMusic(account, item);
  const { now, position } = playerState();
  const startTicks = now?.item.Id === item.Id ? secondsToTicks(position) : placeTicks(item);
  return { items: withId([item]), index: 0, startTicks };
}

/** The music that plays here, when it is what was asked for; `item` null takes it as it is. */
export async function queueOfMusic(account: Account, item: BaseItemDto | null): Promise<NewQueue> {
  const { now, position } = playerState();
  const { queue } = audioState();
  const isWanted =
    !item ||
    (item.Type === 'Audio'
      ? queue.entries.some((entry) => entry.item.Id === item.Id)
      : queue.source?.id === item.Id);
  if (now?.kind === 'audio' && queue.entries.length && isWanted) {
    const items = queue.entries.map((entry) => entry.item);
    const playing = { items, index: Math.max(0, queue.index), startTicks: secondsToTicks(position) };
    return playing.index < MOST ? { ...playing, items: items.slice(0, MOST) } : aroundPick(playing);
  }
  const items = item ? withId(await getAudioTracks(account.api, account.userId, item)) : [];
  return { items: items.slice(0, MOST), index: 0, startTicks: 0 };
}
