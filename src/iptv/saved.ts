import type { AccountScope } from '@/accounts/book';
import { readJson } from '@/accounts/stores';

export const providersKey = ({ serverId, userId }: AccountScope): string =>
  `iptv.providers.${serverId}.${userId}`;

/** Asked before anything else of Live TV is loaded. */
export const hasProviders = (account: AccountScope): boolean =>
  !!readJson<{ order?: unknown[] } | null>(providersKey(account), null)?.order?.length;
