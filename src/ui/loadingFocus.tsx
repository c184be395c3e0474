import { StyleSheet, View, type ViewStyle } from 'react-native';
import { isTV } from '@/theme/flags';
import { radius } from '@/theme/tokens';
import { tvm, u } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { Touchable } from './touchable';

type LoadingFocusProps = {
  width: number;
  height: number;
  /** The page's focus begins here. */
  firstFocus: boolean;
  style?: ViewStyle;
};

/**
 * Keeps a TV's focus where the first tile will stand. Something else would have it by then, perhaps a search field, and
 * nothing takes it from there. What takes the place of the tiles' skeleton needs a guide around both.
 */
export function LoadingFocus({ width, height, firstFocus, style }: LoadingFocusProps) {
  if (!isTV) return null;
  return (
    <Touchable
      firstFocus={firstFocus}
      accessibilityLabel="Loading"
      radius={isTvModern ? u(tvm.size.tileRadius) : radius.md}
      containerStyle={[styles.place, style]}
    >
      <View style={{ width, height }} />
    </Touchable>
  );
}

const styles = StyleSheet.create({ place: { position: 'absolute', zIndex: 1 } });
