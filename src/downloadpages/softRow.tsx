import type { ReactNode } from 'react';
import Animated, { FadeIn, FadeOut, LinearTransition } from 'react-native-reanimated';
import { motion } from '@/theme/tokens';

export const MOVE = LinearTransition.duration(motion.duration.base);
const COME = FadeIn.duration(motion.duration.base);
const GO = FadeOut.duration(motion.duration.fast);

/** Comes and goes softly, and follows when the rows around it do. */
export function SoftRow({ moves, children }: { moves: boolean; children: ReactNode }) {
  return (
    <Animated.View
      layout={moves ? MOVE : undefined}
      entering={moves ? COME : undefined}
      exiting={moves ? GO : undefined}
    >
      {children}
    </Animated.View>
  );
}
