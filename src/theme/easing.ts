import { Easing } from 'react-native-reanimated';
import { motion } from './tokens';

const { standard, enter, exit, linear } = motion.easing;

/** The curves of the motion tokens, as animations take them. */
export const easing = {
  standard: Easing.bezier(...standard),
  enter: Easing.bezier(...enter),
  exit: Easing.bezier(...exit),
  linear: Easing.bezier(...linear),
};
