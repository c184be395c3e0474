import type {
  BaseItemDto,
  MediaType,
  PlaylistUserPermissions,
} from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { describeError } from '@/accounts/errors';
import { idBatches } from './idBatches';
import { fetchItems, fetchPlaylists, ITEM_FIELDS, LIST_OPTIONS } from './lists';
import { deleteItem } from './userData';

const MAX_PLAYLISTS = 200;
const entriesPath = (playlistId: string) => `/Playlists/${pathId(playlistId)}/Items`;

/** The newest first. */
export async function getPlaylists(
  api: ApiClient,
  userId: string,
  mediaType?: MediaType,
): Promise<BaseItemDto[]> {
  const { items } = await fetchPlaylists(api, {
    userId,
    recursive: true,
    sortBy: ['DateCreated', 'SortName'],
    sortOrder: ['Descending', 'Ascending'],
    mediaTypes: mediaType && [mediaType],
    ...LIST_OPTIONS,
  });
  return items.slice(0, MAX_PLAYLISTS);
}

/** Gives the new playlist's id. Nobody else sees the playlist. */
export async function createPlaylist(
  api: ApiClient,
  userId: string,
  name: string,
  itemIds: readonly string[],
  mediaType: MediaType,
): Promise<string> {
  const { Id } = await api.post<{ Id?: string }>('/Playlists', {
    Name: name,
    Ids: itemIds,
    UserId: userId,
    MediaType: mediaType,
    IsPublic: false,
  });
  if (!Id) throw new Error('The server did not make the playlist.');
  return Id;
}

export const getPlaylistEntries = (
  api: ApiClient,
  userId: string,
  playlistId: string,
): Promise<BaseItemDto[]> =>
  fetchItems(api, entriesPath(playlistId), { userId, fields: ITEM_FIELDS, enableUserData: false });

/** The owner may, and those whom the owner lets. The server knows nothing of anybody else. */
export async function canEditPlaylist(api: ApiClient, userId: string, playlistId: string): Promise<boolean> {
  try {
    const path = `/Playlists/${pathId(playlistId)}/Users/${pathId(userId)}`;
    return (await api.get<PlaylistUserPermissions>(path)).CanEdit === true;
  } catch (error) {
    if (describeError(error).kind === 'notFound') return false;
    throw error;
  }
}

/** Everybody sees the public playlists of others, but few may change them. */
export async function getEditablePlaylists(api: ApiClient, userId: string): Promise<BaseItemDto[]> {
  const playlists = await getPlaylists(api, userId);
  const mayEdit = await Promise.all(
    playlists.map(
      ({ Id = '', CanDelete }) => CanDelete !== false || canEditPlaylist(api, userId, Id).catch(() => false),
    ),
  );
  return playlists.filter((_, at) => mayEdit[at]);
}

export const addToPlaylist = async (
  api: ApiClient,
  userId: string,
  playlistId: string,
  ids: readonly string[],
): Promise<void> => {
  for (const batch of idBatches(ids))
    await api.change('post', entriesPath(playlistId), { ids: batch, userId });
};

/** Entries are named by their `PlaylistItemId`. */
export const removeFromPlaylist = async (
  api: ApiClient,
  playlistId: string,
  entryIds: readonly string[],
): Promise<void> => {
  for (const batch of idBatches(entryIds))
    await api.change('delete', entriesPath(playlistId), { entryIds: batch });
};

export const movePlaylistItem = async (
  api: ApiClient,
  playlistId: string,
  entryId: string,
  newIndex: number,
): Promise<void> => {
  await api.change('post', `${entriesPath(playlistId)}/${pathId(entryId)}/Move/${newIndex}`);
};

export const renamePlaylist = async (api: ApiClient, playlistId: string, name: string): Promise<void> => {
  await api.change('post', `/Playlists/${pathId(playlistId)}`, undefined, { Name: name });
};

export const deletePlaylist = deleteItem;
