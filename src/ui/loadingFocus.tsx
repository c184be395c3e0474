import { type ReactNode, useRef } from 'react';
import { type DimensionValue, StyleSheet, View, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { useLoadingFocus } from '@/tvfocus/place';
import { Touchable } from './touchable';

type LoadingFocusProps = {
  /** As the first of what loads will be drawn, and where. */
  kind?: 'plain' | 'row';
  radius: number;
  width?: DimensionValue;
  height: number;
  style: ViewStyle;
  /** The page's focus begins here. */
  firstFocus?: boolean;
  /** The skeleton, which may show later. */
  children: ReactNode;
};

/**
 * Keeps a TV's focus where the first of what loads will stand: something else would have it by then, and nothing takes
 * it from there.
 */
export const LoadingFocus = isTV ? FirstPlace : ({ children }: LoadingFocusProps) => children;

function FirstPlace({ kind, radius, width, height, style, firstFocus, children }: LoadingFocusProps) {
  const control = useRef<View>(null);
  return (
    <View>
      <Touchable
        ref={control}
        kind={kind}
        radius={radius}
        firstFocus={firstFocus}
        accessibilityLabel="Loading"
        onFocus={useLoadingFocus(control)}
        containerStyle={[styles.place, style]}
      >
        <View style={{ width, height }} />
      </Touchable>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({ place: { position: 'absolute', zIndex: 1 } });
