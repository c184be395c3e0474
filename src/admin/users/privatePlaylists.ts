import type { BaseItemDtoQueryResult, PlaylistDto } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, apiWithNew, getApi, pathId } from '@/accounts/client';
import { authenticateWithQuickConnect, authorizeQuickConnect, initiateQuickConnect } from '@/api/server';

/** As the user, by a code that the administrator approves for him. */
async function signInAs(api: ApiClient, userId: string): Promise<ApiClient> {
  const anonymous = getApi(api.baseUrl, null);
  const { Code = '', Secret = '' } = await initiateQuickConnect(anonymous);
  await authorizeQuickConnect(api, Code, userId);
  const { AccessToken = '' } = await authenticateWithQuickConnect(anonymous, Secret);
  return apiWithNew(api.baseUrl, AccessToken ?? '');
}

const playlistsOf = async (api: ApiClient, userId: string): Promise<string[]> => {
  const query = { userId, recursive: true, includeItemTypes: 'Playlist', enableImages: false };
  const { Items } = await api.get<BaseItemDtoQueryResult>('/Items', query);
  return (Items ?? []).flatMap(({ Id }) => Id ?? []);
};

export class PlaylistsLeftError extends Error {}

/**
 * Of a deleted user the next scan would show the private playlists to everybody. They have to go before him, and nobody
 * but he may delete them: administrators don't even see them. What he shared passes to others, and stays.
 */
export async function deletePrivatePlaylists(api: ApiClient, userId: string, ownId: string): Promise<void> {
  const seen = new Set(await playlistsOf(api, ownId));
  const hidden = (await playlistsOf(api, userId)).filter((id) => !seen.has(id));
  if (!hidden.length) return;
  const user = await signInAs(api, userId);
  for (const id of hidden) {
    const { OpenAccess, Shares } = await user.get<PlaylistDto>(`/Playlists/${pathId(id)}`);
    if (!OpenAccess && !Shares?.length) await user.change('delete', `/Items/${pathId(id)}`);
  }
}
