import * as Application from 'expo-application';
import * as Device from 'expo-device';
import { Platform } from 'react-native';
import { quorvaneAndroid } from './nativeModules';

export type DeviceFacts = {
  modelName: string | null;
  deviceName: string | null;
  manufacturer: string | null;
  brand: string | null;
  /** In bytes. */
  totalMemory: number | null;
  /** What the app itself may take of it, in bytes: a player's buffers lie in there. */
  heapLimit: number | null;
  appVersion: string | null;
  buildNumber: string | null;
  /** Android's API level. */
  osVersion: number | string | null;
};

export const device: DeviceFacts = {
  modelName: Device.modelName,
  deviceName: Device.deviceName,
  manufacturer: Device.manufacturer,
  brand: Device.brand,
  totalMemory: Device.totalMemory || null,
  heapLimit: quorvaneAndroid?.heapLimit() ?? null,
  appVersion: Application.nativeApplicationVersion,
  buildNumber: Application.nativeBuildVersion,
  osVersion: Platform.Version,
};

/** The app runs in its TV form. */
export const isTV: boolean = Platform.isTV;

/** The TV look that the start address asks for; a device asks for none. */
export const startLook: 'modern' | 'classic' | null = null;
