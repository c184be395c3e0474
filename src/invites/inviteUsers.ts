import type { BaseItemDtoQueryResult, UserDto, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { type ApiClient, pathId } from '@/accounts/client';
import { serverTime } from '@/accounts/clock';
import { INVITE_LIFETIME_MS } from './inviteLink';
import {
  addRecord,
  expiredUsers,
  hasExpiredWork,
  type InviteOptions,
  markExpired,
  newRecord,
  pruneRecords,
  readRecords,
  removeRecord,
} from './sentInvites';

// The accounts behind invites: each is made for one person, and goes when nobody comes.

/** Hidden and disabled ones, too. */
export const getUsers = (api: ApiClient): Promise<UserDto[]> => api.get('/Users');

export const getUser = (api: ApiClient, userId: string): Promise<UserDto> =>
  api.get(`/Users/${pathId(userId)}`);

export async function getLibraries(api: ApiClient): Promise<{ id: string; name: string }[]> {
  const { Items } = await api.get<BaseItemDtoQueryResult>('/Library/MediaFolders', { isHidden: false });
  return (Items ?? []).flatMap(({ Id, Name }) => (Id ? { id: Id, name: Name || 'Library' } : []));
}

const PROVIDERS = 'Jellyfin.Server.Implementations.Users.';

function buildInvitePolicy(
  policy: Partial<UserPolicy> | null | undefined,
  { libraryIds, allowDownloads, allowRemote }: InviteOptions,
): Partial<UserPolicy> {
  return {
    ...policy,
    AuthenticationProviderId: policy?.AuthenticationProviderId || `${PROVIDERS}DefaultAuthenticationProvider`,
    PasswordResetProviderId: policy?.PasswordResetProviderId || `${PROVIDERS}DefaultPasswordResetProvider`,
    IsAdministrator: false,
    IsDisabled: false,
    IsHidden: true,
    EnableAllFolders: libraryIds === null,
    EnabledFolders: [...new Set(libraryIds)],
    EnableContentDownloading: allowDownloads,
    EnableRemoteAccess: allowRemote,
    EnableContentDeletion: false,
    EnableContentDeletionFromFolders: [],
    EnableRemoteControlOfOtherUsers: false,
    EnableSharedDeviceControl: false,
    EnableCollectionManagement: false,
    EnableSubtitleManagement: false,
  };
}

export const deleteUser = (api: ApiClient, userId: string): Promise<void> =>
  api.change('delete', `/Users/${pathId(userId)}`);

/** Longer than a server takes to give an account its limits. */
const MAKING_MS = 60_000;

/**
 * An account that didn't get its limits doesn't stay. If it can't be deleted now, or the app ends before, that counts as an
 * invite which is over.
 */
export async function createInvitedUser(
  api: ApiClient,
  serverId: string,
  Name: string,
  Password: string,
  options: InviteOptions,
): Promise<string> {
  const { Id, Policy } = await api.post<UserDto>('/Users/New', { Name, Password });
  if (!Id) throw new Error('The server did not return the new user.');
  const halfMade = { serverId, userId: Id, userName: Name, halfMade: true } as const;
  const noteEnd = (at: number) => addRecord(newRecord(halfMade, at - INVITE_LIFETIME_MS));
  noteEnd(serverTime(serverId) + MAKING_MS);
  try {
    await api.change('post', `/Users/${pathId(Id)}/Policy`, undefined, buildInvitePolicy(Policy, options));
  } catch (failure) {
    await deleteUser(api, Id).then(
      () => removeRecord(serverId, Id),
      () => noteEnd(0),
    );
    throw failure;
  }
  return Id;
}

export const setPasswordAsAdmin = (api: ApiClient, userId: string, NewPw: string): Promise<void> =>
  api.change('post', '/Users/Password', { userId }, { NewPw, ResetPassword: false });

export const changeOwnPassword = (
  api: ApiClient,
  userId: string,
  CurrentPw: string,
  NewPw: string,
): Promise<void> => api.change('post', '/Users/Password', { userId }, { CurrentPw, NewPw });

/** Deletes the accounts of invites that nobody used in time. */
export async function cleanExpiredInvites(api: ApiClient, serverId: string): Promise<number> {
  const known = readRecords();
  if (!hasExpiredWork(known, serverId, serverTime(serverId))) return 0;
  const users = await getUsers(api).catch(() => null);
  if (!users) return 0;
  // By now the server has told its time: a device whose clock is days ahead takes nobody's invite away.
  const now = serverTime(serverId);
  let deleted = 0;
  for (const { userId } of expiredUsers(readRecords(), serverId, users, now)) {
    try {
      await deleteUser(api, userId);
      markExpired(serverId, userId);
      deleted += 1;
    } catch {
      // The next time.
    }
  }
  pruneRecords(serverId, users, known, now);
  return deleted;
}
