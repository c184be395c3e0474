import type { BaseItemDto } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { useSessionStore } from '@/accounts/session';
import { inTime } from '@/basics/wait';
import { finishedDownload } from '@/downloads/lookups';
import type { DownloadRecord } from '@/downloads/records';
import { checkConnection } from '@/net/connection';
import { useOnlineStore } from '@/net/reachability';
import type { TogetherState } from '@/together/store';
import type { SharedItem } from '@/together/wire';
import { withCover } from '../sharedQueue';

// Where a member of a room has its films and songs from: its own download, its own server, or the host's files.

export type Source = NonNullable<TogetherState['source']>;

const FRESH_MS = 60_000;
const PATIENCE_MS = 3000;

/** The finished download of a title that somebody else names. */
export function localRecord(id: string | null, serverId: string | null | undefined): DownloadRecord | null {
  const record = finishedDownload(id);
  const isOther = !!serverId && !!record?.serverId && !sameServerId(serverId, record.serverId);
  return record?.mediaFile && !isOther ? record : null;
}

export const isOnOwnServer = ({ serverId }: Pick<SharedItem, 'serverId'>): boolean =>
  sameServerId(serverId, useSessionStore.getState().session?.serverId);

export async function serverReachable(): Promise<boolean> {
  const { reachable, checkedAt } = useOnlineStore.getState();
  if (reachable !== null && Date.now() - checkedAt < FRESH_MS) return reachable;
  return inTime(checkConnection(), PATIENCE_MS, false);
}

/** The address of a file that the host shares. Whatever else its path may say, it leads to the host. */
export const sharedAddress = (base: string | null, path: string | null | undefined): string | null =>
  base && path?.startsWith('/') ? base + path : null;

/** The host's picture of a title that this device can't have from elsewhere. */
export const sharedCover = (base: string | null, item: SharedItem): string | null =>
  isOnOwnServer(item) || localRecord(item.id, item.serverId) ? null : sharedAddress(base, item.art);

/** `stream`: the host's file, where it shares one. */
export function chooseSource(
  item: SharedItem,
  { stream, isReachable }: { stream: string | null; isReachable: boolean },
): Source | null {
  if (localRecord(item.id, item.serverId)) return 'local';
  const isOwn = isOnOwnServer(item);
  if (isOwn && isReachable) return 'server';
  if (stream) return 'stream';
  return isOwn ? 'server' : null;
}

export function whyNoSource({ serverId, path }: SharedItem, hostName: string | null): string {
  if (path) return 'Could not open the stream from the host.';
  if (!serverId) return 'The host cannot share this item.';
  const host = hostName || 'The host';
  return `${host} streams this from a server you are not signed in to. Ask them to download it first, or sign in to that server.`;
}

/** What plays after the room is left. */
export const keepsPlayer = (source: Source | null): boolean =>
  useSessionStore.getState().session !== null && (source === 'local' || source === 'server');

export const toBaseItem = (item: SharedItem, cover: string | null): BaseItemDto => ({
  Id: item.id,
  Name: item.name,
  Type: item.type as BaseItemDto['Type'],
  ServerId: item.serverId ?? undefined,
  SeriesName: item.seriesName,
  RunTimeTicks: item.runTimeTicks ?? undefined,
  ...withCover(cover),
});
