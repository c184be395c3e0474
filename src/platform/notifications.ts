import { PermissionsAndroid, Platform } from 'react-native';

const POST = PermissionsAndroid.PERMISSIONS.POST_NOTIFICATIONS;

/** From Android 13 on the user is asked before the app may show anything. */
export const mustAskForNotifications = (): boolean =>
  Platform.OS === 'android' && Number(Platform.Version) >= 33;
export const mayNotify = (): Promise<boolean> => PermissionsAndroid.check(POST);
export const requestNotifications = async (): Promise<void> => {
  await PermissionsAndroid.request(POST);
};
