import type { UserDto, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { useApi } from '@/accounts/session';
import { discardData, queryClient, queryKeys } from './cache';
import { getCurrentUser } from './server';

/** What an account may do beyond watching and listening. The server's addresses don't check all of it. */
export type AccountRights = { download: boolean; convertVideo: boolean; convertAudio: boolean };

const KEPT_MS = 5 * 60_000;
const WAIT_MS = 5000;

/** What decides over the titles that an account gets to see. */
const SIGHT = [
  'EnableAllFolders',
  'EnabledFolders',
  'MaxParentalRating',
  'MaxParentalSubRating',
  'BlockUnratedItems',
  'BlockedTags',
  'AllowedTags',
] as const;
const sightOf = (policy: UserPolicy) => JSON.stringify(SIGHT.map((right) => policy[right]));

/** Some lists are kept for a day: what an account may see no more has to go from them at once. */
async function getMe(api: ApiClient, scope: AccountScope): Promise<UserDto> {
  const me = await getCurrentUser(api);
  if (!me?.Policy) throw unreadableError();
  const known = queryClient.getQueryData<UserDto>(queryKeys.me(scope))?.Policy;
  if (known && sightOf(known) !== sightOf(me.Policy)) discardData(scope);
  return me;
}

/** The account as its server has it, not asked again before it is so old. */
export const fetchMe = (api: ApiClient, scope: AccountScope, staleTime = 0): Promise<UserDto> =>
  queryClient.fetchQuery({
    queryKey: queryKeys.me(scope),
    queryFn: () => getMe(api, scope),
    staleTime,
    retry: false,
  });

/** Without an answer an account counts as allowed everything: the server says no where it must. */
export async function accountRights(api: ApiClient, scope: AccountScope): Promise<AccountRights> {
  const known = fetchMe(api, scope, KEPT_MS);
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
  const { data } = useQuery({ queryKey: queryKeys.me(scope), queryFn: () => getMe(api, scope) });
  return data?.Policy?.IsAdministrator === true;
}
