import type { AccountScope } from '@/accounts/book';
import { type ApiClient, getApi } from '@/accounts/client';
import { type Session, useSessionStore } from '@/accounts/session';
import { readJson, writeJson } from '@/accounts/stores';
import { getCustomPrefs, setCustomPrefs } from '@/api/prefs';
import { getUsers, isAdministrator, type ServerUser } from '@/api/server';
import { wait } from '@/basics/wait';
import { createSerialRunner } from '@/net/gates';
import { isSame } from '@/sync/same';
import { bindSession } from '../binding';
import { warn } from '../errors';
import { dictionary } from '../records';
import { readSecrets } from '../secrets';
import { iptvState, providerById, scopeId } from '../store';
import { applyShared } from './apply';
import { loadMeta } from './device';
import { syncedProvider } from './records';
import {
  type ProviderShareChoice,
  parseShared,
  parseSharing,
  planShared,
  SHARED_KEY,
  SHARING_KEY,
  type SharedEntry,
  type SharingChoices,
  targetsOf,
  withAdminShares,
  withChoice,
  withProviders,
} from './shares';

// Administrators lend their providers to other users of the server. They write them into the display preferences of
// each, and the users' devices read them there.

const SHARED_PREFS_ID = 'quorvane-iptv-shared';
export const PREFS_CLIENT = 'quorvane';
const MAX_SHARED_CHARS = 200_000;
const WRITE_EVERY_MS = 600_000;
const SECOND_LOOK_MS = 5000;

const apiOf = ({ serverUrl, key }: Session): ApiClient => getApi(serverUrl, key);
const ownPrefs = (account: Session) =>
  getCustomPrefs(apiOf(account), account.userId, SHARED_PREFS_ID, PREFS_CLIENT);
const isBound = (account: AccountScope) => iptvState().scope === scopeId(account);

const administrators = new Map<string, boolean>();

/** Asked once for each account. */
async function checkAdmin(account: Session): Promise<boolean> {
  const scope = scopeId(account);
  const is = administrators.get(scope) ?? (await isAdministrator(apiOf(account)));
  administrators.set(scope, is);
  return is;
}
export const isKnownAdmin = (account: AccountScope): boolean => administrators.get(scopeId(account)) === true;

// Choosing

export type ShareTargets = { users: ServerUser[]; choices: SharingChoices };

/** The server's other users, and what was chosen for each provider. */
export async function loadShareTargets(): Promise<ShareTargets> {
  const { session } = useSessionStore.getState();
  if (!session) return { users: [], choices: {} };
  const [users, prefs] = await Promise.all([getUsers(apiOf(session)), ownPrefs(session)]);
  return { users: users.filter(({ id }) => id !== session.userId), choices: parseSharing(prefs) };
}

/** Resolves once the choice is stored; the users get to know of it after that. */
export async function setShareChoice(id: string, choice: ProviderShareChoice | null): Promise<void> {
  const { session } = useSessionStore.getState();
  if (!session) return;
  await setCustomPrefs(apiOf(session), session.userId, SHARED_PREFS_ID, PREFS_CLIENT, (prefs) => {
    const choices = parseSharing(prefs);
    // Another device may have written to them: this one must know whom to take it from.
    const before = choices[id];
    if (before) remember(session, before.everyone ? [EVERYONE] : before.users);
    const after = withChoice(choices, id, choice);
    return isSame(after, choices) ? prefs : withProviders(prefs, SHARING_KEY, after);
  });
  void runShares(true);
}

// Writing

/** The users who may have got something from this administrator. Nobody leaves the list before all have been reached. */
const writtenKey = ({ serverId, userId }: AccountScope) => `iptv.sharing.${serverId}.${userId}`;
const EVERYONE = '*';

function writtenUsers(account: AccountScope): string[] {
  const stored = readJson<unknown>(writtenKey(account), null);
  return Array.isArray(stored) ? stored.filter((user) => typeof user === 'string') : [];
}
const remember = (account: AccountScope, users: readonly string[]): void =>
  writeJson(writtenKey(account), [...new Set([...writtenUsers(account), ...users])]);

