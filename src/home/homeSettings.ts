import { createSettings } from '@/settings/keep';

export type HomeSettings = {
  /** Rows of music show on Home. */
  music: boolean;
};

const DEFAULT_HOME_SETTINGS: HomeSettings = { music: true };

function readHomeSettings(value: unknown): HomeSettings {
  const music = (value as Partial<HomeSettings> | null | undefined)?.music;
  return typeof music === 'boolean' ? { music } : { ...DEFAULT_HOME_SETTINGS };
}

export const useHomeSettings = createSettings('settings.home', readHomeSettings);
