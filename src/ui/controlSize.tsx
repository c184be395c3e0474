import { type ReactNode, type RefObject, useEffect, useRef, useState } from 'react';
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

function useMovedSize() {
  const scale = useSharedValue(1);
  return { scale, style: useAnimatedStyle(() => ({ transform: [{ scale: scale.get() }] })) };
}

/** The focus passes over every control. */
function useTvSize(): ControlSize {
  const { scale, style } = useMovedSize();
  return { resize: (to) => scale.set(to), style, mover: null };
}

type MovedSize = { scale: SharedValue<number>; style: AnimatedStyle<ViewStyle> };

/** Hardly any control of a page is ever touched: what moves it comes with the first touch. */
function useTouchSize(): ControlSize {
  const [isTouched, setTouched] = useState(false);
  const [size, setSize] = useState<MovedSize | null>(null);
  const wanted = useRef(1);
  const resize = (to: number) => {
    wanted.current = to;
    if (size) size.scale.set(to);
    else setTouched(true);
  };
  return { resize, style: size?.style, mover: isTouched && <Mover wanted={wanted} onReady={setSize} /> };
}

function Mover({ wanted, onReady }: { wanted: RefObject<number>; onReady(size: MovedSize): void }) {
  const { scale, style } = useMovedSize();
  useEffect(() => {
    onReady({ scale, style });
    scale.set(wanted.current);
  }, [scale, style, wanted, onReady]);
  return null;
}

export const useControlSize = isTV ? useTvSize : useTouchSize;
