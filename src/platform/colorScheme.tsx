import { StatusBar } from 'expo-status-bar';
import * as SystemUI from 'expo-system-ui';
import { Appearance, useColorScheme } from 'react-native';

export { StatusBar };
export type Scheme = 'light' | 'dark';

const known = (scheme: string | null | undefined): Scheme | null =>
  scheme === 'light' || scheme === 'dark' ? scheme : null;

/** The system's scheme, as the override (if any) has it; null when the system has none. */
export const systemScheme = (): Scheme | null => known(Appearance.getColorScheme());
export const useSystemScheme = (): Scheme | null => known(useColorScheme());

export const setSchemeOverride = (scheme: Scheme | 'unspecified'): void => Appearance.setColorScheme(scheme);

export function setRootBackground(color: string): void {
  SystemUI.setBackgroundColorAsync(color).catch(() => {});
}
