import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import type { PlayRequest } from '@/playback/players';
import type { NowPlaying } from '@/playback/store';
import { MAX_PICK_ITEMS, type Pick, type PickItem, type SharedItem } from '@/together/wire';

// In a room the host's picks play for everyone, and a guest's are wishes that the host fulfils.

export const ONLY_HOST_PICKS_TEXT = 'Only the host picks what plays.';
export const HOST_AWAY_TEXT = 'The host is out of reach. Pick it again when the link is back.';
export const ONLY_HOST_CONTROLS_TEXT = 'Only the host controls playback.';
const MOST_QUEUED = 50;
const BEFORE_PICK = 20;

type RoomFacts = { role: 'none' | 'host' } | { role: 'guest'; onlyHostControls: boolean };
export type Route =
  { kind: 'here'; request: PlayRequest } | { kind: 'pick'; pick: Pick } | { kind: 'denied'; reason: string };

/** `keepAutoplay`: otherwise a host's title only loads, and the room starts it for everyone. */
export function routeInRoom(room: RoomFacts, request: PlayRequest, keepAutoplay: boolean): Route {
  if (room.role === 'guest')
    return room.onlyHostControls
      ? { kind: 'denied', reason: ONLY_HOST_PICKS_TEXT }
      : { kind: 'pick', pick: pickOf(request) };
  const keeps = room.role === 'none' || keepAutoplay;
  return { kind: 'here', request: keeps ? request : { ...request, autoplay: false } };
}

const toPick = ({ Id, Name, Type, ServerId, MediaType, RunTimeTicks }: BaseItemDto): PickItem => ({
  id: Id ?? '',
  name: Name ?? '',
  type: Type ?? 'Video',
  serverId: ServerId ?? null,
  mediaType: MediaType ?? null,
  runTimeTicks: RunTimeTicks ?? null,
});

const toItem = ({ id, name, type, serverId, mediaType, runTimeTicks }: PickItem): BaseItemDto => ({
  Id: id,
  Name: name,
  Type: type as BaseItemDto['Type'],
  ServerId: serverId ?? undefined,
  MediaType: (mediaType ?? undefined) as BaseItemDto['MediaType'],
  RunTimeTicks: runTimeTicks ?? undefined,
});

const withId = (items: readonly BaseItemDto[] = []) => items.filter(({ Id }) => Id);

/** Of a long list the part around the pick. */
function windowOf({ list, index, item }: PlayRequest): { list: BaseItemDto[]; index: number } {
  const all = withId(list);
  if (all.length <= MAX_PICK_ITEMS) return { list: all, index: index ?? 0 };
  const at =
    index ??
    Math.max(
      0,
      all.findIndex(({ Id }) => Id === item.Id),
    );
  const start = Math.max(0, Math.min(at - BEFORE_PICK, all.length - MAX_PICK_ITEMS));
  return { list: all.slice(start, start + MAX_PICK_ITEMS), index: at - start };
}

export function pickOf(request: PlayRequest): Pick {
  const { item, context, shuffle, startPositionTicks } = request;
  const { list, index } = windowOf(request);
  const queue = withId(request.queue).slice(0, MOST_QUEUED);
  return {
    item: toPick(item),
    ...(queue.length && { queue: queue.map(toPick) }),
    ...(list.length && { list: list.map(toPick), index }),
    ...(context?.Id && { context: toPick(context) }),
    ...(shuffle && { shuffle }),
    ...(startPositionTicks !== undefined && { start: Math.max(0, startPositionTicks) }),
  };
}

export function requestOfPick({ item, queue, list, index = 0, context, shuffle, start }: Pick): PlayRequest {
  return {
    item: toItem(item),
    ...(queue && { queue: queue.map(toItem) }),
    ...(list?.length && { list: list.map(toItem), index: Math.min(index, list.length - 1) }),
    ...(context && { context: toItem(context) }),
    ...(shuffle && { shuffle }),
    ...(start !== undefined && { startPositionTicks: start }),
  };
}

// Whether two players have the same on. One queue is one thing, whichever of its songs plays.

export const mediaKey = (now: NowPlaying | null): string | null =>
  now && (now.kind === 'audio' ? 'audio' : `video:${now.item.Id ?? ''}`);

export function guestKeyOf(kind: 'video' | 'audio', item: SharedItem | null): string {
  if (!item) return 'none';
  return kind === 'audio' ? 'audio' : `video:${item.id}`;
}
