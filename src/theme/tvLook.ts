import { create } from 'zustand';
import { device, startLook } from '@/platform/device';
import { keep, kept } from '@/settings/keep';
import { liteNow } from '@/settings/lite';
import { isTV } from './flags';

export type TvLook = 'classic' | 'modern';
export type TvLookChoice = 'auto' | TvLook;

export const TV_LOOK_CHOICES: readonly TvLookChoice[] = ['auto', 'modern', 'classic'];
const TV_LOOK_KEY = 'settings.tvLook';

export type TvDeviceFacts = {
  manufacturer: string | null;
  brand: string | null;
  model: string | null;
  lite: boolean;
};

function readTvLookChoice(value: unknown): TvLookChoice {
  return value === 'classic' || value === 'modern' ? value : 'auto';
}

export const useTvLookSetting = create<{
  choice: TvLookChoice;
  setChoice(choice: TvLookChoice): void;
}>((set) => ({
  choice: kept(TV_LOOK_KEY, readTvLookChoice),
  setChoice(choice) {
    set({ choice });
    keep(TV_LOOK_KEY, choice);
  },
}));

function isFireTv({ manufacturer, brand, model }: TvDeviceFacts): boolean {
  const isAmazon = (name: string | null) => name?.trim().toLowerCase() === 'amazon';
  return isAmazon(manufacturer) || isAmazon(brand) || /^aft/i.test(model ?? '');
}

function tvLookFor(choice: TvLookChoice, facts: TvDeviceFacts): TvLook {
  if (choice !== 'auto') return choice;
  return isFireTv(facts) || facts.lite ? 'classic' : 'modern';
}

export function tvLookLabel(choice: TvLookChoice, look: TvLook): string {
  const name = (choice === 'auto' ? look : choice) === 'modern' ? 'Modern' : 'Classic';
  return choice === 'auto' ? `Auto (${name})` : name;
}

/** The look that a choice gives on this device, as things stand now. */
function lookHere(choice: TvLookChoice): TvLook {
  if (choice === 'auto' && startLook) return startLook;
  const { manufacturer, brand, modelName } = device;
  return tvLookFor(choice, { manufacturer, brand, model: modelName, lite: liteNow() });
}

/** The look in force, decided once for the run. */
export const tvLook: TvLook = (() => {
  if (!isTV) return 'classic';
  try {
    return lookHere(useTvLookSetting.getState().choice);
  } catch {
    return 'classic';
  }
})();

export const isTvModern = tvLook === 'modern';

/** Would this choice change the look at the next start? */
export function tvLookPending(choice: TvLookChoice): boolean {
  if (!isTV) return false;
  try {
    return lookHere(choice) !== tvLook;
  } catch {
    return false;
  }
}
