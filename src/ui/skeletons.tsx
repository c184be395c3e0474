import { createContext, type ReactNode } from 'react';
import type { DimensionValue, StyleProp, ViewStyle } from 'react-native';
import type { TileShape } from './imageRules';

export type SkeletonBlockProps = {
  width: DimensionValue;
  height: DimensionValue;
  radius?: number;
  style?: StyleProp<ViewStyle>;
};

export function SkeletonBlock(_props: SkeletonBlockProps) {
  return null;
}

export function SkeletonText(_props: { width: number }) {
  return null;
}

/** Told by a `Delayed` beneath it that a skeleton has been seen. */
export const SkeletonShownContext = createContext<() => void>(() => {});

export function Delayed(_props: { children: ReactNode }) {
  return null;
}

export function FadeInAfterLoad({ children }: { loading: boolean; children: ReactNode }) {
  return children;
}

export function LoadingState(_props: { rows?: number; style?: StyleProp<ViewStyle> }) {
  return null;
}

export function DetailSkeleton() {
  return null;
}

export function GridSkeleton(_props: { shape: TileShape; width?: number; title?: string }) {
  return null;
}
