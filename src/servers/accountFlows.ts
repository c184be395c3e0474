import { router } from 'expo-router';
import { create } from 'zustand';
import { type AccountScope, findServer, findUser, type SavedServer, startUrl } from '@/accounts/book';
import { dropApi } from '@/accounts/client';
import { accessFor, type Session, useSessionStore } from '@/accounts/session';
import { beginTokenChange } from '@/accounts/unauthorized';
import { confirmDestructive } from '@/actions/confirm';
import { logout } from '@/api/server';
import { inTime } from '@/basics/wait';
import { removeServerDownloads } from '@/downloader/downloads';
import { downloadsState } from '@/downloads/store';
import { forgetLogins, syncLast } from '@/iptv/sync/runner';
import { checkConnection } from '@/net/connection';
import { showAlert } from '@/platform/alert';
import { activePlayback } from '@/playback/player';
import { isPlayerTaken, playerState } from '@/playback/store';
import { counted } from '@/ui/format';
import { toast } from '@/ui/toast';
import { openSignIn } from './signInTarget';

// What screens call to change who is signed in.

/** Sign-outs don't wait longer for a server. */
const GOODBYE_MS = 3000;
const NOTICE_AFTER_MS = 400;

const store = () => useSessionStore.getState();
const savedServer = (serverId: string) => findServer(store().accounts, serverId);

const isActive = ({ serverId, userId }: AccountScope) => {
  const { session } = store();
  return session?.serverId === serverId && session.userId === userId;
};

/** The address at which a server is reached now. */
function addressOf(server: SavedServer): string | null {
  const { session } = store();
  return session?.serverId === server.id ? session.serverUrl : startUrl(server);
}

export async function stopPlayback(): Promise<void> {
  if (isPlayerTaken(playerState())) await activePlayback.stop();
}

function openLogin(serverId: string): void {
  const server = savedServer(serverId);
  const url = server && addressOf(server);
  if (!url) return;
  const { id, name, version } = server;
  openSignIn({ url, serverId: id, serverName: name, version }, store().session !== null);
}

/** For somebody whose session ended without their doing. */
export const tellSessionEnded = ({ serverId, serverName }: Session): void =>
  toast(`Your session on ${serverName} ended. Sign in again.`, {
    action: { label: 'Sign in', onPress: () => openLogin(serverId) },
  });

export const openAddServer = (): void => router.push('/add-account');
export const openAddUser = openLogin;

export function switchAccount(scope: AccountScope): void {
  const server = savedServer(scope.serverId);
  const user = findUser(store().accounts, scope);
  if (!server || !user || isActive(scope)) return;
  void stopPlayback();
  if (store().switchTo(scope)) {
    toast(`${user.userName} on ${server.name}`, { icon: 'checkmark' });
  } else {
    toast(`Sign in to ${server.name} again.`);
    openLogin(server.id);
  }
}

/** What is being left while its server takes its time: accounts as "server/user", and servers. */
export const useLeaving = create<Record<string, boolean | undefined>>()(() => ({}));
export const leavingKey = ({ serverId, userId }: AccountScope): string => `${serverId}/${userId}`;

/** A second press changes nothing, and whoever has to wait is told why. */
async function leave(key: string, serverId: string, text: string, work: () => Promise<void>): Promise<void> {
  if (useLeaving.getState()[key]) return;
  useLeaving.setState({ [key]: true });
  const endChange = beginTokenChange(serverId);
  const notice = setTimeout(() => toast(text), NOTICE_AFTER_MS);
  try {
    await work();
  } finally {
    clearTimeout(notice);
    useLeaving.setState({ [key]: undefined });
    endChange();
  }
}

/** Tells the server, once what played has reported its end. */
async function endOnServer(scope: AccountScope, stopped: Promise<void>): Promise<void> {
  const { serverId } = scope;
  const api = accessFor(scope)?.api;
  if (!api) return;
  const sayGoodbye = async () => {
    await stopped.catch(() => {});
    if (isActive(scope)) await syncLast().catch(() => {});
    // Nobody has looked lately where a server answers that isn't in use.
    if (store().session?.serverId !== serverId) await checkConnection(serverId);
    await logout(api).finally(() => dropApi(api));
  };
  const told = sayGoodbye().catch(() => {});
  await inTime(told, GOODBYE_MS, undefined);
}

export async function signOutUser(scope: AccountScope): Promise<void> {
  const server = savedServer(scope.serverId);
  const user = findUser(store().accounts, scope);
  if (!server || !user || useLeaving.getState()[leavingKey(scope)]) return;
  const { userName } = user;
  const message = `${userName} will be signed out of ${server.name} on this device.`;
  if (!(await confirmDestructive(`Sign ${userName} out?`, message, 'Sign out'))) return;
  await leave(leavingKey(scope), server.id, `Signing ${userName} out…`, async () => {
    await endOnServer(scope, isActive(scope) ? stopPlayback() : Promise.resolve());
    store().removeUser(scope);
    forgetLogins(scope);
  });
}

type DownloadsChoice = 'cancel' | 'keep' | 'delete';

const askDownloads = (server: string, count: number): Promise<DownloadsChoice> =>
  new Promise((resolve) => {
    showAlert(
      'Delete the downloads too?',
      `${counted(count, 'download')} of ${server} are on this device.`,
      [
        { text: 'Cancel', style: 'cancel', onPress: () => resolve('cancel') },
        { text: 'Keep downloads', onPress: () => resolve('keep') },
        { text: 'Delete downloads', style: 'destructive', onPress: () => resolve('delete') },
      ],
      { cancelable: true, onDismiss: () => resolve('cancel') },
    );
  });

function removalMessage({ length }: SavedServer['users']): string {
  if (!length) return 'The server and its addresses will be removed from this device.';
  return `All ${length === 1 ? 'users' : `${length} users`} of this server will be signed out on this device.`;
}

/** True when the server was removed. */
export async function removeServerFlow(serverId: string): Promise<boolean> {
  const server = savedServer(serverId);
  if (!server || useLeaving.getState()[server.id]) return false;
  const { id, name, users } = server;
  if (!(await confirmDestructive(`Remove ${name}?`, removalMessage(users), 'Remove'))) return false;
  const count = Object.values(downloadsState().records).filter((it) => it.serverId === id).length;
  const choice = count ? await askDownloads(name, count) : 'keep';
  if (choice === 'cancel') return false;

  await leave(id, id, `Removing ${name}…`, async () => {
    const stopped = store().session?.serverId === id ? stopPlayback() : Promise.resolve();
    await Promise.all(users.map(({ userId }) => endOnServer({ serverId: id, userId }, stopped)));
    store().removeServer(id);
    for (const { userId } of users) forgetLogins({ serverId: id, userId });
  });
  if (choice === 'delete') await removeServerDownloads(id);
  toast(`${name} was removed`, { icon: 'checkmark' });
  return true;
}
