import { useQuery } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { useApi } from '@/accounts/session';
import { queryClient, queryKeys } from './cache';
import { getCurrentUser } from './server';

/** What an account may do beyond watching and listening. The server's addresses don't check all of it. */
export type AccountRights = { download: boolean; convertVideo: boolean; convertAudio: boolean };

const KEPT_MS = 5 * 60_000;
const WAIT_MS = 5000;

/** Without an answer an account counts as allowed everything: the server says no where it must. */
export async function accountRights(api: ApiClient, scope: AccountScope): Promise<AccountRights> {
  const known = queryClient.fetchQuery({
    queryKey: queryKeys.me(scope),
    queryFn: () => getCurrentUser(api),
    staleTime: KEPT_MS,
    retry: false,
  });
  const slow = new Promise<null>((resolve) => setTimeout(resolve, WAIT_MS, null));
  const policy = (await Promise.race([known, slow]).catch(() => null))?.Policy;
  return {
    download: policy?.EnableContentDownloading !== false,
    convertVideo: policy?.EnableVideoPlaybackTranscoding !== false,
    convertAudio: policy?.EnableAudioPlaybackTranscoding !== false,
  };
}

/** No, while nobody knows. */
export function useIsAdministrator(): boolean {
  const { api, scope } = useApi();
  const { data } = useQuery({ queryKey: queryKeys.me(scope), queryFn: () => getCurrentUser(api) });
  return data?.Policy?.IsAdministrator === true;
}
