import type { ApiClient } from '@/accounts/client';

// Invites can be accepted, not yet sent.

/** An administrator can invite people to the server. */
export const invitesSupported: boolean = false;
export const openInvite = (_server: { serverId: string }): void => {};

/** How many who were invited to the server haven't come yet. */
export const countPendingInvites = async (_api: ApiClient, _serverId: string): Promise<number> => 0;
