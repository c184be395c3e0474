import type { StyleProp, ViewStyle } from 'react-native';
import type { IconName } from './icon';

export type ErrorStateProps = {
  error: unknown;
  onRetry: () => void;
  compact?: boolean;
  style?: StyleProp<ViewStyle>;
};

export function ErrorState(_props: ErrorStateProps) {
  return null;
}

export type EmptyStateProps = {
  icon: IconName;
  title: string;
  message?: string;
  action?: { title: string; onPress: () => void };
  style?: StyleProp<ViewStyle>;
};

export function EmptyState(_props: EmptyStateProps) {
  return null;
}
