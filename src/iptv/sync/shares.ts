import type { CustomPrefs } from '@/api/prefs';
import { isObject } from '@/basics/guards';
import { isSame } from '@/sync/same';
import { dictionary, type IptvProvider, type ProviderSecrets, type ProviderSnapshot } from '../records';
import type { SharedUpsert } from './apply';
import { planProvider } from './plan';
import type { SyncedProvider } from './records';
import { isPlainId, readSyncedProvider } from './text';

// What administrators share with others: each user finds it among his own display preferences, beside the choices that
// he made himself as an administrator.

const SHARED_SCHEMA_VERSION = 1;
export const SHARED_KEY = 'shared';
export const SHARING_KEY = 'sharing';
const MAX_READ = 100;
const MAX_USERS = 2000;

export type Sharer = NonNullable<IptvProvider['sharedBy']>;
export type SharedEntry = SyncedProvider & { by: Sharer };
export type SharedEntries = Readonly<Record<string, SharedEntry>>;
/** With everyone, or with these users. */
export type ProviderShareChoice = { everyone: boolean; users: readonly string[] };
export type SharingChoices = Readonly<Record<string, ProviderShareChoice>>;

// Reading and writing

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : null);

function entriesOf(prefs: CustomPrefs, key: string): [string, Record<string, unknown>][] {
  try {
    const { providers } = JSON.parse(prefs[key] || '{}');
    const entries = Object.entries(isObject(providers) ? providers : {}).slice(0, MAX_READ);
    return entries.filter((entry): entry is [string, Record<string, unknown>] => isObject(entry[1]));
  } catch {
    return [];
  }
}

export function parseShared(prefs: CustomPrefs): SharedEntries {
  const shared = dictionary<SharedEntry>();
  for (const [id, entry] of entriesOf(prefs, SHARED_KEY)) {
    const provider = isPlainId(id) && readSyncedProvider(id, entry);
    const by = isObject(entry.by) ? entry.by : {};
    const userId = textOf(by.userId);
    if (provider && userId) shared[id] = { ...provider, by: { userId, name: textOf(by.name) ?? 'an admin' } };
  }
  return shared;
}

export function parseSharing(prefs: CustomPrefs): SharingChoices {
  const choices = dictionary<ProviderShareChoice>();
  for (const [id, { everyone, users }] of entriesOf(prefs, SHARING_KEY)) {
    const named = Array.isArray(users) ? users.filter((user) => textOf(user)) : [];
    const choice = { everyone: everyone === true, users: [...new Set(named)].slice(0, MAX_USERS) };
    if (choice.everyone || choice.users.length) choices[id] = choice;
  }
  return choices;
}

/** The texts with these providers under a key, or without it when there are none. */
export function withProviders(
  prefs: CustomPrefs,
  key: string,
  providers: SharedEntries | SharingChoices,
): CustomPrefs {
  const { [key]: _old, ...others } = prefs;
  if (!Object.keys(providers).length) return others;
  return { ...others, [key]: JSON.stringify({ schemaVersion: SHARED_SCHEMA_VERSION, providers }) };
}

// The administrator's side

export function withChoice(
  choices: SharingChoices,
  id: string,
  choice: ProviderShareChoice | null,
): SharingChoices {
  const { [id]: _old, ...others } = choices;
  if (!choice?.everyone && !choice?.users.length) return others;
  const { everyone, users } = choice;
  return { ...others, [id]: { everyone, users: everyone ? [] : [...new Set(users)].sort() } };
}

export const targetsOf = (
  { everyone, users }: ProviderShareChoice,
  allUsers: readonly string[],
  giver: string,
): string[] => allUsers.filter((user) => user !== giver && (everyone || users.includes(user)));

/** What a user's entries become: those of this administrator are replaced, all others stay. */
export function withAdminShares(
  shared: SharedEntries,
  giver: string,
  desired: SharedEntries,
  /** Can't be given anew from here. */
  stays: (id: string) => boolean,
): SharedEntries {
  const kept = Object.entries(shared).filter(([id, { by }]) => by.userId !== giver || stays(id));
  return dictionary(desired, Object.fromEntries(kept));
}

// The other users' side

const localSharedId = (id: string): string => `sh_${id}`;

export type SharedProvidersPlan = { upsert: SharedUpsert[]; remove: string[] };

export function planShared(
  { providers, order }: ProviderSnapshot,
  secretsOf: (id: string) => ProviderSecrets,
  shared: SharedEntries,
  ownUserId: string,
  now: number,
): SharedProvidersPlan {
  const upsert: SharedUpsert[] = [];
  const there = new Set<string>();
  for (const [key, { by, ...provider }] of Object.entries(shared)) {
    if (by.userId === ownUserId) continue;
    const id = localSharedId(key);
    there.add(id);
    const current = providers[id];
    const { record, secrets, reload } = planProvider(id, provider, current, secretsOf(id), now);
    if (record !== current || secrets || !isSame(current.sharedBy, by))
      upsert.push({ record: { ...record, sharedBy: by, updatedAt: now }, secrets, reload });
  }
  return { upsert, remove: order.filter((id) => providers[id]?.sharedBy && !there.has(id)) };
}
