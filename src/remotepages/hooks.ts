import type { PlaystateCommand } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { describeError } from '@/accounts/errors';
import { clientIdentity } from '@/accounts/identity';
import { useApi } from '@/accounts/session';
import { queryClient, queryKeys } from '@/api/cache';
import {
  getControllableSessions,
  remotePlay,
  remotePlaystate,
  remoteSetTrack,
  remoteSetVolume,
  remoteToggleMute,
} from '@/api/remote';
import { useAppActive } from '@/platform/appState';
import { controllableSessions } from '@/remote/sessions';
import { toastWarning } from '@/ui/toast';

const REMOTE_POLL_MS = 2000;
/** By then the other player has told the server what it did. */
const EFFECT_AFTER_MS = 400;

/** `poll`: follows them while somebody looks. A phone that was asleep asks as soon as it wakes. */
export function useControllableSessions({ poll = false }: { poll?: boolean } = {}) {
  const { api, userId, scope } = useApi();
  const follows = useAppActive() && poll;
  const query = useQuery({
    queryKey: queryKeys.remoteSessions(scope),
    queryFn: () => getControllableSessions(api, userId),
    staleTime: 0,
    refetchInterval: follows && REMOTE_POLL_MS,
  });
  const { refetch } = query;
  useEffect(() => {
    if (follows) void refetch({ cancelRefetch: false });
  }, [follows, refetch]);
  const sessions = controllableSessions(query.data ?? [], clientIdentity().deviceId, userId);
  return { ...query, sessions };
}

/** Orders to another player. Each says whether the server took it; a failure has been told by then. */
export function useRemoteActions() {
  const { api, scope } = useApi();
  const run = async (order: Promise<void>): Promise<boolean> => {
    try {
      await order;
    } catch (error) {
      toastWarning(describeError(error).title);
      return false;
    }
    const sessions = { queryKey: queryKeys.remoteSessions(scope) };
    setTimeout(() => void queryClient.invalidateQueries(sessions), EFFECT_AFTER_MS);
    return true;
  };
  return {
    play: (sessionId: string, itemIds: readonly string[], startPositionTicks?: number) =>
      run(remotePlay(api, sessionId, itemIds, startPositionTicks)),
    playstate: (sessionId: string, command: PlaystateCommand, seekPositionTicks?: number) =>
      run(remotePlaystate(api, sessionId, command, seekPositionTicks)),
    setVolume: (sessionId: string, volume: number) => run(remoteSetVolume(api, sessionId, volume)),
    setTrack: (sessionId: string, type: 'Audio' | 'Subtitle', index: number) =>
      run(remoteSetTrack(api, sessionId, type, index)),
    toggleMute: (sessionId: string) => run(remoteToggleMute(api, sessionId)),
  };
}
