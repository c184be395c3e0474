import {
  addAddress,
  isTrusted,
  moveAddress,
  type ServerAddress,
  sameUrl,
  withOwn,
} from '@/accounts/addresses';
import { findServer, type SavedServer } from '@/accounts/book';
import { useSessionStore } from '@/accounts/session';
import { checkConnection } from '@/net/connection';
import { checkServer } from '@/net/reachability';

/** Probes a server's addresses; what comes of it is told by the connection store. */
export function checkAgain(serverId: string): void {
  const { session } = useSessionStore.getState();
  void (session?.serverId === serverId ? checkServer() : checkConnection(serverId));
}

/**
 * Every edit of a saved server: kept first, then tried. It changes the server as it is now; a search or a probe may
 * have changed it since the page was drawn.
 */
export function changeServer(serverId: string, change: (now: SavedServer) => Partial<SavedServer>): void {
  const { accounts, updateServer } = useSessionStore.getState();
  const server = findServer(accounts, serverId);
  if (!server) return;
  updateServer(server.id, change(server));
  checkAgain(server.id);
}

const changeAddresses = (serverId: string, change: (now: ServerAddress[]) => ServerAddress[]): void =>
  changeServer(serverId, ({ addresses }) => ({ addresses: change(addresses) }));

export const removeAddress = (serverId: string, url: string): void =>
  changeAddresses(serverId, (addresses) => addresses.filter((it) => it.url !== url));

export const acceptAddress = (serverId: string, url: string): void =>
  changeAddresses(serverId, (addresses) => withOwn(addresses, url));

/** It stays on offer, but nobody is asked about it again. */
export const declineAddress = (serverId: string, url: string): void =>
  changeAddresses(serverId, (addresses) =>
    addresses.map((it) => (it.url === url ? { ...it, asked: true } : it)),
  );

/** Among the user's own; what is only on offer stays behind them. */
export const shiftAddress = (serverId: string, url: string, by: 1 | -1): void =>
  changeAddresses(serverId, (addresses) => {
    const own = addresses.filter(isTrusted);
    const at = own.findIndex((it) => it.url === url);
    return [...moveAddress(own, at, at + by), ...addresses.filter((it) => !isTrusted(it))];
  });

/** The address becomes the preferred one. */
export const addOnTop = (serverId: string, url: string): void =>
  changeAddresses(serverId, (addresses) => {
    const extended = withOwn(addAddress(addresses, url, 'internal'), url);
    const at = extended.findIndex((it) => sameUrl(it.url, url));
    return moveAddress(extended, at, 0);
  });

/** Adds an address, or puts it in place of the one at `edited`. False when it is one of the user's already. */
export function commitAddress(serverId: string, edited: string | null, entry: ServerAddress): boolean {
  const server = findServer(useSessionStore.getState().accounts, serverId);
  const isSame = ({ url }: ServerAddress) => url !== edited && url === entry.url;
  if (server?.addresses.some((it) => isSame(it) && isTrusted(it))) return false;
  changeAddresses(serverId, (addresses) => {
    const others = addresses.filter((it) => !isSame(it));
    return edited === null ? [...others, entry] : others.map((it) => (it.url === edited ? entry : it));
  });
  return true;
}
