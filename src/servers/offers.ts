import { isTrusted } from '@/accounts/addresses';
import { findServer } from '@/accounts/book';
import { pickAddress } from '@/accounts/probing';
import { probeSystemInfo } from '@/accounts/publicInfo';
import { useSessionStore } from '@/accounts/session';
import { isOffline, useOnlineStore } from '@/net/reachability';
import { currentAppState } from '@/platform/appState';
import { isPlayerTaken, playerState } from '@/playback/store';
import { askSameServer } from './sameServer';
import { acceptAddress, declineAddress } from './serverChanges';

let isAsking = false;

/** Where the server doesn't answer, an address that was only found may lead to it. The user is asked once for each. */
async function offerFoundAddress(): Promise<void> {
  const { session, accounts } = useSessionStore.getState();
  const server = session && findServer(accounts, session.serverId);
  const offers = server?.addresses.filter((it) => !isTrusted(it) && !it.asked) ?? [];
  if (!server || !offers.length || isAsking) return;
  isAsking = true;
  const { address } = await pickAddress(offers, server.id, probeSystemInfo);
  const isGoodMoment = isOffline() && currentAppState() === 'active' && !isPlayerTaken(playerState());
  if (address && isGoodMoment && useSessionStore.getState().session?.serverId === server.id) {
    const { id, name } = server;
    const isSame = await askSameServer(
      `${name} does not answer at your addresses, but a server at ${address.url} says that it is ${name}. If it is yours, the app signs in there from now on.`,
      { givesKey: true },
    );
    if (isSame) acceptAddress(id, address.url);
    else declineAddress(id, address.url);
  }
  isAsking = false;
}

export const offerFoundAddresses = (): (() => void) =>
  useOnlineStore.subscribe(({ reachable, checkedAt }, before) => {
    if (reachable === false && checkedAt !== before.checkedAt) void offerFoundAddress();
  });
