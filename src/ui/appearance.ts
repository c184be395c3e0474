import { create } from 'zustand';
import { showAlert } from '@/platform/alert';
import { reloadApp } from '@/platform/updates';
import { createSettings, keep, kept } from '@/settings/keep';
import { toast } from './toast';

export type AppearanceChoice = 'system' | 'dark' | 'light';

export const APPEARANCE_OPTIONS: readonly { value: AppearanceChoice; label: string }[] = [
  { value: 'system', label: 'System' },
  { value: 'dark', label: 'Dark' },
  { value: 'light', label: 'Light' },
];

const APPEARANCE_KEY = 'settings.appearance';

type AppearanceState = { choice: AppearanceChoice; setChoice(choice: AppearanceChoice): void };

const readAppearance = (stored: unknown): AppearanceChoice =>
  stored === 'dark' || stored === 'light' ? stored : 'system';

export const useAppearance = create<AppearanceState>((set) => ({
  choice: kept(APPEARANCE_KEY, readAppearance),
  setChoice(choice) {
    set({ choice });
    keep(APPEARANCE_KEY, choice);
  },
}));

export function resolveScheme(choice: AppearanceChoice, deviceScheme: string | null | undefined) {
  if (choice !== 'system') return choice;
  return deviceScheme === 'light' ? 'light' : 'dark';
}

export type TabBarSettings = { collapseOnScroll: boolean };

const DEFAULT_TAB_BAR_SETTINGS: TabBarSettings = { collapseOnScroll: false };

function readTabBarSettings(value: unknown): TabBarSettings {
  const stored = (value as Partial<TabBarSettings> | null | undefined)?.collapseOnScroll;
  return { ...DEFAULT_TAB_BAR_SETTINGS, ...(typeof stored === 'boolean' && { collapseOnScroll: stored }) };
}

export const useTabBarSettings = createSettings('settings.tabBar', readTabBarSettings);

export function tabBarMinimizeBehavior({ collapseOnScroll }: TabBarSettings) {
  return collapseOnScroll ? 'onScrollDown' : 'never';
}

export const RESTART_FAILED = 'Close the app and open it again to see the new look.';

/** Asks whether to restart now; dismissing the question means later. */
export function confirmRestart(title: string): Promise<boolean> {
  return new Promise((answer) => {
    showAlert(
      title,
      undefined,
      [
        { text: 'Later', style: 'cancel', onPress: () => answer(false) },
        { text: 'Restart', onPress: () => answer(true) },
      ],
      { cancelable: true, onDismiss: () => answer(false) },
    );
  });
}

export async function restartApp(): Promise<void> {
  try {
    await reloadApp();
  } catch {
    toast(RESTART_FAILED);
  }
}
