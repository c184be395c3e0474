import { Easing } from 'react-native-reanimated';
import { motion } from './tokens';

/** A curve for animations. In a browser a late first frame tells a time before the start, where a plain curve runs far off. */
export function curve(x1: number, y1: number, x2: number, y2: number): (progress: number) => number {
  const along = Easing.bezierFn(x1, y1, x2, y2);
  return (progress) => {
    'worklet';
    return along(Math.max(0, progress));
  };
}

const { standard, enter, exit, linear } = motion.easing;

/** The curves of the motion tokens, as animations take them. */
export const easing = {
  standard: curve(...standard),
  enter: curve(...enter),
  exit: curve(...exit),
  linear: curve(...linear),
};
