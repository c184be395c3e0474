import { requireNativeView, requireOptionalNativeModule } from 'expo';
import type { ComponentType, ReactNode } from 'react';
import type { ViewProps } from 'react-native';

// The app's own native modules. Each may be missing from a build, and so may its single calls: what needs one
// does without it.

export type QuorvaneAndroid = {
  /** Codec name to what its decoders can do, beside "hdr" (list of formats) and "sdk" (platform version). */
  decoders?(): unknown;
  setAutoPictureInPicture?(on: boolean): void;
  /** How many bytes the app's own memory may take, a player's buffers included. */
  heapLimit?(): number;
  /** Needs the headless task "QuorvaneKeepRunning". */
  keepRunning?(on: boolean): void;
  addListener?(event: 'onSmallWindowClosed' | 'onHeadphonesOut', listener: () => void): { remove(): void };
  /** True when the player now sends Dolby sound undecoded. */
  setAudioPassthrough?(on: boolean): boolean;
  /** Rewrites the file in place; "done" or "failed". */
  makeSeekableMp4?(path: string): Promise<string>;
};

export type QuorvaneNative = {
  isHardwareDecodeSupported?(codec: string): boolean;
  excludeFromBackup?(path: string): boolean;
  makeSeekableMp4?(path: string): Promise<string>;
};

export type NetworkInterface = { name?: string; address: string; prefix?: number | string; netmask?: string };
export type QuorvaneDiscovery = {
  udpSupported?: boolean;
  /** Gathers the servers' answers for that long; each is a JSON text or object with Id, Name and Address. */
  discover(waitMs: number): Promise<unknown[]>;
  interfaces(): NetworkInterface[];
};

export type TsBridgeStart = {
  ok: boolean;
  id?: string;
  playlistUrl?: string;
  code?: string;
  message?: string;
  httpStatus?: number;
};
export type QuorvaneTsBridge = {
  start(
    url: string,
    headers?: Record<string, string>,
    options?: Record<string, unknown>,
  ): Promise<TsBridgeStart>;
  stop(id: string): Promise<void>;
  stopAll(): Promise<void>;
  addListener(event: 'onStatus', listener: (payload: unknown) => void): { remove(): void };
};

/** `randomBytes` answers base64 text of that many bytes. */
export type QuorvaneTogether = { randomBytes?(count: number): string };

export const quorvaneAndroid = requireOptionalNativeModule<QuorvaneAndroid>('QuorvaneAndroid');
export const quorvaneNative = requireOptionalNativeModule<QuorvaneNative>('QuorvaneNative');
export const quorvaneTsBridge = requireOptionalNativeModule<QuorvaneTsBridge>('QuorvaneTsBridge');
export const quorvaneTogether = requireOptionalNativeModule<QuorvaneTogether>('QuorvaneTogether');

function optionalView<Props extends ViewProps>(name: string): ComponentType<Props> | null {
  return requireOptionalNativeModule(name) ? requireNativeView<Props>(name) : null;
}

/** Takes its child out of sight and keeps it mounted. */
export const TvVisibility = optionalView<ViewProps & { hidden: boolean; children: ReactNode }>(
  'QuorvaneTvVisibility',
);
/** The device's own media volume slider. */
export const SystemVolumeView = optionalView<ViewProps & { color: string }>('QuorvaneVolume');
