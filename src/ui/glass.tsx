import type { ReactNode } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import { useTheme } from '@/theme/theme';
import { dark } from '@/theme/tokens';

type Props = {
  style?: StyleProp<ViewStyle>;
  children?: ReactNode;
  /** "auto" follows the theme; controls over media stay dark. */
  scheme?: 'dark' | 'auto';
};

/** The translucent backing of controls that float over content or media. */
export function Glass({ style, children, scheme = 'dark' }: Props) {
  const { c } = useTheme();
  const fill = scheme === 'auto' ? c.glassFallback : dark.glassFallback;
  return <View style={[{ backgroundColor: fill }, style]}>{children}</View>;
}
