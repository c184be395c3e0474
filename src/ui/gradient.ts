import type { ViewStyle } from 'react-native';

/** A gradient without a view of its own. */
export const gradient = (css: string): ViewStyle =>
  ({ experimental_backgroundImage: css, backgroundImage: css }) as ViewStyle;
