import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { GestureDetector } from 'react-native-gesture-handler';
import Animated from 'react-native-reanimated';
import { isTV } from '@/theme/flags';
import { type Drag, useRowGestures, useRowStyle } from './drag';

type DragRowProps = {
  position: number;
  drag: Drag;
  /** Stays where it is. */
  fixed?: boolean;
  /** Draws the row as high as all are, on a ground that covers the others. What it puts into `grip` is its handle. */
  children(grip: (handle: ReactNode) => ReactNode): ReactNode;
};

/** A row that a finger can put elsewhere in its list. */
export function DragRow({ position, drag, fixed = isTV, children }: DragRowProps) {
  const place = useRowStyle(position, drag);
  const { byHandle, byRow } = useRowGestures(position, drag);
  const grip = (handle: ReactNode) =>
    fixed ? (
      handle
    ) : (
      <GestureDetector gesture={byHandle}>
        <View>{handle}</View>
      </GestureDetector>
    );
  const row = <Animated.View style={[styles.row, place]}>{children(grip)}</Animated.View>;
  if (fixed) return row;
  return (
    <GestureDetector gesture={byRow} touchAction="pan-y">
      {row}
    </GestureDetector>
  );
}

const styles = StyleSheet.create({ row: { position: 'absolute', left: 0, right: 0, top: 0 } });
