import { Linking } from 'react-native';

/** Rejects when nothing opens the address. */
export async function openUrl(url: string): Promise<void> {
  await Linking.openURL(url);
}

/** The app's page in the system settings. */
export const openAppSettings = (): Promise<void> => Linking.openSettings();
