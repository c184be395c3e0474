import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { ViewStyle } from 'react-native';
import {
  type AnimatedStyle,
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
} from 'react-native-reanimated';
import { isTV } from '@/theme/flags';

/** `mover` stands anywhere in the control. */
type ControlSize = {
  /** To a size, or an animation that leads there. */
  resize(to: number): void;
  style: AnimatedStyle<ViewStyle> | undefined;
  mover: ReactNode;
};

type MovedSize = { scale: SharedValue<number>; style: AnimatedStyle<ViewStyle> };

function useMovedSize(): MovedSize {
  const scale = useSharedValue(1);
  return { scale, style: useAnimatedStyle(() => ({ transform: [{ scale: scale.get() }] })) };
}

/** The focus passes over every control. */
function useTvSize(): ControlSize {
  const { scale, style } = useMovedSize();
  return { resize: (to) => scale.set(to), style, mover: null };
}

/** Hardly any control of a page is ever touched: what moves it comes with the first touch. */
function useTouchSize(): ControlSize {
  const [isTouched, setTouched] = useState(false);
  const [style, setStyle] = useState<MovedSize['style']>();
  const wanted = useRef(1);
  // A quick finger lets go before the control is drawn again: no state would know of it yet.
  const moved = useRef<SharedValue<number> | null>(null);
  const resize = (to: number) => {
    wanted.current = to;
    if (moved.current) moved.current.set(to);
    else setTouched(true);
  };
  const [begin] = useState(() => (size: MovedSize) => {
    moved.current = size.scale;
    size.scale.set(wanted.current);
    setStyle(size.style);
  });
  return { resize, style, mover: isTouched && <Mover onReady={begin} /> };
}

function Mover({ onReady }: { onReady(size: MovedSize): void }) {
  const { scale, style } = useMovedSize();
  useEffect(() => onReady({ scale, style }), [scale, style, onReady]);
  return null;
}

export const useControlSize = isTV ? useTvSize : useTouchSize;
