import type { UserDto, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { unreadableError } from '@/accounts/errors';
import { useApi } from '@/accounts/session';
import { inTime } from '@/basics/wait';
import { discardData, queryClient, queryKeys } from './cache';
import { getCurrentUser } from './server';

/** What an account may do beyond watching and listening. The server's addresses don't check all of it. */
export type AccountRights = { download: boolean; convertVideo: boolean; convertAudio: boolean };

const KEPT_MS = 5 * 60_000;
const JUST_ASKED_MS = 1000;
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

const rightsOf = (policy: UserPolicy | null | undefined): AccountRights => ({
  download: policy?.EnableContentDownloading !== false,
  convertVideo: policy?.EnableVideoPlaybackTranscoding !== false,
  convertAudio: policy?.EnableAudioPlaybackTranscoding !== false,
});

/**
 * Without an answer an account counts as allowed everything: the server says no where it must. A no that was heard before is
 * asked anew: an administrator may have allowed it since.
 */
export async function accountRights(api: ApiClient, scope: AccountScope): Promise<AccountRights> {
  const ask = async (staleTime: number) =>
    (await inTime(fetchMe(api, scope, staleTime), WAIT_MS, null).catch(() => null))?.Policy;
  const known = await ask(KEPT_MS);
  const rights = rightsOf(known);
  return Object.values(rights).every(Boolean) ? rights : rightsOf((await ask(JUST_ASKED_MS)) ?? known);
}

/** No, while nobody knows. */
export function useIsAdministrator(): boolean {
  const { api, scope } = useApi();
  const { data } = useQuery({ queryKey: queryKeys.me(scope), queryFn: () => getMe(api, scope) });
  return data?.Policy?.IsAdministrator === true;
}
