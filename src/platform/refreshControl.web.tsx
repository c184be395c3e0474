import type { ReactNode } from 'react';
import { type StyleProp, View, type ViewStyle } from 'react-native';
import type { RefreshControlProps } from './refreshControl';

/** In a browser the scroll view hands itself over as the control's child. */
export function RefreshControl({
  style,
  children,
}: RefreshControlProps & { style?: StyleProp<ViewStyle>; children?: ReactNode }) {
  return <View style={style}>{children}</View>;
}