let isForced = false;
/** When all was last written, and whose turn that was: it says nothing of another account's shares. */
let lastTurn: { scope: string | null; at: number } | null = null;
const isDue = () =>
  isForced || lastTurn?.scope !== iptvState().scope || Math.abs(Date.now() - lastTurn.at) >= WRITE_EVERY_MS;

const writer = createSerialRunner(async () => {
  if (!isDue()) return;
  isForced = false;
  lastTurn = null;
  const { scope } = iptvState();
  await writeShares();
  lastTurn = { scope, at: Date.now() };
});

/** Brings all users' shares up to date. Never fails: what wasn't reached is tried again at the next occasion. */
export async function runShares(forced: boolean): Promise<void> {
  isForced ||= forced;
  if (isDue()) await writer.request().catch((failure) => warn('sharing failed', failure));
}

async function writeShares(): Promise<void> {
  const { session } = useSessionStore.getState();
  if (!session || !(await checkAdmin(session))) return;
  bindSession();
  const api = apiOf(session);
  const choices = parseSharing(await ownPrefs(session));
  const written = writtenUsers(session);
  if (!Object.keys(choices).length && !written.length) return;
  const users = (await getUsers(api)).map(({ id }) => id);
  const targets = Object.values(choices).flatMap((choice) => targetsOf(choice, users, session.userId));
  remember(session, targets);
  const concerned = written.includes(EVERYONE)
    ? users
    : users.filter((id) => writtenUsers(session).includes(id));

  const holding: string[] = [];
  const failures: unknown[] = [];
  for (const userId of concerned) {
    if (userId === session.userId) continue;
    if (!isBound(session)) throw new Error('The account was changed.');
    const chosen = Object.keys(choices).filter(
      (id) => targetsOf(choices[id] as ProviderShareChoice, [userId], session.userId).length,
    );
    try {
      if (await writeSharesOf(session, userId, chosen)) holding.push(userId);
    } catch (failure) {
      failures.push(failure);
    }
  }
  if (failures.length) throw failures[0];
  if (isBound(session)) writeJson(writtenKey(session), holding);
}

/** Tells whether the user has anything from this administrator now. */
async function writeSharesOf(account: Session, userId: string, chosen: readonly string[]): Promise<boolean> {
  const by = { userId: account.userId, name: account.userName };
  const desired = dictionary<SharedEntry>();
  const missing = new Set<string>();
  const { providers: known } = loadMeta(account);
  for (const id of chosen) {
    const record = providerById(id);
    const provider = record && !record.sharedBy && syncedProvider(record, readSecrets(id));
    if (provider) desired[id] = { ...provider, by };
    // Not removed: its login can't be read here, or it hasn't come from another device yet.
    else if (record || !known[id]?.del) missing.add(id);
  }
  let holds = false;
  await setCustomPrefs(apiOf(account), userId, SHARED_PREFS_ID, PREFS_CLIENT, (prefs) => {
    const before = parseShared(prefs);
    const shared = withAdminShares(before, by.userId, desired, (id) => missing.has(id));
    holds = Object.values(shared).some((entry) => entry.by.userId === by.userId);
    if (isSame(shared, before)) return prefs;
    const after = withProviders(prefs, SHARED_KEY, shared);
    if ((after[SHARED_KEY] ?? '').length > MAX_SHARED_CHARS) throw new Error('too large');
    return after;
  });
  return holds;
}

// Receiving

/** Brings the providers that are shared with the user onto the device, and takes back those that no longer are. */
export async function pullShared(): Promise<void> {
  const { session } = useSessionStore.getState();
  if (!session) return;
  bindSession();
  const look = async () => {
    const shared = parseShared(await ownPrefs(session));
    if (!isBound(session)) return null;
    return planShared(iptvState().providers, readSecrets, shared, session.userId, Date.now());
  };
  const first = await look();
  if (!first) return;
  if (first.upsert.length) await applyShared(first.upsert, []);
  if (!first.remove.length) return;
  // While the server writes a record it has none of its texts: only what is missing twice is gone.
  await wait(SECOND_LOOK_MS);
  const second = await look();
  if (!second) return;
  await applyShared(
    second.upsert,
    second.remove.filter((id) => first.remove.includes(id)),
  );
}
