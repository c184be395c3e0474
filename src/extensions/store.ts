import { create } from 'zustand';
import type { AccountScope } from '@/accounts/book';
import { useSessionStore } from '@/accounts/session';
import { readJson } from '@/accounts/stores';
import { own } from '@/basics/guards';
import { keepText } from '@/settings/keep';
import type { Option } from './format/calls';
import type { ExtensionSetting } from './format/manifest';
import { jsonText } from './jsonText';
import { isSameServer } from './origin';
import type { GrantKey } from './permissions';
import {
  type AccountExtensions,
  EMPTY_ACCOUNT_EXTENSIONS,
  type ExtensionsData,
  type InstalledExtension,
  loadExtensionsData,
  type ReplaceableTab,
  readAccountExtensions,
  SECRET_MARK,
  type SettingValue,
} from './records';
import { isSecret, readSecret, removeSecret, secretsOf, writeSecret } from './secrets';

// What the signed-in account has installed. Each change is kept at once, beside what the other accounts have.

const KEY = 'extensions.v2';
/** From before extensions belonged to accounts. It is read once and stays. */
const KEY_V1 = 'extensions.v1';

export type ExtensionsState = AccountExtensions & {
  /** Null while nobody is signed in. */
  account: string | null;
};

export const useExtensions = create<ExtensionsState>()(() => ({
  account: null,
  ...EMPTY_ACCOUNT_EXTENSIONS,
}));
export const extensionsState = useExtensions.getState;

export const accountKey = ({ serverId, userId }: AccountScope): string => `${serverId}.${userId}`;

/** Of the signed-in account, or of another one. */
export const getExtension = (
  extId: string,
  account = extensionsState().account,
): InstalledExtension | undefined =>
  accountExtensions(account).list.find(({ manifest }) => manifest.id === extId);

// Keeping

let data: ExtensionsData | null = null;

/** So deep down lie the manifests and the lists of choices. */
const LONG_PARTS = 5;
const save = () => data && keepText(KEY, jsonText(data, LONG_PARTS));

const sliceOf = ({ list, values, auto, options, skip }: AccountExtensions): AccountExtensions => ({
  list,
  values,
  auto,
  options,
  skip,
});

useExtensions.subscribe((state, before) => {
  if (!data || !state.account) return;
  // What was just read needn't be written.
  if (state.account !== before.account && own(data.accounts, state.account)) return;
  data = { ...data, accounts: { ...data.accounts, [state.account]: sliceOf(state) } };
  save();
});

/** What an account has installed, whoever is signed in. */
function accountExtensions(account: string | null): AccountExtensions {
  const state = extensionsState();
  if (account === state.account) return sliceOf(state);
  return readAccountExtensions(account && own(data?.accounts, account));
}

/** `knownAccounts` take over what the first version kept for all. */
function bindAccount(account: string | null, knownAccounts: readonly string[]): void {
  if (!data) {
    const loaded = loadExtensionsData(readJson(KEY, null), readJson(KEY_V1, null), knownAccounts);
    data = loaded.data;
    if (loaded.migrated) save();
  } else if (account === extensionsState().account) return;
  if (!account) {
    useExtensions.setState({ account, ...EMPTY_ACCOUNT_EXTENSIONS });
    return;
  }
  let slice = readAccountExtensions(own(data.accounts, account));
  if (!own(data.accounts, account) && data.unclaimed) {
    slice = data.unclaimed;
    data = { ...data, unclaimed: null };
  }
  useExtensions.setState({ account, ...slice });
}

// Changes

/** Other extensions stay the same objects. */
function change(extId: string, patch: (installed: InstalledExtension) => InstalledExtension): void {
  useExtensions.setState(({ list }) => ({
    list: list.map((installed) => (installed.manifest.id === extId ? patch(installed) : installed)),
  }));
}

const without = <T>(record: Record<string, T>, name: string): Record<string, T> => {
  const { [name]: _, ...rest } = record;
  return rest;
};

const withMember = <T>(record: Record<string, T>, name: string, value: T | undefined) =>
  value === undefined ? without(record, name) : { ...record, [name]: value };

/** A text moves into the key store, or out of it, when its setting becomes a secret or is one no more. */
function withSecretsMoved(record: InstalledExtension, state: ExtensionsState): ExtensionsState['values'] {
  const { manifest } = record;
  let chosen: Record<string, SettingValue> | undefined = own(state.values, manifest.id);
  if (!chosen) return state.values;
  for (const setting of manifest.contributes.settings ?? []) {
    const { key } = setting;
    const value: SettingValue | undefined = own(chosen, key);
    if (value === undefined || isSecret(setting) === (value === SECRET_MARK)) continue;
    if (isSecret(setting)) {
      const moved: boolean = typeof value === 'string' && writeSecret(manifest.id, key, value, state.account);
      chosen = withMember(chosen, key, moved ? SECRET_MARK : undefined);
    } else {
      const text = setting.type === 'text' ? readSecret(manifest.id, key, state.account) : null;
      removeSecret(manifest.id, key, state.account);
      chosen = withMember<SettingValue>(chosen, key, text ?? undefined);
    }
  }
  return { ...state.values, [manifest.id]: chosen };
}

