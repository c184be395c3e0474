import { create } from 'zustand';
import { readJson, writeJson } from '@/accounts/stores';
import { showAlert } from '@/platform/alert';
import { reloadApp } from '@/platform/updates';
import { toast } from './toast';

export type AppearanceChoice = 'system' | 'dark' | 'light';

export const APPEARANCE_OPTIONS: readonly { value: AppearanceChoice; label: string }[] = [
  { value: 'system', label: 'System' },
  { value: 'dark', label: 'Dark' },
  { value: 'light', label: 'Light' },
];

const APPEARANCE_KEY = 'settings.appearance';
const TAB_BAR_KEY = 'settings.tabBar';

type AppearanceState = { choice: AppearanceChoice; setChoice(choice: AppearanceChoice): void };

export const useAppearance = create<AppearanceState>((set) => {
  const stored: unknown = readJson(APPEARANCE_KEY, 'system');
  return {
    choice: stored === 'dark' || stored === 'light' ? stored : 'system',
    setChoice(choice) {
      writeJson(APPEARANCE_KEY, choice);
      set({ choice });
    },
  };
});

export function resolveScheme(choice: AppearanceChoice, deviceScheme: string | null | undefined) {
  if (choice !== 'system') return choice;
  return deviceScheme === 'light' ? 'light' : 'dark';
}

export type TabBarSettings = { collapseOnScroll: boolean };

export const DEFAULT_TAB_BAR_SETTINGS: TabBarSettings = { collapseOnScroll: false };

export function readTabBarSettings(value: unknown): TabBarSettings {
  const stored = (value as Partial<TabBarSettings> | null | undefined)?.collapseOnScroll;
  return { ...DEFAULT_TAB_BAR_SETTINGS, ...(typeof stored === 'boolean' && { collapseOnScroll: stored }) };
}

type TabBarState = TabBarSettings & { update(patch: Partial<TabBarSettings>): void };

export const useTabBarSettings = create<TabBarState>((set, get) => ({
  ...readTabBarSettings(readJson(TAB_BAR_KEY, null)),
  update(patch) {
    set(patch);
    writeJson(TAB_BAR_KEY, { collapseOnScroll: get().collapseOnScroll });
  },
}));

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
