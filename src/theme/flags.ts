import { isTV } from '@/platform/device';

export { isTV };

/** What this form of the app offers. */
export const features = {
  downloads: !isTV,
  watchTogether: !isTV,
  extensionPanels: !isTV,
  touchGestures: !isTV,
  /** The device's own volume applies; the app has no level of its own. */
  inAppVolume: false,
};
