import type { ComponentType, ReactNode } from 'react';
import type { ViewProps } from 'react-native';
import type { QuorvaneAndroid, QuorvaneNative, QuorvaneTogether, QuorvaneTsBridge } from './nativeModules';

// No browser has any of them.
export const quorvaneAndroid = null as QuorvaneAndroid | null;
export const quorvaneNative = null as QuorvaneNative | null;
export const quorvaneTsBridge = null as QuorvaneTsBridge | null;
export const quorvaneTogether = null as QuorvaneTogether | null;
export const TvVisibility = null as ComponentType<
  ViewProps & { hidden: boolean; children: ReactNode }
> | null;
export const SystemVolumeView = null as ComponentType<ViewProps & { color: string }> | null;
