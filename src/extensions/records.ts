import { isNum, isObject } from '@/basics/guards';
import { SKIP_MODES, type SkipMode } from '@/settings/skip';
import type { Option } from './format/calls';
import type { ExtensionManifest } from './format/manifest';
import { parseManifest } from './manifest';
import { type ExtensionGrants, readGrants } from './permissions';

/** The phone tabs whose place an extension's page can take. */
export const REPLACEABLE_TABS = ['(music)', '(saved)', '(search)', '(library)'] as const;
export type ReplaceableTab = (typeof REPLACEABLE_TABS)[number];
export const isReplaceableTab = (value: unknown): value is ReplaceableTab =>
  (REPLACEABLE_TABS as readonly unknown[]).includes(value);

export type InstalledExtension = {
  manifestUrl: string;
  manifest: ExtensionManifest;
  enabled: boolean;
  grants: ExtensionGrants;
  /** In ms since the epoch; updates leave it. */
  installedAt: number;
  /** The page that fills the extension's tab. */
  tab?: string;
  phoneTab?: ReplaceableTab;
};

export type SettingValue = string | boolean;
/** By extension, then by the setting's key. */
type BySetting<T> = Record<string, Record<string, T>>;

/** What one account has installed. */
export type AccountExtensions = {
  list: InstalledExtension[];
  /** What the user chose. A secret shows here as `SECRET_MARK` only. */
  values: BySetting<SettingValue>;
  /** What the app chose, since it fits the user's libraries. */
  auto: BySetting<SettingValue>;
  /** The choices that an extension offers for its settings. */
  options: BySetting<Option[]>;
  /** By extension and label: "site:intro". */
  skip: Record<string, SkipMode>;
};

export const SECRET_MARK = '•';
export const EMPTY_ACCOUNT_EXTENSIONS: AccountExtensions = {
  list: [],
  values: {},
  auto: {},
  options: {},
  skip: {},
};

// Reading what was kept. Damaged parts are left out, one by one.

/** An extension stays usable when a later version of the app has stricter rules than the one that installed it. */
function readSavedManifest(value: unknown): ExtensionManifest | null {
  if (!isObject(value)) return null;
  const isNamed = [value.id, value.name, value.baseUrl].every((text) => typeof text === 'string' && text);
  if (!isNamed || !isObject(value.contributes ?? {})) return null;
  const reading = parseManifest(value);
  if (reading.ok) return reading.manifest;
  const { permissions, contributes = {} } = value;
  return {
    ...value,
    permissions: Array.isArray(permissions)
      ? permissions.filter((name) => typeof name === 'string' && name)
      : ['network'],
    contributes: Object.fromEntries(
      Object.entries(contributes as object).flatMap(([name, entries]) =>
        Array.isArray(entries) ? [[name, entries.filter(isObject)]] : [],
      ),
    ),
  } as ExtensionManifest;
}

function readInstalled(value: unknown): InstalledExtension | null {
  if (!isObject(value) || typeof value.manifestUrl !== 'string' || !value.manifestUrl) return null;
  const manifest = readSavedManifest(value.manifest);
  if (!manifest) return null;
  const { manifestUrl, installedAt, tab, phoneTab } = value;
  return {
    manifestUrl,
    manifest,
    enabled: value.enabled !== false,
    grants: readGrants(value.grants, manifest.permissions),
    installedAt: isNum(installedAt) ? installedAt : 0,
    ...(typeof tab === 'string' && tab && { tab }),
    ...(isReplaceableTab(phoneTab) && { phoneTab }),
  };
}

const entriesOf = (value: unknown) => (isObject(value) ? Object.entries(value) : []);

function readBySetting<T>(value: unknown, readOne: (value: unknown) => T | undefined): BySetting<T> {
  const extensions = entriesOf(value).filter(([, settings]) => isObject(settings));
  return Object.fromEntries(
    extensions.map(([extId, settings]) => [
      extId,
      Object.fromEntries(
        entriesOf(settings).flatMap(([key, one]) => {
          const known = readOne(one);
          return known === undefined ? [] : [[key, known] as const];
        }),
      ),
    ]),
  );
}

const readValue = (value: unknown): SettingValue | undefined =>
  typeof value === 'string' || typeof value === 'boolean' ? value : undefined;

function readOptions(value: unknown): Option[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return value.flatMap((option: unknown) =>
    isObject(option) && typeof option.value === 'string' && typeof option.label === 'string'
      ? { value: option.value, label: option.label }
      : [],
  );
}

const readSkip = (value: unknown): AccountExtensions['skip'] =>
  Object.fromEntries(
    entriesOf(value).flatMap(([key, stored]) => {
      const mode = SKIP_MODES.find((known) => known === stored);
      return mode && key.includes(':') ? [[key, mode] as const] : [];
    }),
  );

export function readAccountExtensions(value: unknown): AccountExtensions {
  if (!isObject(value)) return EMPTY_ACCOUNT_EXTENSIONS;
  const list = new Map<string, InstalledExtension>();
  for (const stored of Array.isArray(value.list) ? value.list : []) {
    const installed = readInstalled(stored);
    if (!installed) continue;
    const { id } = installed.manifest;
    list.delete(id);
    list.set(id, installed);
  }
  return {
    list: [...list.values()],
    values: readBySetting(value.values, readValue),
    auto: readBySetting(value.auto, readValue),
    options: readBySetting(value.options, readOptions),
    skip: readSkip(value.skip),
  };
}

/** Loaded choices and skip modes alone are worth nothing. */
const isEmpty = ({ list, values, auto }: AccountExtensions) =>
  !list.length && !Object.keys(values).length && !Object.keys(auto).length;

const SCHEMA_VERSION = 3;

export type ExtensionsData = {
  schemaVersion: typeof SCHEMA_VERSION;
  /** By account. As stored, until somebody asks for one: `readAccountExtensions` makes it whole. */
  accounts: Record<string, unknown>;
  /** For the next account that has nothing yet. */
  unclaimed: AccountExtensions | null;
};

/** `first` is the record of the first version, in which extensions belonged to nobody. */
export function loadExtensionsData(
  stored: unknown,
  first: unknown,
  knownAccounts: readonly string[],
): { data: ExtensionsData; migrated: boolean } {
  const whole = (accounts: Record<string, unknown>, unclaimed: AccountExtensions | null) =>
    ({ schemaVersion: SCHEMA_VERSION, accounts, unclaimed }) as const;
  if (isObject(stored) && typeof stored.schemaVersion === 'number' && stored.schemaVersion >= 2) {
    const accounts = Object.fromEntries(entriesOf(stored.accounts).filter(([account]) => account));
    const unclaimed = readAccountExtensions(stored.unclaimed);
    return {
      data: whole(accounts, isEmpty(unclaimed) ? null : unclaimed),
      migrated: stored.schemaVersion < SCHEMA_VERSION,
    };
  }
  const old = readAccountExtensions(first);
  if (isEmpty(old)) return { data: whole({}, null), migrated: first !== null };
  return {
    data: knownAccounts.length
      ? whole(Object.fromEntries(knownAccounts.map((account) => [account, old])), null)
      : whole({}, old),
    migrated: true,
  };
}
