import { isNativeTV } from '@/platform/device';

export { isNativeTV };

/** The app runs in its TV form. */
export const isTV = isNativeTV;

/** What this form of the app offers. */
export const features = {
  downloads: !isTV,
  watchTogether: !isTV,
  extensionPanels: !isTV,
  touchGestures: !isTV,
  /** The device's own volume applies; the app has no level of its own. */
  inAppVolume: false,
  iptv: true,
  iptvNeedsCors: false,
};