/** Any server can name itself like another one: what was a secret of theirs is forgotten, not handed on. */
function withSecretsForgotten(
  extId: string,
  { account, values }: ExtensionsState,
): ExtensionsState['values'] {
  const chosen = Object.entries(own(values, extId) ?? {});
  for (const [key, value] of chosen) if (value === SECRET_MARK) removeSecret(extId, key, account);
  return { ...values, [extId]: Object.fromEntries(chosen.filter(([, value]) => value !== SECRET_MARK)) };
}

/** Adds an extension, or puts it in the place of the one with its id. */
export function upsertExtension(record: InstalledExtension): void {
  const state = extensionsState();
  const { id, baseUrl } = record.manifest;
  const before = getExtension(id)?.manifest.baseUrl;
  const isMoved = before !== undefined && !isSameServer(before, baseUrl);
  const values = isMoved ? withSecretsForgotten(id, state) : state.values;
  useExtensions.setState({
    list: [...state.list.filter(({ manifest }) => manifest.id !== id), record],
    values: withSecretsMoved(record, { ...state, values }),
  });
}

export const setEnabled = (extId: string, enabled: boolean): void =>
  change(extId, (installed) => ({ ...installed, enabled }));

export const setGrant = (extId: string, grant: GrantKey, value: boolean): void =>
  change(extId, (installed) => ({ ...installed, grants: { ...installed.grants, [grant]: value } }));

export const setTabPage = (extId: string, pageId?: string): void =>
  change(extId, ({ tab: _, ...installed }) => ({ ...installed, ...(pageId && { tab: pageId }) }));

export const setPhoneTab = (extId: string, phoneTab?: ReplaceableTab): void =>
  change(extId, ({ phoneTab: _, ...installed }) => ({ ...installed, ...(phoneTab && { phoneTab }) }));

/** False when the device refuses to keep a secret; nothing has changed then. */
export function setValue(
  extId: string,
  setting: Pick<ExtensionSetting, 'key'> & { type: string; secret?: boolean },
  value: SettingValue | undefined,
): boolean {
  const { account } = extensionsState();
  let member = value;
  if (isSecret(setting as ExtensionSetting)) {
    if (value === undefined || value === '') removeSecret(extId, setting.key, account);
    else if (!writeSecret(extId, setting.key, String(value), account)) return false;
    member = value ? SECRET_MARK : undefined;
  }
  useExtensions.setState(({ values }) => ({
    values: { ...values, [extId]: withMember(own(values, extId) ?? {}, setting.key, member) },
  }));
  return true;
}

/** What the app found out by itself: values that fit, and the choices that the extension offers. */
export const setAuto = (
  extId: string,
  found: Record<string, SettingValue>,
  lists: Record<string, Option[]>,
): void =>
  useExtensions.setState(({ auto, options }) => ({
    auto: { ...auto, [extId]: { ...own(auto, extId), ...found } },
    options: { ...options, [extId]: { ...own(options, extId), ...lists } },
  }));

export function removeExtension(extId: string): void {
  const { account, list, values, auto, options, skip } = extensionsState();
  const installed = getExtension(extId);
  const marked = Object.entries(own(values, extId) ?? {}).filter(([, value]) => value === SECRET_MARK);
  const secrets = new Set([
    ...(installed ? secretsOf(installed.manifest) : []),
    ...marked.map(([key]) => key),
  ]);
  const isShared = [
    data?.unclaimed,
    ...Object.keys(data?.accounts ?? {}).map((other) =>
      other === account ? null : accountExtensions(other),
    ),
  ].some((slice) => slice?.list.some(({ manifest }) => manifest.id === extId));
  for (const key of secrets) {
    if (account) removeSecret(extId, key, account);
    if (!isShared) removeSecret(extId, key, null);
  }
  useExtensions.setState({
    list: list.filter(({ manifest }) => manifest.id !== extId),
    values: without(values, extId),
    auto: without(auto, extId),
    options: without(options, extId),
    skip: Object.fromEntries(Object.entries(skip).filter(([key]) => !key.startsWith(`${extId}:`))),
  });
}

/** For an invite: where the guests find the same extensions. */
export const extensionsForInvite = (): string[] =>
  extensionsState()
    .list.filter(({ enabled }) => enabled)
    .map(({ manifestUrl }) => manifestUrl);

// The session decides whose extensions these are.

function followSession(): void {
  const { session, accounts } = useSessionStore.getState();
  bindAccount(
    session && accountKey(session),
    accounts.servers.flatMap(({ id: serverId, users }) =>
      users.map(({ userId }) => accountKey({ serverId, userId })),
    ),
  );
}

followSession();
useSessionStore.subscribe(followSession);
