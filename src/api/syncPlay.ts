import type {
  BaseItemDto,
  BufferRequestDto,
  GroupInfoDto,
  IgnoreWaitRequestDto,
  ItemFields,
  JoinGroupRequestDto,
  NextItemRequestDto,
  PingRequestDto,
  PlayRequestDto,
  PreviousItemRequestDto,
  ReadyRequestDto,
  SeekRequestDto,
  SetPlaylistItemRequestDto,
  SetRepeatModeRequestDto,
  SetShuffleModeRequestDto,
  UtcTimeResponse,
} from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { getItemsByIds, ITEM_FIELDS } from './lists';
import { type SocketMessage, subscribeSocket } from './socket';

// Groups of the server that watch together. Most of what becomes of a request comes by the socket.

type GroupRequests = {
  Join: JoinGroupRequestDto;
  Leave: undefined;
  Ping: PingRequestDto;
  SetNewQueue: PlayRequestDto;
  SetPlaylistItem: SetPlaylistItemRequestDto;
  NextItem: NextItemRequestDto;
  PreviousItem: PreviousItemRequestDto;
  SetShuffleMode: SetShuffleModeRequestDto;
  SetRepeatMode: SetRepeatModeRequestDto;
  Unpause: undefined;
  Pause: undefined;
  Seek: SeekRequestDto;
  Buffering: BufferRequestDto;
  Ready: ReadyRequestDto;
  SetIgnoreWait: IgnoreWaitRequestDto;
};
type Sent<Name extends keyof GroupRequests> = GroupRequests[Name] extends undefined
  ? []
  : [body: GroupRequests[Name]];

export const askGroup = <Name extends keyof GroupRequests>(
  api: ApiClient,
  request: Name,
  ...[body]: Sent<Name>
): Promise<void> => api.change('post', `/SyncPlay/${request}`, undefined, body);

export async function getGroups(api: ApiClient): Promise<GroupInfoDto[]> {
  const groups = await api.get<GroupInfoDto[] | null>('/SyncPlay/List');
  if (!Array.isArray(groups)) throw unreadableError();
  return groups;
}

export const getGroup = (api: ApiClient, id: string): Promise<GroupInfoDto> =>
  api.get(`/SyncPlay/${pathId(id)}`);

/** Gives the id of the group. */
export async function createGroup(api: ApiClient, name: string): Promise<string> {
  const group = await api.post<GroupInfoDto | null>('/SyncPlay/New', { GroupName: name });
  if (!group?.GroupId) throw unreadableError();
  return group.GroupId;
}

export const getServerTime = (api: ApiClient): Promise<UtcTimeResponse> => api.get('/GetUtcTime');

export const subscribeGroups = (api: ApiClient, tell: (message: SocketMessage) => void): (() => void) =>
  subscribeSocket(api, ['SyncPlayCommand', 'SyncPlayGroupUpdate'], tell);

/** The items of a group's list in its order. Those that this account doesn't get are left out. */
export async function itemsByIds(
  api: ApiClient,
  userId: string,
  ids: readonly string[],
): Promise<BaseItemDto[]> {
  const fields: ItemFields[] = [...ITEM_FIELDS, 'MediaSources', 'Chapters'];
  const items = await getItemsByIds(api, userId, [...new Set(ids)], fields);
  const byId = new Map(items.map((item) => [item.Id, item]));
  return ids.flatMap((id) => byId.get(id) ?? []);
}
