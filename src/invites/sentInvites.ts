import type { UserDto } from '@jellyfin/sdk/lib/generated-client/models';
import { readJson } from '@/accounts/stores';
import { isObject } from '@/basics/guards';
import { keep } from '@/settings/keep';
import { INVITE_LIFETIME_MS } from './inviteLink';

// Which invites were sent from this device, and what became of them. A one-time password is in none of these records.

export type InviteOptions = {
  /** Null for all of them, also new ones. */
  libraryIds: string[] | null;
  allowDownloads: boolean;
  /** Outside the server's own network. */
  allowRemote: boolean;
};
export const DEFAULT_OPTIONS: InviteOptions = { libraryIds: null, allowDownloads: true, allowRemote: true };

export type SentInvite = {
  serverId: string;
  userId: string;
  userName: string;
  options?: InviteOptions;
  createdAt: string;
  expiresAt: string;
  /** Nobody used it in time, and its account was deleted. */
  expired?: true;
  /** Its account may still lack its limits: nobody gets a link to that. */
  halfMade?: true;
};
export type SentInviteEntry = { record: SentInvite; state: 'pending' | 'expired'; expiresAt: number };

const RECORDS_KEY = 'invites.sent';
/** So long after its end an invite that nobody used is still listed. */
const EXPIRED_KEEP_MS = 30 * 24 * 3_600_000;

export function readRecords(): SentInvite[] {
  const stored = readJson<unknown>(RECORDS_KEY, []);
  if (!Array.isArray(stored)) return [];
  return stored.filter(
    (it) => isObject(it) && typeof it.userId === 'string' && typeof it.serverId === 'string',
  );
}
/** By then the account is made or changed: a device without room must not hide its link. */
const writeRecords = (records: readonly SentInvite[]) => keep(RECORDS_KEY, records);

const isOf =
  (serverId: string, userId: string) =>
  (record: SentInvite): boolean =>
    record.serverId === serverId && record.userId === userId;

export const newRecord = (invited: Omit<SentInvite, 'createdAt' | 'expiresAt'>, now: number): SentInvite => ({
  ...invited,
  createdAt: new Date(now).toISOString(),
  expiresAt: new Date(now + INVITE_LIFETIME_MS).toISOString(),
});

export function removeRecord(serverId: string, userId: string): void {
  const isIt = isOf(serverId, userId);
  writeRecords(readRecords().filter((it) => !isIt(it)));
}
export function addRecord(record: SentInvite): void {
  removeRecord(record.serverId, record.userId);
  writeRecords([...readRecords(), record]);
}
export function markExpired(serverId: string, userId: string): void {
  const isIt = isOf(serverId, userId);
  writeRecords(readRecords().map((it) => (isIt(it) ? { ...it, expired: true } : it)));
}

// What became of them. `users`: those whom the server has

function expiryOf({ expiresAt, createdAt }: SentInvite): number {
  const end = Date.parse(expiresAt);
  return Number.isFinite(end) ? end : Date.parse(createdAt) + INVITE_LIFETIME_MS;
}

type Users = readonly UserDto[];

const findUser = (users: Users, { userId }: SentInvite) => users.find(({ Id }) => Id === userId);
export const wasNeverThere = ({ LastLoginDate, LastActivityDate }: UserDto) =>
  !LastLoginDate && !LastActivityDate;

/** Null once it was used, or is over and forgotten. */
function stateOf(record: SentInvite, users: Users, now: number): SentInviteEntry['state'] | null {
  const user = findUser(users, record);
  const expiry = expiryOf(record);
  if (user) return wasNeverThere(user) ? (now >= expiry ? 'expired' : 'pending') : null;
  return record.expired && now - expiry < EXPIRED_KEEP_MS ? 'expired' : null;
}

/** Newest first. */
export const inviteEntries = (
  records: readonly SentInvite[],
  serverId: string,
  users: Users,
  now: number,
): SentInviteEntry[] =>
  records
    .filter((it) => it.serverId === serverId && !it.halfMade)
    .flatMap((record) => {
      const state = stateOf(record, users, now);
      return state ? { record, state, expiresAt: expiryOf(record) } : [];
    })
    .sort(({ record: a }, { record: b }) =>
      a.createdAt < b.createdAt ? 1 : a.createdAt > b.createdAt ? -1 : 0,
    );

export const expiredUsers = (
  records: readonly SentInvite[],
  serverId: string,
  users: Users,
  now: number,
): SentInvite[] =>
  records.filter((record) => {
    const user = record.serverId === serverId && findUser(users, record);
    return user && wasNeverThere(user) && now >= expiryOf(record);
  });

/** It needs no server to be known. */
export const hasExpiredWork = (records: readonly SentInvite[], serverId: string, now: number): boolean =>
  records.some((it) => it.serverId === serverId && !it.expired && now >= expiryOf(it));

/** Forgets those that are over, of the ones that were `known` when the users were asked for. */
export function pruneRecords(
  serverId: string,
  users: Users,
  known: readonly SentInvite[],
  now: number,
): void {
  const records = readRecords();
  const isKnown = ({ userId }: SentInvite) => known.some((it) => it.userId === userId);
  const kept = records.filter(
    (it) => it.serverId !== serverId || !isKnown(it) || stateOf(it, users, now) !== null,
  );
  if (kept.length < records.length) writeRecords(kept);
}
