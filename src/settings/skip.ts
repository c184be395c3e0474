import { create } from 'zustand';
import { isNum, isObject, own } from '@/basics/guards';
import { keep, kept } from './keep';

// What to do with each kind of marked segment: an intro, the credits …

export const SKIP_MODES = ['auto', 'ask', 'off'] as const;
export type SkipMode = (typeof SKIP_MODES)[number];

export const SKIP_MODE_LABELS: Record<SkipMode, string> = {
  auto: 'Skip automatically',
  ask: 'Show a skip button',
  off: 'Do nothing',
};

/** `at` is when the user chose, in ms since the epoch. */
export type SkipChoice = { mode: SkipMode; at: number };
/** Keys are made by `skipKey`. */
export type SkipModes = Record<string, SkipChoice>;
export type SkipSettings = { version: typeof SKIP_SETTINGS_VERSION; modes: SkipModes };

const SKIP_SETTINGS_VERSION = 1;
const EMPTY_SKIP_SETTINGS: SkipSettings = { version: SKIP_SETTINGS_VERSION, modes: {} };
const MAX_SKIP_KEYS = 500;

export const skipKey = (scope: string, label: string): string => `${scope}:${label}`;
/** The colon also keeps out "__proto__" and its like. */
const isSkipKey = (key: string) => key.length <= 200 && key.includes(':');

const isSkipMode = (value: unknown): value is SkipMode => SKIP_MODES.some((mode) => mode === value);

export function skipModeFor(
  modes: SkipModes,
  scope: string,
  label: string,
  defaults: Readonly<Record<string, SkipMode>> = {},
): SkipMode {
  return modes[skipKey(scope, label)]?.mode ?? own(defaults, label) ?? 'ask';
}

function withSkipMode(settings: SkipSettings, key: string, mode: SkipMode | null, at: number): SkipSettings {
  if (!isSkipKey(key) || (settings.modes[key]?.mode ?? null) === mode) return settings;
  const { [key]: _, ...others } = settings.modes;
  if (!mode) return { version: SKIP_SETTINGS_VERSION, modes: others };
  return { version: SKIP_SETTINGS_VERSION, modes: { ...settings.modes, [key]: { mode, at } } };
}

export function migrateSkipSettings(stored: unknown): SkipSettings {
  if (!isObject(stored)) return EMPTY_SKIP_SETTINGS;
  const modes: SkipModes = {};
  for (const [key, choice] of Object.entries(isObject(stored.modes) ? stored.modes : {}).slice(
    0,
    MAX_SKIP_KEYS,
  )) {
    if (!isSkipKey(key) || !isObject(choice) || !isSkipMode(choice.mode)) continue;
    modes[key] = { mode: choice.mode, at: isNum(choice.at) && choice.at >= 0 ? choice.at : 0 };
  }
  return { version: SKIP_SETTINGS_VERSION, modes };
}

const KEY = 'settings.skip';

export const useSkipSettings = create<SkipSettings>()(() => kept(KEY, migrateSkipSettings));

useSkipSettings.subscribe(({ version, modes }) => keep(KEY, { version, modes }));

export const skipChoices = (): SkipModes => useSkipSettings.getState().modes;

export const setSkipMode = (key: string, mode: SkipMode | null): void =>
  useSkipSettings.setState((settings) => withSkipMode(settings, key, mode, Date.now()));
