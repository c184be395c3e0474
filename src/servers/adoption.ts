import type { BaseItemDto, BaseItemDtoQueryResult } from '@jellyfin/sdk/lib/generated-client/models';
import { sameServerId } from '@/accounts/addresses';
import { type AccountScope, findServer, findUser } from '@/accounts/book';
import { type ApiClient, getApi } from '@/accounts/client';
import { reinstallCandidate } from '@/accounts/probing';
import { type Session, useSessionStore } from '@/accounts/session';
import { isObject } from '@/basics/guards';
import { wait } from '@/basics/wait';
import { leaveOldServer } from '@/downloader/downloads';
import { isOwnedBy } from '@/downloads/lists';
import { downloadsState, putRecords, replaceDownloads } from '@/downloads/store';
import { accountKey } from '@/extensions/store';
import { outboxStore } from '@/outbox/outbox';
import { keep, kept } from '@/settings/keep';
import { toast } from '@/ui/toast';
import { buildIndex, isDownloadOf, relinkDownloads, remapOutbox } from './relink';
import { askSameServer } from './sameServer';

/** A whole library comes in one answer, and nobody waits for it. */
const LIBRARY_TIMEOUT_MS = 120_000;

/** When what failed on the way is tried again: nobody is asked a second time whether it is the same server. */
const AGAIN_AFTER_MS = [10_000, 60_000, 300_000];

async function persistently<T>(work: () => Promise<T>): Promise<T> {
  for (const pause of AGAIN_AFTER_MS) {
    try {
      return await work();
    } catch {
      await wait(pause);
    }
  }
  return work();
}

/** Which new server the user took for a saved one. An id that came with a link must not remove anything. */
const confirmed = new Map<string, string>();

const MOVES_KEY = 'servers.moves';
/** The ids of old servers whose move has begun, with those of the new ones: the app may end before all is moved. */
const movesBegun = () => kept(MOVES_KEY, (stored) => (isObject(stored) ? stored : {}));

const ownDownloads = (serverId: string) =>
  Object.values(downloadsState().records).filter(isDownloadOf(serverId));

const downloadsOf = (serverId: string): number => ownDownloads(serverId).length;

/** Gives the id of the saved server that this one replaces, if the user says so. */
export async function askIfReinstalled(server: {
  id: string;
  name: string;
  url: string;
}): Promise<string | null> {
  const candidate = reinstallCandidate(useSessionStore.getState().accounts, server);
  if (!candidate) return null;
  const { id, name } = candidate;
  const gain = downloadsOf(id)
    ? 'Your downloads from it can move over.'
    : `It then keeps the addresses and settings of ${name}.`;
  if (!(await askSameServer(`Is this the same server as ${name}? ${gain}`))) return null;
  confirmed.set(id, server.id);
  return id;
}

/** After the sign-in: moves what belonged to the old server. Never rejects. */
export async function finishReinstall(oldId: string, session: Session): Promise<void> {
  const { serverId } = session;
  if (!sameServerId(confirmed.get(oldId), serverId)) return;
  confirmed.delete(oldId);
  keep(MOVES_KEY, { ...movesBegun(), [oldId]: serverId });
  await moveAll(oldId, session);
}

/** Goes on where the app ended before. */
export function resumeReinstalls(): void {
  const { session } = useSessionStore.getState();
  if (!session) return;
  for (const [oldId, newId] of Object.entries(movesBegun()))
    if (newId === session.serverId) void moveAll(oldId, session);
}

const moving = new Set<string>();

async function moveAll(oldId: string, session: Session): Promise<void> {
  if (moving.has(oldId)) return;
  moving.add(oldId);
  const { serverUrl, key, serverId, userId } = session;
  const api = getApi(serverUrl, key);
  const { moved, total } = await persistently(() =>
    moveDownloadsToServer(api, oldId, { serverId, userId }),
  ).catch(() => ({ moved: 0, total: downloadsOf(oldId) }));
  const to = { serverId, userId };
  const former = formerUser(oldId, to);
  if (former) {
    const from = { serverId: oldId, userId: former };
    moveExtensionDownloads(from, to);
    await moveLiveTv(from, to);
  }
  // What is left can only be deleted with its server.
  const isLeft = Object.values(downloadsState().records).some((record) => record.serverId === oldId);
  useSessionStore.getState().adoptServer(oldId, serverId, isLeft);
  moving.delete(oldId);
  keep(MOVES_KEY, { ...movesBegun(), [oldId]: undefined });
  if (total) toast(`Moved ${moved} of ${total} downloads`, { icon: 'arrow.down.circle' });
}

/** Only their own account sees them: nobody could play them any more, or take them off the device. */
function moveExtensionDownloads(from: AccountScope, to: AccountScope): void {
  const own = Object.values(downloadsState().records).filter((record) => isOwnedBy(record, accountKey(from)));
  putRecords(
    own.map((record) => ({ ...record, ...to, source: { ...record.source, account: accountKey(to) } })),
  );
}

async function moveLiveTv(from: AccountScope, to: AccountScope): Promise<void> {
  try {
    const { moveProviders } = await import('@/iptv/adopt');
    moveProviders(from, to);
  } catch (failure) {
    console.warn('[iptv] providers stayed behind', failure instanceof Error ? failure.name : 'error');
  }
}

async function moveDownloadsToServer(
  api: ApiClient,
  oldId: string,
  account: AccountScope,
): Promise<{ moved: number; total: number }> {
  const types = new Set(ownDownloads(oldId).flatMap(({ item }) => item.Type ?? []));
  if (!types.size) return { moved: 0, total: downloadsOf(oldId) };
  const index = await buildIndex(await libraryOf(api, account.userId, [...types]));
  // Read only now: downloads went on meanwhile.
  const { records, collections } = downloadsState();
  const result = relinkDownloads(records, collections, index, oldId, account);
  replaceDownloads(result.records, result.collections);
  void leaveOldServer([...result.moved.keys()]);
  const userId = formerUser(oldId, account);
  if (userId)
    outboxStore.write(remapOutbox(outboxStore.read(), { serverId: oldId, userId }, result.moved, account));
  return { moved: result.moved.size, total: result.total };
}

async function libraryOf(api: ApiClient, userId: string, types: string[]): Promise<BaseItemDto[]> {
  const { Items } = await api.get<BaseItemDtoQueryResult>(
    '/Items',
    {
      userId,
      recursive: true,
      includeItemTypes: types,
      fields: ['ProviderIds', 'Path'],
      enableImages: false,
      enableUserData: false,
    },
    { timeout: LIBRARY_TIMEOUT_MS },
  );
  return Items ?? [];
}

/** Who the signed-in user was on the old server: the one of that name, or its only user. */
function formerUser(oldId: string, account: AccountScope): string | null {
  const { accounts } = useSessionStore.getState();
  const name = findUser(accounts, account)?.userName.toLowerCase();
  const users = findServer(accounts, oldId)?.users ?? [];
  const same = users.find(({ userName }) => userName.toLowerCase() === name);
  return (same ?? (users.length === 1 ? users[0] : undefined))?.userId ?? null;
}
