import type { ApiClient } from '@/accounts/client';

// Nobody can send or accept an invite yet. A link that brings one is understood, and waits for the page that will take it.

/** An administrator can invite people to the server. */
export const invitesSupported: boolean = false;
export const openInvite = (_server: { serverId: string }): void => {};

/** How many who were invited to the server haven't come yet. */
export const countPendingInvites = async (_api: ApiClient, _serverId: string): Promise<number> => 0;
