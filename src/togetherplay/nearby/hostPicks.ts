import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { useSessionStore } from '@/accounts/session';
import type { PlayRequest } from '@/playback/players';
import { displayName } from './common';
import { localRecord } from './sources';

const isSaved = ({ Id, ServerId }: BaseItemDto) => localRecord(Id ?? null, ServerId) !== null;

/** Why this device can't play what a guest has picked; null when it can. */
export function cannotPlayHere({ item, list, index = 0 }: PlayRequest): string | null {
  const first = list?.[index] ?? item;
  const { session } = useSessionStore.getState();
  const isOnServer = session && (!first.ServerId || sameServerId(first.ServerId, session.serverId));
  if (isOnServer || isSaved(first) || isSaved(item)) return null;
  return `${displayName()} cannot play this: it is not on their server or in their downloads.`;
}
