import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { useApi } from '@/accounts/session';
import { scopeKey } from '@/api/cache';
import { canEditPlaylist } from '@/api/playlists';

const FRESH_MS = 5 * 60_000;

/** Others' public playlists are there to be played only. Until the server has said so, who may delete may edit. */
export function useCanEditPlaylist({ Id, Type, CanDelete }: BaseItemDto): boolean {
  const { api, userId, scope } = useApi();
  const isPlaylist = Type === 'Playlist' && !!Id;
  const { data } = useQuery({
    queryKey: [...scopeKey(scope), 'canEditPlaylist', Id ?? ''],
    queryFn: () => canEditPlaylist(api, userId, Id ?? ''),
    staleTime: FRESH_MS,
    enabled: isPlaylist,
  });
  return isPlaylist && (data ?? CanDelete !== false);
}
