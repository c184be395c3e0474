import type { AccountScope } from '@/accounts/book';
import type { ApiClient } from '@/accounts/client';
import { scopeKey } from '@/api/cache';

// Invites can be accepted, not yet sent.

/** An administrator can invite people to the server. */
export const invitesSupported: boolean = false;
export const openInvite = (_server: { serverId: string }): void => {};

/** Under which the answer is kept whether the account is an administrator's. */
export const inviteAdminKey = (scope: AccountScope) => [...scopeKey(scope), 'invite', 'admin'] as const;

/** How many who were invited to the server haven't come yet. */
export const countPendingInvites = async (_api: ApiClient, _serverId: string): Promise<number> => 0;
