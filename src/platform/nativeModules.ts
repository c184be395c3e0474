import { requireOptionalNativeModule } from 'expo';

// The app's own native modules, in modules/quorvane. What needs one does without it in a build that lacks it.

export type QuorvaneAndroid = {
  /** Codec name to what its decoders can do, beside "hdr" (list of formats). */
  decoders(): unknown;
  /** How many bytes the app's own memory may take, a player's buffers included. */
  heapLimit(): number;
  /** Can the device show web pages? */
  hasWebView(): boolean;
  /** False once a key has moved the focus, until the next touch. */
  isInTouchMode(): boolean;
  /** While held, the arrow keys don't move the focus in the app's own window. */
  setPageKeysHeld(held: boolean): void;
  /** Before Android 12: does leaving the app open the small window? */
  setAutoPictureInPicture(on: boolean): void;
  /** Needs the headless task "QuorvaneKeepRunning". */
  keepRunning(on: boolean): void;
  /** Keeps the others of a session from losing this device in a break. To be begun while the app is in front. */
  stayForOthers(on: boolean): void;
  /** In one step: either the old content is there or all of the new one. Both paths are below the documents folder. */
  replaceFile(from: string, to: string): Promise<void>;
  addListener(event: 'onWindowClosed' | 'onHeadphonesOut', listener: () => void): { remove(): void };
  addListener(event: 'onLongPress', listener: (press: { key: string }) => void): { remove(): void };
};

export type NetworkInterface = { name?: string; address: string; prefix?: number | string; netmask?: string };
export type QuorvaneDiscovery = {
  udpSupported?: boolean;
  /** Gathers the servers' answers for that long; each is a JSON text or object with Id, Name and Address. */
  discover(waitMs: number): Promise<unknown[]>;
  interfaces(): NetworkInterface[];
};

export const quorvaneAndroid = requireOptionalNativeModule<QuorvaneAndroid>('QuorvaneAndroid');
