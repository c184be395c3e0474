import { create } from 'zustand';
import { readJson, writeJson } from '@/accounts/stores';

export type HomeSettings = {
  /** Rows of music show on Home. */
  music: boolean;
};

export const DEFAULT_HOME_SETTINGS: HomeSettings = { music: true };

const KEY = 'settings.home';

export function readHomeSettings(value: unknown): HomeSettings {
  const music = (value as Partial<HomeSettings> | null | undefined)?.music;
  return typeof music === 'boolean' ? { music } : { ...DEFAULT_HOME_SETTINGS };
}

export const useHomeSettings = create<HomeSettings & { update(patch: Partial<HomeSettings>): void }>()(
  (set, get) => ({
    ...readHomeSettings(readJson<unknown>(KEY, null)),
    update(patch) {
      set(patch);
      writeJson(KEY, { music: get().music });
    },
  }),
);
